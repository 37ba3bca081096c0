import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { SlicerView } from '../../editor/core/channels.js';
import type { PrinterCalls } from '../core/channels.js';
import { likeliest } from '../core/tables.js';

export { inTurn } from './in_turn.js';
export { printable } from './printable.js';

export { plateFields } from './plate_fields.js';

/** The installed slicers. If none is known, it looks again, so that a new one is found without a restart. */
export async function slicersHere(): Promise<{ list: SlicerView[]; pick: string | null }> {
  const none = { list: [], pick: null };
  const known = await plm.slicer.list().catch(() => none);
  return known.list.length ? known : plm.slicer.list(true).catch(() => none);
}

/** The slicer that the owner picked. Until then, the one that suits `printer`, or else the owner's printer. */
export async function usualSlicer(printer?: string | null): Promise<SlicerView | undefined> {
  const { list, pick } = await slicersHere();
  const picked = list.find(({ id }) => id === pick);
  return picked ?? (list.length > 1 ? likeliest(list, printer || (await ownModel())) : list[0]);
}

/** An id of PRINTERS; empty until the owner has said which printer they have. */
export async function ownModel(): Promise<string> {
  const known = await attempt(calls<PrinterCalls>('printer').presets());
  return known.ok && known.saved ? known.last.printer : '';
}
