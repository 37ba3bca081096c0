import { joined as oneList } from '../../../editor/core/filaments.js';
import type { Edit } from '../../../editor/core/contract.js';
import { waysIn } from '../../../printer/core/needs.js';
import type { Printable } from '../../../printer/core/printable.js';
import { printable } from '../../../printer/page/api.js';
import { fitOn, isKitTooLarge, looseIn, misfit, tooLarge, type Laid } from '../../core/fit.js';
import { triangles } from '../../core/needs.js';
import type { Part } from '../../core/parts.js';
import { boundsOfAll, type Box } from '../../core/geometry.js';
import { printedObjects } from '../../core/section.js';
import { step } from '../actions.js';
import { toEdit } from '../new_models.js';
import { openPanel, redraw, say, workshop } from '../state.js';
import { askTooLarge } from '../slicer.js';
import { boundsOf } from '../view/caches.js';
import { choices, ownPrinter } from './preset.js';
import { printedParts } from './print_file.js';

/** The loose pieces of each object. They are only searched for once, because that goes through all triangles. */
const loosePieces = new WeakMap<Part, { object: readonly Part[]; pieces: Box[] }>();

const laidOut = (object: readonly Part[]): Laid => ({
  box: boundsOfAll(object.map(({ record }) => record))!,
  pieces() {
    const before = loosePieces.get(object[0]);
    if (before?.object.length === object.length && before.object.every((part, i) => part === object[i]))
      return before.pieces;
    const pieces = looseIn(oneList(object.map(triangles)));
    loosePieces.set(object[0], { object, pieces });
    return pieces;
  },
});

/** "59 mm too wide". Empty if all of these objects fit. */
export const howMuchTooLarge = (found: readonly Part[][]): string =>
  tooLarge(ownPrinter().bed, found.map(laidOut));

/** Objects whose loose pieces fit the printer one by one, but not all on one plate. */
export const kitsTooLarge = (found: readonly Part[][]): Part[][] =>
  found.filter((object) => isKitTooLarge(ownPrinter().bed, laidOut(object)));

/**
 * Whether Pelmora can print what is in view: what the model needs that slicing here doesn't do, and by how much it is
 * too large. For a saved model its file is checked, as everywhere else in Pelmora.
 */
export function printableNow(): Printable {
  const { editing, item } = workshop;
  if (!editing) return printable(item?.model ?? {}, redraw);
  const { inTheAir = [] } = item?.model ?? {};
  const parts = printedParts().filter((part): part is Part => 'record' in part);
  // Parts that begin in the air were found at the last save, so they are only certain until something changes.
  const loose = editing.unsaved === 0 && parts.some(({ record }) => inTheAir.includes(record.name));
  return {
    needs: [
      ...(loose ? (['hold'] as const) : []),
      ...waysIn(parts.flatMap(({ record }) => record.needs ?? [])),
    ],
    over: choices.preset.printer && howMuchTooLarge(printedObjects(parts)),
  };
}

/** Which parts are too large: "Tower is" or "2 parts are". Empty if it is the whole model, or nothing. */
export function whatIsLarge(): string {
  const parts = printedParts();
  const { bed } = ownPrinter();
  const large = parts.filter(({ surface, matrix }) => fitOn(bed, [boundsOf(surface, matrix)]).over);
  if (!large.length || large.length === parts.length) return '';
  if (large.length > 1) return `${large.length} parts are`;
  return `${'record' in large[0] ? large[0].record.name : large[0].name} is`;
}

/** Cuts everything that is larger than the plate. The pieces get pegs unless the owner wants something else. */
export async function splitToFit(join: Edit<'cut'>['join'] = 'pegs'): Promise<boolean> {
  const { editing, item, panel } = workshop;
  if (!editing) {
    if (!item || !(await toEdit(item.uid)).ok) return false;
    // Opening the editor has closed the panel. This brings the owner back to it, for example to go on printing.
    if (panel && !workshop.panel) openPanel(panel.id);
  }
  const { bed } = ownPrinter();
  const objects = printedObjects(workshop.editing?.parts ?? []);
  const large = [...objects.filter((object) => howMuchTooLarge([object])), ...kitsTooLarge(objects)];
  const ids = large.flat().map(({ id }) => id);
  return ids.length > 0 && step('Splitting it to fit…', { op: 'cut', ids, bed, join });
}

/**
 * Call this before the slicer opens the model from the editor. Returns false if the owner doesn't want to print it as
 * it is.
 */
export async function mayOpenInSlicer(): Promise<boolean> {
  const { over } = printableNow();
  const wish = over ? await askTooLarge(misfit(over, ownPrinter()), whatIsLarge()) : 'open';
  if (wish === 'split') await splitForSlicer();
  return wish === 'open';
}

export async function splitForSlicer(): Promise<void> {
  if (await splitToFit()) sayItFits('Click "Open in my slicer" again.');
}

/**
 * Tells the owner that every piece fits now, and repeats the engine's notes on the cut: pieces without pegs need glue.
 */
export function sayItFits(next = ''): void {
  say(['Now every piece fits.', next, workshop.news?.text].filter(Boolean).join(' '));
}
