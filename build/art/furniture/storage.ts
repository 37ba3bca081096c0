/*
 * Builds furniture as pieces: a width, depth and height plus a `draw` function that paints them
 * later. Painters count upward from the floor, so y is 0 at the bottom and negative above it. A
 * shelf splits its front into compartments and hands each to a filler, whose origin is the
 * compartment's bottom left corner. The fillers here vary by seed and position alone, so a piece
 * looks the same each time it is drawn.
 */
import { chance } from '../paint/chance.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block, type Piece } from './piece.js';

const SPINES: Material[] = [
  'red',
  'navy',
  'teal',
  'gold',
  'violet',
  'leaf',
  'brick',
  'paper',
  'sky',
  'pink',
  'orange',
];

/** Draws a row of books that starts at x and stands on y. */
export function spines(c: Canvas, x: number, y: number, w: number, h: number, seed: number): void {
  let at = 0;
  // `i` numbers the books and gaps, and the third argument of `chance` keeps gap, thickness,
  // height and color independent of each other.
  for (let i = 0; at < w - 2; i++) {
    const r = chance(i, seed, 7);
    if (r < 0.1) {
      at += 3;
      continue;
    }
    // The loop leaves at least 3 pixels here, so only the thickest book is ever cut. With w = 20
    // and at = 17, a thickness of 4 becomes 3.
    const thick = Math.min(2 + Math.floor(chance(i, seed, 8) * 3), w - at);
    const tall = h - 1 - Math.floor(chance(i, seed, 9) * 4);
    const color = PAL[SPINES[Math.floor(chance(i, seed, 10) * SPINES.length)]!] + 4;
    c.rect(x + at, y - tall, thick, tall, color);
    c.rect(x + at, y - tall, 1, tall, lighter(color, 1));
    c.rect(x + at + thick - 1, y - tall, 1, tall, lighter(color, -2));
    if (thick > 2) c.row(x + at + 1, y - tall + 2, PAL.gold + 6);
    at += thick;
  }
}

/** Paints the contents of one compartment of a shelf. */
export type Fill = (c: Canvas, w: number, h: number, seed: number) => void;

export const booksIn: Fill = (c, w, h, seed) => spines(c, 0, 0, w, h, seed);

export const foldersIn: Fill = (c, w, h, seed) => {
  // Folders are 4 wide with a gap of 1, so a width of 20 holds four, at 0, 5, 10 and 15.
  for (let x = 0; x + 4 <= w; x += 5) {
    const color = PAL[(['navy', 'teal', 'red', 'stone'] as const)[Math.floor(chance(x, seed) * 4)]!] + 4;
    c.rect(x, 1 - h, 4, h - 1, color);
    c.rect(x, 1 - h, 1, h - 1, lighter(color, 1));
    c.rect(x + 1, 4 - h, 2, 4, PAL.paper + 7);
  }
};

export const boxesIn: Fill = (c, w, h, seed) => {
  for (let x = 0; x + 9 <= w; x += 11) {
    const tall = h - 2 - Math.floor(chance(x, seed) * 4);
    c.rect(x, -tall, 10, tall, PAL.oak + 2);
    c.rect(x + 1, 1 - tall, 8, tall - 2, PAL.oak + 5);
    c.rect(x + 4, 1 - tall, 2, tall - 2, PAL.paper + 6);
  }
};

export const spoolsIn: Fill = (c, w, h, seed) => {
  for (let x = 0; x + 9 <= w; x += 10) {
    const color = PAL[SPINES[Math.floor(chance(x, seed) * SPINES.length)]!] + 4;
    const r = Math.min(4.6, (h - 1) / 2);
    // The center is half a pixel more than the radius above the floor, so the lowest painted row
    // is -1 and the spool stands on the board.
    c.ellipse(x + 4.5, -r - 0.5, r, r, PAL.raven + 2);
    c.ellipse(x + 4.5, -r - 0.5, r - 0.8, r - 0.8, color);
    c.rect(x + 3, -Math.round(r) - 2, 2, 1, lighter(color, 2));
    c.rect(x + 4, -Math.round(r) - 1, 2, 2, PAL.raven + 1);
  }
};

export const treasuresIn: Fill = (c, w, h, seed) => {
  spines(c, 0, 0, Math.floor(w / 2), h, seed);
  const x = Math.floor(w / 2) + 2;
  // The remainder picks a ball, a cup or a plant for the right half, beside the books.
  if (seed % 3 === 0) {
    shape(c, (s) => s.ellipse(x + 3, -5, 3.4, 3.4, PAL.teal + 4), { round: 1 });
  } else if (seed % 3 === 1) {
    shape(
      c,
      (s) =>
        s.poly(
          [
            [x, -9],
            [x + 7, -9],
            [x + 5, -3],
            [x + 2, -3],
          ],
          PAL.gold + 5,
        ),
      { round: 1 },
    );
    c.rect(x + 2, -2, 4, 2, PAL.gold + 3);
  } else {
    shape(c, (s) => s.soft(x, -5, 7, 5, PAL.brick + 4), { round: 1 });
    for (const i of [0, 3, 6]) shape(c, (s) => s.ellipse(x + i, -7, 2, 2.4, PAL.leaf + 4), { round: 0 });
  }
};

