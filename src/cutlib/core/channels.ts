import type { Failure } from '../../base/core/result.js';
import type { CutPreview, Thumb } from './job.js';
import type { Catalog } from './library.js';
import type { Values } from './template.js';

export type { Catalog, CutPreview, Thumb, Values };
export type CutTemplate = Catalog['templates'][number];
export type CutField = CutTemplate['fields'][number];

/** Nobody waits for this answer any more: a newer picture was asked for, or the page was loaded again. */
export interface Stale {
  ok: false;
  stale: true;
  error?: undefined;
}

type Answer<T> = ({ ok: true } & T) | (Failure & { stale?: undefined }) | Stale;

export interface CutFile {
  path: string;
  type: 'svg' | 'dxf' | 'png' | 'txt';
  label: string;
}

/** Files that were made, in a model folder of their own. */
export interface MadeFiles {
  dir: string;
  title: string;
  sizeText: string;
  warnings: string[];
  dpi: number;
  files: CutFile[];
}

/** `size` is the length of the longest side in mm; without one the template's own holds. */
export interface CutCalls {
  catalog(): Answer<Catalog & { licence: string }>;
  /** The little pictures of up to 24 templates; one that can't be drawn is missing. */
  thumbs(ids: readonly string[]): Answer<{ items: Thumb[] }>;
  preview(id: string, values: Values, size?: number): Answer<CutPreview>;
  export(id: string, values: Values, size?: number): Answer<MadeFiles>;
}
