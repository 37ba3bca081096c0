/*
 * Builds wall decorations as functions that paint from their own top left corner, and `hang` wraps
 * such a function as a `Placed`, the same form that furniture has. Calling a factory such as
 * `view` or `bunting` fixes sizes and colors; nothing is painted until the returned function gets
 * a canvas. Later strokes cover earlier ones, so the order of calls inside a painter is part of
 * the picture.
 */
import { chance } from '../paint/chance.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { writeNumber } from '../paint/letters.js';
import type { Show } from './posters.js';
import type { Placed } from './piece.js';
import { spines } from './storage.js';

/** Something on a wall; the origin is its top left corner. */
export type Hung = (c: Canvas) => void;

/** Hangs a thing on the wall whose foot is at y = `wall`, with its top `up` pixels above the floor. */
export function hang(thing: Hung, x: number, wall: number, up: number): Placed {
  // The piece has no footprint or height of its own. `y` stays at the foot of the wall and the
  // lift happens in `draw`, so depth order follows the wall and not the raised picture.
  return { piece: { w: 0, d: 0, h: 0, passable: true, draw: (c) => thing(c.at(0, -up)) }, x, y: wall };
}

/** A window with the garden behind it. */
export const view =
  (w: number, h: number, curtain?: Material): Hung =>
  (c) => {
    c.rect(-2, -2, w + 4, h + 4, PAL.walnut + 1);
    c.rect(-1, -1, w + 2, h + 2, PAL.paper + 6);
    // The sky has three flat bands. With h = 40, rows 0 to 13 take shade 5, rows 14 to 25 shade 6
    // and the rest shade 7.
    c.rect(0, 0, w, h, (_x, y) => PAL.sky + (y < h * 0.35 ? 5 : y < h * 0.65 ? 6 : 7));
    for (let x = 3; x < w; x += 17) {
      c.soft(x, 4 + ((x * 5) % 7), 11, 3, PAL.sky + 7);
      c.soft(x + 3, 3 + ((x * 5) % 7), 5, 2, PAL.sky + 7);
    }
    for (let x = 0; x < w; x++) {
      // Two sine waves give a height from -1 to 9, so the hedge is 2 to 12 pixels tall once 3 is
      // added. The grass comes after it and covers its lowest rows.
      const tree = Math.round(4 + Math.sin((x + w) * 0.55) * 2 + Math.sin(x * 0.21) * 3);
      c.rect(x, h - tree - 3, 1, tree + 3, PAL.leaf + 4);
      c.rect(x, h - tree - 3, 1, 1, PAL.leaf + 5);
      c.rect(x, h - 3, 1, 3, PAL.grass + 5);
    }
    for (let i = 0; i < 5; i++) c.line(5 + i, h - 2, 5 + i + h * 0.5, 1, PAL.sky + 7);
    // The step is half the width, so a second bar would fall past `w - 8`. With w = 40 there is
    // one bar at 20; at a width of 16 or less there is none.
    for (let x = Math.floor(w / 2); x < w - 8; x += Math.floor(w / 2)) c.rect(x - 1, 0, 2, h, PAL.paper + 6);
    c.rect(0, Math.floor(h * 0.4), w, 1, PAL.paper + 6);
    c.rect(0, 0, w, 1, PAL.navy + 3);
    c.rect(-3, h + 1, w + 6, 3, PAL.paper + 7);
    c.rect(-3, h + 4, w + 6, 1, PAL.walnut + 2);
    if (curtain) {
      c.rect(-6, -4, w + 12, 2, PAL.walnut + 3);
      // The curtains come last because they overlap both the frame and the glass, five pixels to
      // either side of the glass edge.
      for (const x of [-5, w - 5]) {
        const cloth = PAL[curtain] + 4;
        c.rect(x, -2, 10, h + 2, cloth);
        for (let i = 0; i < 10; i += 3) c.rect(x + i, -2, 1, h + 2, lighter(cloth, i % 2 ? 1 : -1));
        c.rect(x, h - 1, 10, 1, lighter(cloth, -2));
      }
    }
  };

/** A screen or poster in a frame. `show` paints its contents. */
export const framed =
  (w: number, h: number, show: Show, frame: Material = 'walnut'): Hung =>
  (c) => {
    c.rect(1, 2, w, h, PAL.walnut + 1);
    c.rect(0, 0, w, h, PAL[frame] + 1);
    c.rect(1, 1, w - 2, h - 2, PAL[frame] + 5);
    // The frame takes two pixels on each side, so a 30 by 20 frame gives `show` a 26 by 16 area
    // that starts at its own 0, 0.
    show(c.at(2, 2), w - 4, h - 4);
  };

export const clock: Hung = (c) => {
  c.ellipse(8, 9, 8.5, 8.5, PAL.walnut + 1);
  c.ellipse(8, 8, 8.5, 8.5, PAL.walnut + 2);
  c.ellipse(8, 8, 7, 7, PAL.paper + 7);
  for (const [x, y] of [
    [8, 2],
    [14, 8],
    [8, 14],
    [2, 8],
  ] as const)
    c.set(x, y, PAL.raven + 1);
  c.line(8, 8, 8, 4, PAL.raven + 1);
  c.line(8, 8, 11, 10, PAL.red + 4);
};

