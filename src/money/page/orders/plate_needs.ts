import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { PrinterCalls } from '../../../printer/core/channels.js';
import type { SliceNeed } from '../../../printer/core/needs.js';
import { NEED_WORDS } from '../../../printer/core/words.js';
import type { Plate } from '../../core/book.js';
import { known } from './pieces.js';

const printer = calls<PrinterCalls>('printer');

/** By the plate's id too: a product's file may have been written over before the order's was made again. */
const needsOf = known(async (about): Promise<SliceNeed[] | null> => {
  const answer = await attempt(printer.about((JSON.parse(about) as [string])[0]));
  return answer.ok ? answer.needs : null;
});

/** What slicing it here would spoil. Its own file tells: the product may have got another one since. */
export const plateNeeds = ({ id, stl, state }: Plate): SliceNeed[] =>
  (stl && state !== 'printed' && needsOf(JSON.stringify([stl, id]))) || [];

const MEND =
  "Mend it in the 3D Workshop, pick the new version as the product's 3D file, and make the file again.";

const WAYS: Record<SliceNeed, string> = {
  vase_mode:
    'Print each vase by itself from your slicer, in vase mode (spiral vase). Or make one with "Hollow walls" in the 3D Studio, pick it as the product\'s 3D file, and make the file again.',
  solid_infill: NEED_WORDS.solid_infill.way,
  hold: MEND,
  thickness: MEND,
};

/** The whole of it is told once, for the plate that is next. */
export const needNotices = (plate: Plate, isNext: boolean): Drawn =>
  plateNeeds(plate).map((need) => {
    const { title, spoiled } = NEED_WORDS[need];
    return el('p.notice', { key: need }, el('b', title), isNext && ` ${spoiled} ${WAYS[need]}`);
  });
