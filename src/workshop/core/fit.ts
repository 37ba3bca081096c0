import type { Vec } from '../../editor/core/contract.js';
import type { TriList } from '../../editor/core/mesh.js';
import { onePlate } from '../../editor/core/on_plate.js';
import { sideBySide } from '../../editor/core/side_by_side.js';
import { shortName } from '../../printer/core/tables.js';
import { bounds, NO_CHANGE, sizeOf, type Box } from './place.js';

/** What pegs between two pieces take of the bed. */
const PEGS = 9;

interface Fit {
  pieces: number;
  /** The side that sticks out most, and how far. Nothing when all fits. */
  over?: { side: 0 | 1 | 2; mm: number };
}

/** Each box is one thing to print by itself; they may lie turned by a quarter. */
export function fitOn([width, depth, height]: Vec, things: readonly Box[]): Fit {
  const beds: Vec[] = [
    [width, depth, height],
    [depth, width, height],
  ];
  const fits = beds.map((bed) => {
    const fit: Fit = { pieces: 0 };
    for (const thing of things) {
      const size = sizeOf(thing);
      fit.pieces += size.reduce((all, mm, i) => all * (mm > bed[i] ? Math.ceil(mm / (bed[i] - PEGS)) : 1), 1);
      size.forEach((mm, i) => {
        const out = mm - bed[i];
        if (out > 0.001 && out > (fit.over?.mm ?? 0)) fit.over = { side: i as 0 | 1 | 2, mm: out };
      });
    }
    return fit;
  });
  return fits[1].pieces < fits[0].pieces || (!fits[1].over && fits[0].over) ? fits[1] : fits[0];
}

/** What lies on the plate: the box around it, and those around its loose pieces, which matter where it is too large. */
export interface Laid {
  box: Box;
  pieces: () => readonly Box[];
}

export const looseIn = (f: TriList): Box[] => sideBySide(f).map((piece) => bounds(piece, NO_CHANGE));

export const laidOf = (f: TriList): Laid => ({ box: bounds(f, NO_CHANGE), pieces: () => looseIn(f) });

const SIDES = ['too wide', 'too deep', 'too tall'];

/** "59 mm too wide"; empty when every loose piece fits, as it lies or turned by a quarter. */
export function tooLarge(bed: Vec, laid: readonly Laid[]): string {
  const overBy = (box: Box) => fitOn(bed, [box]).over ?? [];
  const [over] = laid
    .flatMap(({ box, pieces }) => (fitOn(bed, [box]).over ? pieces().flatMap(overBy) : []))
    .toSorted((one, other) => other.mm - one.mm);
  return over ? `${Math.ceil(over.mm)} mm ${SIDES[over.side]}` : '';
}

/** Whether every loose piece fits, but not all of them at once: only as parts of their own can they be printed in turn. */
export function isKitTooLarge(bed: Vec, { box, pieces }: Laid): boolean {
  if (!fitOn(bed, [box]).over) return false;
  const all = pieces();
  const sizes = all.map((piece) => [sizeOf(piece)[0], sizeOf(piece)[1]] as const);
  return (
    !all.some((piece) => fitOn(bed, [piece]).over) && onePlate(sizes, [bed[0], bed[1]]).size < all.length
  );
}

/** "59 mm too wide for your Prusa MINI", or "for your printer" where no list knows it. */
export const misfit = (over: string, { name }: { name: string }): string =>
  over && `${over} for your ${shortName(name).replace(/^Other /, '')}`;
