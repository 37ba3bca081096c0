import type { CutPreview, CutTemplate, Thumb, Values } from '../core/catalog.js';
import type { CutLibrary, MadeFiles } from '../core/channels.js';

/** What the dialog shows. It stays as it is while the dialog is closed. */
export const ST = {
  open: false,
  /** The chosen category, or `all`. */
  cat: 'christmas',
  /** The search text as typed. */
  q: '',
  data: null as CutLibrary | null,
  thumbs: new Map<string, Thumb>(),
  view: 'grid' as 'grid' | 'detail',
  /** The open template, and what the customer wants on it. */
  t: null as CutTemplate | null,
  values: {} as Values,
  /** The longest side in mm. */
  size: 0,
  /** The last good picture, and why there is no newer one. */
  prev: null as CutPreview | null,
  prevErr: '',
  /** Files are being made. */
  busy: false,
  /** The files of the design as it is now, or why there are none. */
  result: null as MadeFiles | null,
  err: '',
};

export function close(): void {
  ST.open = false;
  const layer = document.getElementById('cutlBox');
  if (layer) layer.hidden = true;
}
