import type { Vec } from '../../editor/core/contract.js';
import type { TriList } from '../../editor/core/mesh.js';
import { onePlate } from '../../editor/core/on_plate.js';
import { sideBySide } from '../../editor/core/side_by_side.js';
import { shortName } from '../../printer/core/tables.js';
import { bounds, IDENTITY, sizeOf, type Box } from './geometry.js';

/** Millimeters of the plate that pegs between two pieces need. */
const PEGS = 9;

interface Fit {
  pieces: number;
  /** The side that sticks out most, and how far. Missing if everything fits. */
  over?: { side: 0 | 1 | 2; mm: number };
}

/** Checks objects against the printer's plate. Each one is printed by itself, and may be turned by 90°. */
export function fitOn([width, depth, height]: Vec, objects: readonly Box[]): Fit {
  const beds: Vec[] = [
    [width, depth, height],
    [depth, width, height],
  ];
  const fits = beds.map((bed) => {
    const fit: Fit = { pieces: 0 };
    for (const object of objects) {
      const size = sizeOf(object);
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

/**
 * An object to print: its bounds, and those of its loose pieces, which are separate things that don't touch. The pieces
 * only matter if the whole is too large.
 */
export interface Laid {
  box: Box;
  pieces: () => readonly Box[];
}

export const looseIn = (f: TriList): Box[] => sideBySide(f).map((piece) => bounds(piece, IDENTITY));

export const laidOf = (f: TriList): Laid => ({ box: bounds(f, IDENTITY), pieces: () => looseIn(f) });

const SIDES = ['too wide', 'too deep', 'too tall'];

/** "59 mm too wide". Empty if every loose piece fits, as it is or turned by 90°. */
export function tooLarge(bed: Vec, laid: readonly Laid[]): string {
  const overBy = (box: Box) => fitOn(bed, [box]).over ?? [];
  const [over] = laid
    .flatMap(({ box, pieces }) => (fitOn(bed, [box]).over ? pieces().flatMap(overBy) : []))
    .toSorted((a, b) => b.mm - a.mm);
  return over ? `${Math.ceil(over.mm)} mm ${SIDES[over.side]}` : '';
}

/**
 * Whether every loose piece fits, but not all at once. They have to become separate parts then, to be printed one after
 * the other.
 */
export function isKitTooLarge(bed: Vec, { box, pieces }: Laid): boolean {
  if (!fitOn(bed, [box]).over) return false;
  const loose = pieces();
  const sizes = loose.map((piece) => [sizeOf(piece)[0], sizeOf(piece)[1]] as const);
  return (
    !loose.some((piece) => fitOn(bed, [piece]).over) && onePlate(sizes, [bed[0], bed[1]]).size < loose.length
  );
}

/** "59 mm too wide for your Prusa MINI". For a printer that isn't in the table: "for your printer". */
export const misfit = (over: string, { name }: { name: string }): string =>
  over && `${over} for your ${shortName(name).replace(/^Other /, '')}`;
