import type { TextRoom } from '../../base/core/lettering.js';
import type { Attachment } from '../../ai/core/request.js';
import { call, event } from '../../base/core/channels.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { ModelFiles, Size } from '../../models/core/model.js';

export type FieldValue = string | number | boolean;

/** One field of a maker's form. */
export interface MakerField extends TextRoom {
  key: string;
  label: string;
  type: 'number' | 'select' | 'check' | 'color' | 'font' | 'text' | 'textarea';
  default?: FieldValue;
  /** Bounds of a number; of a text, `max` is its longest length. */
  min?: number;
  max?: number;
  step?: number;
  unit?: string;
  /** An amount of money, whatever its step. */
  isMoney?: true;
  options?: readonly (readonly [value: FieldValue, label: string] | FieldValue)[];
  /** Shown only while each field named here has one of these values. */
  show?: Readonly<Record<string, FieldValue | readonly FieldValue[]>>;
  placeholder?: string;
}

/** How many models a maker takes at once, and how many copies of each. */
export const ONE_RUN = { models: 40, copies: 50 } as const;

export interface MakerDescriptor {
  id: string;
  group: string;
  title: string;
  blurb: string;
  icon?: string;
  needs?: 'none' | 'image' | 'model' | 'models';
  accept?: 'logo' | 'image' | 'picture';
  output?: 'model' | 'files';
  /** How long it takes, in words. */
  est?: string;
  pre?: 'qr' | 'terrain' | 'meshy' | 'ai_remodel' | 'ai_floorplan';
  /** Made on this computer without the 3D engine. */
  local?: 'vector' | 'photo';
  ai?: 'cutout' | 'enlarge';
  batch?: boolean;
  imageOptional?: boolean;
  /** A picture is asked for only while each field named here has one of these values. */
  imageFor?: MakerField['show'];
  /** A picture whose longest side has fewer pixels counts as small. */
  enlarge?: number;
  /** Minutes. */
  timeout?: number;
  timeout_min?: number;
  tips?: string;
  fields: readonly MakerField[];
}

export interface StudioRequest {
  jobId?: string;
  /** The maker's id. */
  recipe: string;
  title?: string;
  params?: Record<string, FieldValue>;
  provider?: string;
  aiModel?: string;
  /** US dollars that may be spent on it. */
  left?: number;
  rates?: { in: number; out: number };
  image?: Attachment;
  /** A picture in the Models folder, when none is sent. */
  imagePath?: string;
  /** A project file. */
  model?: string;
  modelName?: string;
  /** At most `ONE_RUN`. */
  models?: { stl: string; colored?: string | null; name: string; count: number }[];
  /** A folder picked for a run over all its photos. */
  batchToken?: string;
  /** The owner agreed to the one-time download of the photo AI. */
  aiDownload?: boolean;
}

export interface StudioFile {
  path: string;
  label: string;
  type: string;
}

interface Spent {
  /** Dollars. */
  cost: number;
  inTok: number;
  outTok: number;
  credits: number;
}

export type StudioResult =
  | ({
      ok: true;
      jobId: string;
      kind: 'model' | 'files';
      title: string;
      summary: string;
      files: StudioFile[];
      /** A PNG in base64. */
      preview: string | null;
      model: (ModelFiles & { faces: number; size: Size | null; openEdges: number }) | null;
      stats: Record<string, unknown>;
      dir: string;
      /** The picture that was used. */
      input: string | null;
    } & Spent)
  | (Omit<Failure, 'needKey'> &
      Partial<Spent> & { needKey?: string; needsDownload?: { mb: number } } & {
        /** A figure that Meshy was paid for waits there. */
        kept?: true;
        /** Fewer models at once would work. */
        tooMuch?: true;
      });

export const STUDIO = {
  catalog:
    call<() => { items: MakerDescriptor[]; fonts: (readonly [id: string, label: string, file: string])[] }>(
      'studio:catalog',
    ),
  run: call<(request: StudioRequest) => StudioResult>('studio:run'),
  stop: call<(jobId: string) => boolean>('studio:stop'),
  file: call<(path: string, how: 'open' | 'folder' | 'save') => Result<{ path?: string }>>('studio:file'),
  picture: call<(path: string) => Result<Attachment>>('studio:picture'),
  /** A PNG of an SVG, both in base64: nobody's drawing is ever drawn by the page itself. */
  drawn: call<(svg: string) => Result<{ png: string }>>('studio:drawn'),
  onProgress: event<{ jobId: string; text: string }>('studio:progress'),
};