export const wallShelf =
  (w: number, seed: number, wood: Material = 'oak'): Hung =>
  (c) => {
    spines(c, 3, 12, Math.floor(w * 0.55), 11, seed);
    // With w = 60 the books get 33 pixels from x = 3 and the pot starts at 42, which keeps them
    // apart. The pot's lowest row is 11, directly on the board at 12.
    const x = Math.floor(w * 0.7);
    shape(c, (s) => s.soft(x, 6, 7, 6, PAL.paper + 5), { round: 1 });
    for (const [i, y] of [
      [0, 4],
      [3, 2],
      [6, 4],
      [7, 8],
      [-2, 8],
    ] as const)
      shape(c, (s) => s.ellipse(x + i, y, 2.5, 2.5, PAL.leaf + 4), { round: 1 });
    c.rect(0, 12, w, 3, PAL[wood] + 5);
    c.rect(0, 12, w, 1, PAL[wood] + 6);
    c.rect(0, 15, w, 1, PAL[wood] + 1);
    c.rect(4, 16, 2, 3, PAL[wood] + 2);
    c.rect(w - 6, 16, 2, 3, PAL[wood] + 2);
  };

export const pigeonholes =
  (columns: number, rows: number): Hung =>
  (c) => {
    c.rect(0, 0, columns * 11 + 2, rows * 9 + 2, PAL.oak + 1);
    c.rect(0, 0, columns * 11 + 2, 1, PAL.oak + 6);
    for (let r = 0; r < rows; r++)
      for (let k = 0; k < columns; k++) {
        const x = 2 + k * 11;
        const y = 2 + r * 9;
        c.rect(x - 1, y - 1, 11, 9, PAL.oak + 5);
        c.rect(x, y, 9, 7, PAL.walnut + 1);
        // While `chance` stays below 1, n is 0 to 3. The sheets stack upwards at y + 5, y + 3 and
        // y + 1; a fourth would land on the divider.
        const n = Math.floor(chance(k, r, 5) * 4);
        for (let i = 0; i < n; i++) c.rect(x + 1, y + 5 - i * 2, 7, 1, PAL[i % 2 ? 'sky' : 'paper'] + 6);
      }
  };

export const toolBoard =
  (w: number): Hung =>
  (c) => {
    c.rect(0, 0, w, 30, PAL.walnut + 1);
    c.rect(1, 1, w - 2, 28, PAL.oak + 5);
    for (let y = 3; y < 28; y += 4) for (let x = 3; x < w - 2; x += 4) c.set(x, y, PAL.oak + 3);
    // Tools repeat in a cycle of five, ten pixels apart. The widest reach from x - 1 to x + 7, so
    // stopping before `w - 8` keeps them inside the right border. With w = 60 there is one of each
    // kind.
    for (let x = 5, i = 0; x < w - 8; x += 10, i++) {
      const kind = i % 5;
      if (kind === 0) {
        c.rect(x + 2, 8, 3, 16, PAL.red + 4);
        c.rect(x, 4, 7, 5, PAL.steel + 4);
        c.rect(x, 4, 7, 1, PAL.steel + 6);
      } else if (kind === 1) {
        c.rect(x + 2, 14, 3, 9, PAL.gold + 5);
        c.rect(x + 3, 4, 1, 10, PAL.steel + 5);
      } else if (kind === 2) {
        c.line(x, 5, x + 5, 16, PAL.steel + 4);
        c.line(x + 5, 5, x, 16, PAL.steel + 5);
        c.rect(x - 1, 17, 3, 6, PAL.sky + 4);
        c.rect(x + 4, 17, 3, 6, PAL.sky + 4);
      } else if (kind === 3) {
        c.ellipse(x + 3, 9, 4, 4, PAL.orange + 4);
        c.ellipse(x + 3, 9, 2, 2, PAL.oak + 4);
      } else {
        c.poly(
          [
            [x, 5],
            [x + 6, 5],
            [x + 4, 16],
            [x + 2, 16],
          ],
          PAL.steel + 5,
        );
        c.rect(x + 1, 16, 5, 6, PAL.walnut + 3);
      }
    }
  };

export const bunting =
  (w: number): Hung =>
  (c) => {
    const colors: Material[] = ['red', 'gold', 'teal', 'pink', 'sky', 'orange'];
    // The string hangs in arcs of 80 pixels: 0 at the ends, 4 at x = 20 and 5 in the middle.
    const sag = (x: number): number => Math.round(Math.sin(((x % 80) / 80) * Math.PI) * 5);
    for (let x = 0; x < w; x++) c.set(x, sag(x), PAL.walnut + 2);
    for (let x = 4, i = 0; x < w - 8; x += 11, i++) {
      const y = sag(x + 3) + 1;
      const flag = PAL[colors[i % colors.length]!];
      // Halving j narrows the flag every second row, giving widths 7, 7, 5, 5, 3, 3 around the
      // same center.
      for (let j = 0; j < 6; j++) c.rect(x + (j >> 1), y + j, 7 - 2 * (j >> 1), 1, flag + (j < 2 ? 5 : 4));
    }
  };

/** A sign with the room's number, next to its door. */
export const plate =
  (text: string): Hung =>
  (c) => {
    // The plate has a fixed size and does not measure `text`, so a longer number does not widen
    // it.
    c.rect(0, 0, 23, 16, PAL.walnut + 1);
    c.rect(1, 1, 21, 14, PAL.navy + 3);
    writeNumber(c, text, 4, 3, PAL.paper + 7);
  };

/** A neon sign. Each "#" in `rows` is a glowing pixel. */
export const neon =
  (rows: string[], color: Material): Hung =>
  (c) => {
    // The darker copy, one pixel down and to the right, must come first so that the bright copy
    // stays whole.
    c.art(1, 1, rows, { '#': PAL[color] + 2 });
    c.art(0, 0, rows, { '#': PAL[color] + 6 });
  };