/** A shelf against a wall. Its compartments take their contents from `fill` in turn. */
export function shelf(
  w: number,
  rows: number,
  fill: Fill[] = [booksIn],
  wood: Material = 'walnut',
  columns = 1,
): Piece {
  const level = 15;
  const h = rows * level + 4;
  return {
    w,
    d: 10,
    h,
    draw: (c) => {
      block(c, 0, 0, w, 8, h, PAL[wood] + 4);
      const cell = (w - 3) / columns;
      for (let r = 0; r < rows; r++)
        for (let k = 0; k < columns; k++) {
          // Rounding each column from the exact cell width keeps errors from adding up. With w =
          // 45 and two columns, a cell is 21, so compartments 18 wide start at 3 and 24 with 3
          // pixels of wood around them.
          const x = Math.round(3 + k * cell);
          const y = 2 - h + r * level;
          const inner = Math.round(cell) - 3;
          c.rect(x, y, inner, level - 2, PAL[wood] + 1);
          c.rect(x, y, inner, 2, PAL[wood] + 0);
          // Columns add multiples of 3, so they don't change the seed's remainder by 3, but rows
          // do. A single column with w = 30 gets 30, 35 and 40, with remainders 0, 2 and 1.
          const seed = r * 5 + k * 3 + w;
          // Fillers are taken row by row and start again when the list ends. The list must not be
          // empty, or the index is NaN and the call throws.
          fill[(r * columns + k) % fill.length]!(c.at(x + 1, y + level - 2), inner - 2, level - 4, seed);
        }
    },
  };
}

/** A cabinet with drawers or doors. `on` has the things on top of it. */
export function cabinet(
  w: number,
  h: number,
  color: Material,
  columns = 1,
  rows = 2,
  on: [thing: (c: Canvas) => void, x: number][] = [],
): Piece {
  return {
    w,
    d: 14,
    h,
    draw: (c) => {
      block(c, 0, 0, w, 14, h, PAL[color] + 4);
      // Rounding down keeps the fronts inside the cabinet; leftover pixels stay plain at the right
      // and bottom.
      const dw = Math.floor((w - 4) / columns);
      const dh = Math.floor((h - 5) / rows);
      for (let r = 0; r < rows; r++)
        for (let k = 0; k < columns; k++) {
          const x = 2 + k * dw;
          const y = 3 - h + r * dh;
          c.frame(x, y, dw, dh, PAL[color] + 1);
          c.rect(x + 1, y + 1, dw - 2, 1, PAL[color] + 5);
          c.rect(x + Math.floor(dw / 2) - 2, y + 3, 4, 1, PAL.gold + 6);
          c.rect(x + Math.floor(dw / 2) - 2, y + 4, 4, 1, PAL[color] + 1);
        }
      for (const [thing, x] of on) thing(c.at(x, -h - 6));
    },
  };
}

export function parcels(n = 3): Piece {
  return {
    w: n > 1 ? 38 : 20,
    d: 14,
    h: 16,
    draw: (c) => {
      const box = (x: number, y: number, w: number, h: number): void => {
        block(c, x, y, w, 10, h, PAL.oak + 4);
        c.rect(x + Math.floor(w / 2) - 2, y - h - 9, 4, 14, PAL.paper + 5);
        c.rect(x + 3, y - 6, 5, 3, PAL.paper + 7);
      };
      box(0, 0, 20, 13);
      if (n > 1) box(19, 0, 18, 11);
      // This one comes last because it rests on the first box, which is 13 high, and must cover
      // what is behind it.
      if (n > 2) box(7, -13, 18, 11);
    },
  };
}

export function safe(): Piece {
  return {
    w: 26,
    d: 14,
    h: 26,
    draw: (c) => {
      block(c, 0, 0, 26, 14, 26, PAL.steel + 3);
      c.frame(3, -23, 20, 19, PAL.steel + 1);
      c.rect(4, -22, 18, 1, PAL.steel + 5);
      // A center on half pixels gives the dial an even width of 10 pixels, from 8 to 17.
      shape(c, (s) => s.ellipse(12.5, -13.5, 5, 5, PAL.gold + 5));
      c.row(11, -14, PAL.gold + 1, PAL.gold + 2, PAL.gold + 1);
      c.rect(19, -17, 2, 7, PAL.steel + 6);
    },
  };
}
