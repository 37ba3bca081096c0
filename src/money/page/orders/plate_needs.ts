import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { PrinterCalls } from '../../../printer/core/channels.js';
import type { SliceNeed } from '../../../printer/core/needs.js';
import { NEED_WORDS } from '../../../printer/core/words.js';
import type { Plate } from '../../core/book.js';
import { cached } from './buyer_pieces.js';

const printer = calls<PrinterCalls>('printer');

/**
 * The key is a JSON list of the file's path and the plate's id. The path isn't enough, because another model may have
 * been saved there before the order's file was made again.
 */
const needsOf = cached(async (key): Promise<SliceNeed[] | null> => {
  const answer = await attempt(printer.about((JSON.parse(key) as [string])[0]));
  return answer.ok ? answer.needs : null;
});

/**
 * Returns what would go wrong if Pelmora sliced this plate, e.g. that it needs vase mode. The plate's own file is
 * checked, because the product may have another one by now.
 */
export const plateNeeds = ({ id, stl, state }: Plate): SliceNeed[] =>
  (stl && state !== 'printed' && needsOf(JSON.stringify([stl, id]))) || [];

const REPAIR =
  "Mend it in the 3D Workshop, pick the new version as the product's 3D file, and make the file again.";

const SOLUTIONS: Record<SliceNeed, string> = {
  vase_mode:
    'Print each vase by itself from your slicer, in vase mode (spiral vase). Or make one with "Hollow walls" in the 3D Studio, pick it as the product\'s 3D file, and make the file again.',
  solid_infill: NEED_WORDS.solid_infill.way,
  hold: REPAIR,
  thickness: REPAIR,
};

/**
 * Warnings about slicing a plate. Only the next plate gets the full explanation, so that it isn't repeated for each.
 */
export const needWarnings = (plate: Plate, isNext: boolean): Drawn =>
  plateNeeds(plate).map((need) => {
    const { title, spoiled } = NEED_WORDS[need];
    return el('p.notice', { key: need }, el('b', title), isNext && ` ${spoiled} ${SOLUTIONS[need]}`);
  });
