/*
 * Paints the kitchen. Counter and fridge are pieces with a footprint, the small things are drawn
 * from the left end of their foot with y running up into negative numbers, and cupboards and cup
 * shelf start at their top left corner and run down. The counter places its things itself by
 * shifting the canvas before it calls them. Later strokes cover earlier ones throughout, so the
 * order of the calls is part of each picture.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block, type Piece } from './piece.js';
import type { Thing } from './on_desk.js';

/** A kitchen counter with doors, and things on it. */
export function counter(
  w: number,
  color: Material,
  on: [thing: Thing, x: number][] = [],
  top: Material = 'stone',
): Piece {
  return {
    w,
    d: 18,
    h: 20,
    draw: (c) => {
      block(c, 0, 0, w, 16, 22, PAL[color] + 4);
      // Doors are about 28 wide and share the width evenly: w 84 gives three doors of 26.67,
      // starting at 2, 29 and 55. The minimum of 1 keeps a counter narrower than 14 from having no
      // door and dividing by zero.
      const n = Math.max(1, Math.round(w / 28));
      const each = (w - 4) / n;
      for (let i = 0; i < n; i++) {
        const x = Math.round(2 + i * each);
        c.frame(x, -17, Math.round(each), 15, PAL[color] + 2);
        c.rect(x + 1, -16, Math.round(each) - 2, 1, PAL[color] + 5);
        // Handles alternate sides, so that doors 0 and 1 open from their shared edge like a pair.
        c.rect(x + (i % 2 ? 4 : Math.round(each) - 6), -13, 1, 5, PAL.gold + 6);
      }
      c.soft(-1, -39, w + 2, 20, PAL[top] + 1);
      c.rect(0, -38, w, 16, PAL[top] + 5);
      c.rect(0, -38, w, 1, PAL[top] + 7);
      c.rect(0, -22, w, 2, PAL[top] + 6);
      // The remainder scatters the specks without chance, so that repeated runs paint the same: x
      // 3, 10 and 17 give y -27, -28 and -29. The range, -36 to -26, stays on the top surface.
      for (let x = 3; x < w - 3; x += 7) c.set(x, -36 + ((x * 3) % 11), PAL[top] + 4);
      // The foot line at -27 lies within the top, which fills rows -38 to -23. Things come last,
      // because the top would cover them.
      for (const [thing, x] of on) thing(c.at(x, -27));
    },
  };
}

export const sink: Thing = (c) => {
  c.soft(0, -8, 26, 10, PAL.steel + 2);
  c.rect(1, -7, 24, 8, PAL.steel + 4);
  // Stops two rows short of the front but only one short of the back, which leaves a wider rim in
  // front.
  c.rect(2, -6, 22, 5, PAL.steel + 3);
  c.rect(11, -17, 3, 10, PAL.steel + 6);
  c.rect(11, -17, 7, 2, PAL.steel + 6);
  c.rect(16, -15, 2, 3, PAL.steel + 5);
};

export const hob: Thing = (c) => {
  c.soft(0, -9, 30, 11, PAL.raven + 1);
  for (const x of [7, 22]) {
    c.ellipse(x, -4, 5, 3, PAL.steel + 2);
    // A smaller ellipse in the color of the hob turns the disc into a ring. The pot comes after
    // both, because it stands over the left ring.
    c.ellipse(x, -4, 3, 1.7, PAL.raven + 1);
  }
  shape(c, (s) => s.soft(1, -16, 13, 11, PAL.red + 4, 2), { round: 1 });
  c.rect(14, -13, 4, 2, PAL.raven + 1);
  c.rect(3, -17, 9, 2, PAL.red + 5);
  c.set(7, -19, PAL.raven + 1);
  c.set(5, -22, PAL.paper + 7);
  c.set(8, -24, PAL.paper + 7);
  c.set(9, -25, PAL.paper + 7);
};

export const coffeeMachine: Thing = (c) => {
  shape(c, (s) => s.soft(0, -24, 21, 24, PAL.red + 4));
  c.rect(3, -13, 15, 10, PAL.raven + 1);
  c.rect(9, -13, 3, 3, PAL.steel + 5);
  // The cup's last row is -4, directly above the tray line at -3. Cup and spout lie inside the
  // dark recess, so the recess has to be painted before them.
  c.rect(8, -7, 5, 4, PAL.paper + 7);
  c.rect(3, -21, 6, 4, PAL.glow + 5);
  c.rect(13, -20, 2, 2, PAL.paper + 7);
  c.rect(16, -20, 2, 2, PAL.gold + 6);
  c.rect(3, -3, 15, 1, PAL.steel + 4);
};

export const microwave: Thing = (c) => {
  shape(c, (s) => s.soft(0, -16, 28, 16, PAL.steel + 5));
  c.rect(3, -13, 16, 10, PAL.raven + 1);
  c.line(5, -5, 11, -12, PAL.steel + 3);
  c.rect(21, -13, 4, 3, PAL.leaf + 6);
  c.rect(21, -8, 4, 1, PAL.steel + 3);
  c.rect(21, -6, 4, 1, PAL.steel + 3);
};

