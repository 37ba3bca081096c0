import type { Vec } from '../../editor/core/contract.js';
import { sizeOf, type Box } from './place.js';

/**
 * Print beds in millimetres. The first-print guide and the browser name a printer by its place in this list: new ones go
 * to the end.
 */
export const PRINTERS: readonly { name: string; bed: Vec }[] = [
  { name: 'Bambu Lab A1, P1S, P1P, X1 Carbon', bed: [256, 256, 256] },
  { name: 'Bambu Lab A1 mini', bed: [180, 180, 180] },
  { name: 'Bambu Lab H2D, H2D Pro', bed: [325, 320, 320] },
  { name: 'Prusa MK4, MK3S', bed: [250, 210, 220] },
  { name: 'Prusa MINI', bed: [180, 180, 180] },
  { name: 'Creality Ender-3, K1', bed: [220, 220, 250] },
  { name: 'Creality K1 Max', bed: [300, 300, 300] },
  { name: 'Prusa XL', bed: [360, 360, 360] },
  { name: 'Elegoo Neptune 4', bed: [225, 225, 265] },
  { name: 'Bambu Lab P2S', bed: [256, 256, 256] },
  { name: 'Bambu Lab H2S', bed: [340, 320, 340] },
  { name: 'Bambu Lab H2C', bed: [305, 320, 320] },
  { name: 'Bambu Lab X2D', bed: [256, 256, 256] },
  { name: 'Bambu Lab A2L', bed: [330, 320, 325] },
];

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
