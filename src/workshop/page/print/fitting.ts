import { draw, el } from '../../../base/page/draw.js';
import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import type { Edit } from '../../../editor/core/contract.js';
import { fitOn, misfit } from '../../core/fit.js';
import type { ShownPart } from '../../core/glb.js';
import type { Part } from '../../core/parts.js';
import { bounds, together, type Box } from '../../core/place.js';
import { joined, things } from '../../core/section.js';
import { step } from '../actions.js';
import { toEdit } from '../new_models.js';
import { openPanel, say, shop } from '../shop.js';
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

type Answer = 'split' | 'open' | null;
let answer: (wish: Answer) => void = () => {};
const body = h('div');
const box = dialog({
  id: 'wsTooLarge',
  title: "It doesn't fit on your printer",
  body,
  foot: h(
    'div.row.push',
    onEscape(button('Cancel', () => answer(null))),
    button('Open it anyway', () => answer('open')),
    button('Split to fit', () => answer('split'), 'primary'),
  ),
});

/** Before the slicer opens: false when the owner would rather not print it as it is. */
export async function fitsOrAnyway(): Promise<boolean> {
  const over = misfitNow();
  if (!over) return true;
  draw(
    body,
    el('p', `It is ${over}. "Split to fit" cuts it into pieces that do fit, with pegs to join them.`),
  );
  box.hidden = false;
  const wish = await new Promise<Answer>((done) => (answer = done));
  box.hidden = true;
  if (wish === 'split' && (await splitToFit())) say('Now every piece fits. Click "Open in my slicer" again.');
  return wish === 'open';
}
