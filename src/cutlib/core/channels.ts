import type { Catalog, CutPreview, Thumb, Values } from './catalog.js';

/** Nobody waits for this answer any more: a newer picture was asked for, or the page was loaded again. */
export interface Stale {
  ok: false;
  stale: true;
  error?: undefined;
}

/** `licence` says what the owner may do with the designs. */
export type CutLibrary = Catalog & { licence: string };

type Answer<T> = ({ ok: true } & T) | Stale | { ok: false; error: string; stale?: undefined };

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
  catalog(): Answer<CutLibrary>;
  /** The little pictures of up to 24 templates; one that can't be drawn is missing. */
  thumbs(ids: readonly string[]): Answer<{ items: Thumb[] }>;
  preview(id: string, values: Values, size?: number): Answer<CutPreview>;
  export(id: string, values: Values, size?: number): Answer<MadeFiles>;
}
