import type { CutPreview, CutTemplate, Thumb, Values } from '../core/catalog.js';
import type { CutLibrary, MadeFiles } from '../core/channels.js';

/** The dialog's state. It is kept while the dialog is closed. */
export const ST = {
  open: false,
  /** The chosen category, or `all`. */
  cat: 'christmas',
  /** The search text as typed. */
  q: '',
  data: null as CutLibrary | null,
  thumbs: new Map<string, Thumb>(),
  view: 'grid' as 'grid' | 'detail',
  /** The open template and the values of its fields. */
  t: null as CutTemplate | null,
  values: {} as Values,
  /** The longest side in mm. */
  size: 0,
  /** The last preview, and the error if a newer one failed. */
  prev: null as CutPreview | null,
  prevErr: '',
  /** Whether files are being made. */
  busy: false,
  /** The files of the design on screen, or the error if they couldn't be made. */
  result: null as MadeFiles | null,
  err: '',
};

export function close(): void {
  ST.open = false;
  const layer = document.getElementById('cutlBox');
  if (layer) layer.hidden = true;
}
