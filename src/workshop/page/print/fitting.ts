import { joined as oneList } from '../../../editor/core/filaments.js';
import type { Edit } from '../../../editor/core/contract.js';
import { waysIn } from '../../../printer/core/needs.js';
import type { Printable } from '../../../printer/core/printable.js';
import { printable } from '../../../printer/page/api.js';
import { fitOn, isKitTooLarge, looseIn, misfit, tooLarge, type Laid } from '../../core/fit.js';
import { triangles } from '../../core/needs.js';
import type { Part } from '../../core/parts.js';
import { together, type Box } from '../../core/place.js';
import { things } from '../../core/section.js';
import { step } from '../actions.js';
import { toEdit } from '../new_models.js';
import { openPanel, redraw, say, workshop } from '../state.js';
import { askTooLarge } from '../slicer.js';
import { boundsOf } from '../view/caches.js';
import { choices, ownPrinter } from './preset.js';
import { printedParts } from './print_file.js';

/** Going through all triangles is only done once for a thing. */
const known = new WeakMap<Part, { thing: readonly Part[]; pieces: Box[] }>();

const laid = (thing: readonly Part[]): Laid => ({
  box: together(thing.map(({ record }) => record))!,
  pieces() {
    const before = known.get(thing[0]);
    if (before?.thing.length === thing.length && before.thing.every((part, i) => part === thing[i]))
      return before.pieces;
    const pieces = looseIn(oneList(thing.map(triangles)));
    known.set(thing[0], { thing, pieces });
    return pieces;
  },
});

/** "59 mm too wide"; empty when every one of these things fits. */
export const overBy = (found: readonly Part[][]): string => tooLarge(ownPrinter().bed, found.map(laid));

/** Of these things, those whose pieces need several plates but are still one part. */
export const kitsTooLarge = (found: readonly Part[][]): Part[][] =>
  found.filter((thing) => isKitTooLarge(ownPrinter().bed, laid(thing)));

/**
 * Whether what is shown can be printed: what it needs that slicing here doesn't do, and by how much it is too large. A
 * saved model's own file tells it, which everybody else asks, too.
 */
export function printableNow(): Printable {
  const { editing, item } = workshop;
  if (!editing) return printable(item?.model ?? {}, redraw);
  const { inTheAir = [] } = item?.model ?? {};
  const parts = printedParts().filter((part): part is Part => 'record' in part);
  // Until something is changed, what was found at the last save holds.
  const loose = editing.unsaved === 0 && parts.some(({ record }) => inTheAir.includes(record.name));
  return {
    needs: [
      ...(loose ? (['hold'] as const) : []),
      ...waysIn(parts.flatMap(({ record }) => record.needs ?? [])),
    ],
    over: choices.preset.printer && overBy(things(parts)),
  };
}

/** "Tower is" or "2 parts are", where the others fit; empty when it is all of the model. */
export function whatIsLarge(): string {
  const all = printedParts();
  const { bed } = ownPrinter();
  const large = all.filter(({ surface, matrix }) => fitOn(bed, [boundsOf(surface, matrix)]).over);
  if (!large.length || large.length === all.length) return '';
  if (large.length > 1) return `${large.length} parts are`;
  return `${'record' in large[0] ? large[0].record.name : large[0].name} is`;
}

/** Cuts what is larger than the plate; the pieces get pegs unless the owner wants something else. */
export async function splitToFit(join: Edit<'cut'>['join'] = 'pegs'): Promise<boolean> {
  const { editing, item, panel } = workshop;
  if (!editing) {
    if (!item || !(await toEdit(item.uid)).ok) return false;
    // Whoever was about to print goes on there.
    if (panel && !workshop.panel) openPanel(panel.id);
  }
  const { bed } = ownPrinter();
  const all = things(workshop.editing?.parts ?? []);
  const large = [...all.filter((thing) => overBy([thing])), ...kitsTooLarge(all)];
  const ids = large.flat().map(({ id }) => id);
  return ids.length > 0 && step('Splitting it to fit…', { op: 'cut', ids, bed, join });
}

/** Before the slicer opens what is in the editor: false when the owner would rather not print it as it is. */
export async function fitsOrAnyway(): Promise<boolean> {
  const { over } = printableNow();
  const wish = over ? await askTooLarge(misfit(over, ownPrinter()), whatIsLarge()) : 'open';
  if (wish === 'split') await splitForSlicer();
  return wish === 'open';
}

export async function splitForSlicer(): Promise<void> {
  if (await splitToFit()) sayItFits('Click "Open in my slicer" again.');
}

/** What the cut has to tell stays in sight: without pegs the pieces need glue. */
export function sayItFits(next = ''): void {
  say(['Now every piece fits.', next, workshop.news?.text].filter(Boolean).join(' '));
}
