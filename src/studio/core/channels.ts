/*
 * Words of the 3D Studio:
 *
 * - maker: a tool of the Studio, such as the one for rings. The owner fills in its form, and it makes a model or other
 *   files. core/makers/ lists all makers with the fields of their forms.
 * - recipe: a maker's script in the 3D engine. Its name is the maker's id.
 * - run or job: one use of a maker. Its files go into a new folder, the job's folder.
 * - worker: the code that makes the files of a run: a recipe, Image to SVG or the photo makers.
 * - photo add-on: what src/photo adds to the forms of the photo makers.
 */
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
  /** Limits of a number. For a text, `max` is its longest length. */
  min?: number;
  max?: number;
  step?: number;
  unit?: string;
  /** The number is an amount of money, so it may have cents even if `step` is a whole number. */
  isMoney?: true;
  options?: readonly (readonly [value: FieldValue, label: string] | FieldValue)[];
  /** Shown only while each field named here has one of these values. */
  show?: Readonly<Record<string, FieldValue | readonly FieldValue[]>>;
  placeholder?: string;
}

/** The most models for one run of a maker, and the most copies of each. */
export const ONE_RUN = { models: 40, copies: 50 } as const;

/** Describes a maker: a tool of the 3D Studio, such as the one for rings, with the fields of its form. */
export interface MakerDescriptor {
  id: string;
  group: string;
  title: string;
  blurb: string;
  /** What else people search for when they want this maker. It isn't shown. */
  alsoCalled?: string;
  icon?: string;
  needs?: 'none' | 'image' | 'model' | 'models';
  accept?: 'logo' | 'image' | 'picture';
  output?: 'model' | 'files';
  /** How long the maker takes, in words: "a few seconds" */
  est?: string;
  pre?: 'qr' | 'terrain' | 'meshy' | 'ai_remodel' | 'ai_floorplan';
  /** The maker runs without the 3D engine. */
  local?: 'vector' | 'photo';
  ai?: 'cutout' | 'enlarge';
  batch?: boolean;
  imageOptional?: boolean;
  /** If set, the maker only needs a picture while each field named here has one of these values. */
  imageFor?: MakerField['show'];
  /**
   * If the longest side of a picture has fewer pixels than this, the form says that it is small and offers to enlarge
   * it.
   */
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
  /** US dollars that the run may cost. */
  left?: number;
  rates?: { in: number; out: number };
  image?: Attachment;
  /** The path of a picture in the Models folder, if `image` is missing. */
  imagePath?: string;
  /** The path of a model's project file. */
  model?: string;
  modelName?: string;
  /** No more than `ONE_RUN` allows. `hex`: the color of a model without a colored file. */
  models?: { stl: string; colored?: string | null; hex?: string; name: string; count: number }[];
  /** Stands for a folder that the owner picked. The maker processes all photos in it. */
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
  /** US dollars. */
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
      /** The path of the picture that was used. */
      input: string | null;
    } & Spent)
  | (Omit<Failure, 'needKey'> &
      Partial<Spent> & { needKey?: string; needsDownload?: { mb: number } } & {
        /** Meshy still has a model that was paid for. The next run with this picture gets it for free. */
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
  /**
   * Converts an SVG to a PNG, both in base64. The page never draws an SVG itself, because a malicious one could
   * freeze it.
   */
  drawn: call<(svg: string) => Result<{ png: string }>>('studio:drawn'),
  onProgress: event<{ jobId: string; text: string }>('studio:progress'),
};
