import type { Vec } from '../../editor/core/contract.js';
import { shortName } from '../../printer/core/tables.js';
import { sizeOf, type Box } from './place.js';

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

const SIDES = ['too wide', 'too deep', 'too tall'];

/** "59 mm too wide"; empty when every thing fits. */
export function tooLarge(bed: Vec, things: readonly Box[]): string {
  const { over } = fitOn(bed, things);
  return over ? `${Math.ceil(over.mm)} mm ${SIDES[over.side]}` : '';
}

/** "59 mm too wide for your Prusa MINI", or "for your printer" where no list knows it. */
export function misfit({ name, bed }: { name: string; bed: Vec }, things: readonly Box[]): string {
  const over = tooLarge(bed, things);
  return over && `${over} for your ${shortName(name).replace(/^Other /, '')}`;
}
