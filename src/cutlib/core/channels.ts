import type { Catalog, CutPreview, Thumb, Values } from './catalog.js';

/** Answers a request that is no longer needed, because a newer preview was requested or the page was reloaded. */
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

/** The files of one export, in a model folder of their own. */
export interface MadeFiles {
  dir: string;
  title: string;
  sizeText: string;
  warnings: string[];
  dpi: number;
  files: CutFile[];
}

/** `size` is the length of the longest side in mm. The default is the template's own size. */
export interface CutCalls {
  catalog(): Answer<CutLibrary>;
  /** The small pictures of up to 24 templates. Templates that can't be drawn are left out. */
  thumbs(ids: readonly string[]): Answer<{ items: Thumb[] }>;
  preview(id: string, values: Values, size?: number): Answer<CutPreview>;
  export(id: string, values: Values, size?: number): Answer<MadeFiles>;
}