export const fruit: Thing = (c) => {
  for (const [x, y, color] of [
    [3, -8, 'red'],
    [8, -9, 'gold'],
    [13, -8, 'leaf'],
    [6, -11, 'orange'],
    [11, -12, 'red'],
  ] as const)
    shape(c, (s) => s.ellipse(x, y, 3.3, 3.3, PAL[color] + 5), { round: 1 });
  // The bowl comes after the fruit and hides its lower rows. The lowest fruits reach down to about
  // -5, while the bowl begins at -6.
  shape(
    c,
    (s) =>
      s.poly(
        [
          [0, -6],
          [16, -6],
          [13, 0],
          [3, 0],
        ],
        PAL.sky + 5,
      ),
    { round: 1 },
  );
};

export const plate =
  (food: Material): Thing =>
  (c) => {
    c.ellipse(7, -4, 7.5, 4.5, PAL.steel + 3);
    // The same ellipse one pixel higher leaves a gray edge showing below the plate.
    c.ellipse(7, -5, 7.5, 4.5, PAL.paper + 7);
    c.ellipse(7, -5, 5, 2.8, PAL.paper + 5);
    shape(c, (s) => s.ellipse(7, -6, 3.6, 2.6, PAL[food] + 4), { round: 1 });
    c.set(6, -7, PAL.gold + 7);
  };

export const glass: Thing = (c) => {
  c.rect(0, -8, 5, 8, PAL.sky + 3);
  c.rect(1, -8, 3, 7, PAL.sky + 7);
  c.rect(1, -5, 3, 4, PAL.orange + 5);
  c.line(3, -5, 5, -11, PAL.red + 4);
};

export const bottle: Thing = (c) => {
  shape(c, (s) => s.soft(0, -10, 5, 10, PAL.leaf + 4), { round: 1 });
  c.rect(1, -14, 3, 4, PAL.leaf + 2);
  c.rect(1, -7, 3, 4, PAL.paper + 6);
};

export const cake: Thing = (c) => {
  c.ellipse(10, -3, 11, 4, PAL.steel + 4);
  c.ellipse(10, -4, 10, 3.4, PAL.paper + 7);
  shape(c, (s) => s.soft(3, -14, 15, 11, PAL.pink + 5, 2), { round: 1 });
  c.rect(3, -9, 15, 2, PAL.paper + 7);
  for (const x of [5, 9, 13]) {
    c.rect(x, -18, 1, 4, PAL.sky + 5);
    c.set(x, -19, PAL.gold + 7);
  }
};

export function fridge(color: Material = 'mint'): Piece {
  return {
    w: 34,
    d: 16,
    h: 56,
    draw: (c) => {
      block(c, 0, 0, 34, 14, 62, PAL[color] + 5);
      c.rect(1, -38, 32, 2, PAL[color] + 2);
      // Each handle is painted twice: the lighter bar is one pixel narrower and shorter, so the
      // dark one remains as a shadow at the right and below.
      c.rect(27, -56, 3, 12, PAL.steel + 2);
      c.rect(27, -56, 2, 11, PAL.steel + 6);
      c.rect(27, -32, 3, 14, PAL.steel + 2);
      c.rect(27, -32, 2, 13, PAL.steel + 6);
      c.rect(2, -59, 2, 54, PAL[color] + 6);
      c.rect(7, -30, 8, 10, PAL.paper + 7);
      c.rect(8, -28, 5, 1, PAL.steel + 4);
      c.rect(8, -26, 4, 1, PAL.steel + 4);
      c.set(10, -30, PAL.red + 4);
      c.rect(16, -25, 6, 6, PAL.gold + 6);
      c.set(9, -52, PAL.pink + 5);
      c.set(12, -49, PAL.sky + 4);
    },
  };
}

export const cupboards =
  (w: number, color: Material) =>
  (c: Canvas): void => {
    const n = Math.max(1, Math.round(w / 26));
    // Unlike the counter's doors, these use the full width: w 60 gives two doors of 30, with
    // handles at x 25 and 33, on either side of the seam.
    const each = w / n;
    c.rect(0, 0, w, 22, PAL[color] + 0);
    for (let i = 0; i < n; i++) {
      const x = Math.round(i * each);
      const width = Math.round(each);
      c.rect(x + 1, 1, width - 2, 20, PAL[color] + 4);
      c.rect(x + 1, 1, width - 2, 1, PAL[color] + 6);
      c.frame(x + 4, 4, width - 8, 14, PAL[color] + 3);
      c.rect(x + (i % 2 ? 3 : width - 5), 15, 2, 3, PAL.gold + 6);
    }
    c.rect(0, 22, w, 2, lighter(PAL[color] + 4, -3));
  };

export const cupShelf =
  (w: number) =>
  (c: Canvas): void => {
    const colors: Material[] = ['red', 'paper', 'sky', 'gold', 'mint', 'orange'];
    // The limit keeps the last cup, 5 wide, on the shelf: w 60 gives six cups, at x 3 to 48. After
    // six cups the colors repeat.
    for (let x = 3, i = 0; x < w - 6; x += 9, i++) {
      shape(c, (s) => s.rect(x, 3, 5, 6, PAL[colors[i % 6]!] + 5), { round: 1 });
    }
    c.rect(0, 10, w, 3, PAL.oak + 5);
    c.rect(0, 13, w, 1, PAL.oak + 1);
  };
