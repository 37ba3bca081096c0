import type { Edit } from '../../../editor/core/contract.js';
import { fitOn, misfit } from '../../core/fit.js';
import type { ShownPart } from '../../core/glb.js';
import type { Part } from '../../core/parts.js';
import { bounds, together, type Box } from '../../core/place.js';
import { joined, things } from '../../core/section.js';
import { step } from '../actions.js';
import { toEdit } from '../new_models.js';
import { openPanel, say, shop } from '../shop.js';
import { askTooLarge } from '../slicer.js';
import { choices, ownPrinter } from './preset.js';
import { printedParts } from './print_file.js';

export const boxOfThing = (thing: readonly Part[]): Box => together(thing.map(({ record }) => record))!;

/** Going through all points is only done once for a part. */
const known = new WeakMap<ShownPart, Box>();
function boxOfPart(part: ShownPart): Box {
  const box = known.get(part) ?? bounds(part.surface.places, part.matrix);
  known.set(part, box);
  return box;
}

/** What would be printed now, each thing that comes off the plate by itself. */
function printed(): Box[] {
  const parts = printedParts();
  // A finished model doesn't tell which of its parts are one thing.
  return parts
    .flatMap((part) => ('record' in part ? [] : boxOfPart(part)))
    .concat(things(parts.filter((part): part is Part => 'record' in part)).map(boxOfThing));
}

/** Empty when it fits, or nobody knows the printer. */
export const misfitNow = () => choices.preset.printer && misfit(ownPrinter(), printed());

/** Cuts what is larger than the plate; the pieces get pegs unless the owner wants something else. */
export async function splitToFit(join: Edit<'cut'>['join'] = 'pegs'): Promise<boolean> {
  const { editing, item, panel } = shop;
  if (!editing) {
    if (!item || !(await toEdit(item.uid)).ok) return false;
    // Whoever was about to print goes on there.
    if (panel && !shop.panel) openPanel(panel.id);
  }
  const { bed } = ownPrinter();
  const large = things(shop.editing?.parts ?? []).filter((thing) => fitOn(bed, [boxOfThing(thing)]).over);
  const ids = large.map(([largest]) => largest.id);
  return ids.length > 0 && step('Splitting it to fit…', ...joined(large), { op: 'cut', ids, bed, join });
}

/** Before the slicer opens: false when the owner would rather not print it as it is. */
export async function fitsOrAnyway(): Promise<boolean> {
  const over = misfitNow();
  const wish = over ? await askTooLarge(over) : 'open';
  if (wish === 'split') await splitForSlicer();
  return wish === 'open';
}

export async function splitForSlicer(): Promise<void> {
  if (await splitToFit()) say('Now every piece fits. Click "Open in my slicer" again.');
}
