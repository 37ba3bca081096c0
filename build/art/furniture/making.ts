/*
 * Paints the workshop: a 3D printer, stands and benches for it, a laser cutter and a conveyor. The
 * printer is a plain drawing function rather than a piece, so onStand and printerBench can shift
 * the canvas and place it on top of their own block. Both rely on its width of 32 pixels. The
 * others return pieces that paint only when their draw function is called.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block, type Piece } from './piece.js';

/** A 3D printer that is printing. Its origin is its foot, so that it can also stand on a table. */
export const printer3d =
  (color: Material = 'orange', print: Material = 'sky') =>
  (c: Canvas): void => {
    c.soft(0, -34, 32, 34, PAL.raven + 0);
    c.rect(1, -33, 30, 4, PAL[color] + 5);
    c.rect(1, -29, 30, 1, PAL[color] + 2);
    c.rect(1, -28, 3, 22, PAL[color] + 4);
    c.rect(28, -28, 3, 22, PAL[color] + 3);
    c.rect(4, -28, 24, 22, PAL.navy + 1);
    c.rect(4, -28, 24, 2, PAL.glow + 5);
    c.rect(5, -26, 22, 3, PAL.navy + 2);
    c.rect(5, -21, 22, 1, PAL.steel + 5);
    c.rect(13, -23, 6, 5, PAL.steel + 3);
    // The nozzle ends at row -17 and the print begins at -15, so a gap stays open between them. A
    // taller print would run into the nozzle.
    c.rect(15, -18, 2, 2, PAL.gold + 6);
    shape(
      c,
      (s) =>
        s.poly(
          [
            [10, -8],
            [12, -15],
            [19, -15],
            [21, -8],
          ],
          PAL[print] + 4,
        ),
      { round: 1 },
    );
    // Lighter stripes on every second row look like printed layers.
    for (const y of [-13, -11, -9]) c.rect(12, y, 8, 1, PAL[print] + 6);
    c.rect(5, -7, 22, 1, PAL.steel + 5);
    c.rect(1, -6, 30, 5, PAL[color] + 4);
    c.rect(4, -5, 8, 3, PAL.glow + 6);
    c.rect(26, -4, 2, 2, PAL.leaf + 6);
  };

/** Puts a machine on a stand. */
export function onStand(thing: (c: Canvas) => void, w: number, wood: Material = 'steel', h = 14): Piece {
  return {
    w,
    d: 18,
    h: h + 26,
    draw: (c) => {
      block(c, 0, 0, w, 18, h, PAL[wood] + 4);
      // The panel is h - 7 high, so h has to be greater than 7. The default of 14 gives rows -10
      // to -4.
      c.rect(3, 4 - h, w - 6, h - 7, PAL[wood] + 2);
      // Centers a thing 32 wide: w 44 and h 14 put its foot at x 6, y -18. With w below 32 it
      // would stick out on both sides.
      thing(c.at(Math.floor((w - 32) / 2), -h - 4));
    },
  };
}

export function laserCutter(): Piece {
  return {
    w: 74,
    d: 26,
    h: 24,
    draw: (c) => {
      block(c, 0, 0, 74, 26, 24, PAL.red + 4);
      c.soft(5, -47, 52, 22, PAL.raven + 0);
      c.rect(6, -46, 50, 20, PAL.navy + 2);
      for (let y = -43; y < -28; y += 4) c.rect(8, y, 46, 1, PAL.navy + 3);
      // The inside is built up in layers: slats, sheet, cut line, rail, head and beam. The two
      // slanted lines come after them, so that they lie across everything like a reflection on
      // glass.
      c.rect(12, -42, 22, 12, PAL.oak + 5);
      c.frame(15, -40, 9, 7, PAL.walnut + 2);
      c.rect(8, -36, 46, 2, PAL.steel + 4);
      c.rect(29, -38, 6, 5, PAL.steel + 6);
      c.rect(31, -33, 2, 3, PAL.glow + 7);
      c.line(40, -45, 50, -28, PAL.navy + 4);
      c.line(42, -45, 52, -28, PAL.navy + 4);
      c.rect(60, -45, 10, 8, PAL.raven + 1);
      c.rect(61, -44, 8, 4, PAL.glow + 6);
      c.rect(61, -35, 3, 3, PAL.leaf + 6);
      c.rect(66, -35, 3, 3, PAL.gold + 6);
      c.rect(6, -17, 50, 2, PAL.red + 2);
      c.rect(60, -16, 9, 9, PAL.gold + 5);
      c.poly(
        [
          [64, -15],
          [68, -8],
          [61, -8],
        ],
        PAL.raven + 1,
      );
    },
  };
}

export function conveyor(w: number): Piece {
  return {
    w,
    d: 22,
    h: 16,
    draw: (c) => {
      for (let x = 6; x < w; x += 40) c.rect(x, -16, 4, 16, PAL.steel + 1);
      c.soft(0, -38, w, 28, PAL.raven + 0);
      c.rect(1, -37, w - 2, 3, PAL.gold + 5);
      c.rect(1, -34, w - 2, 18, PAL.steel + 2);
      for (let x = 3; x < w - 3; x += 6) {
        c.rect(x, -34, 3, 18, PAL.steel + 3);
        c.rect(x, -34, 1, 18, PAL.steel + 4);
      }
      c.rect(1, -16, w - 2, 5, PAL.gold + 5);
      for (let x = 2; x < w - 6; x += 12)
        c.poly(
          [
            [x, -12],
            [x + 4, -16],
            [x + 9, -16],
            [x + 5, -12],
          ],
          PAL.raven + 1,
        );
      // The limit keeps each box, 20 wide, on the belt: w 120 gives boxes at x 14, 52 and 90, and
      // w 38 or less gives none.
      for (let x = 14, i = 0; x < w - 24; x += 38, i++) {
        block(c, x, -20, 20, 9, 10 + (i % 2) * 3, PAL.oak + 4);
        // Odd boxes are 3 higher, and the tape starts 3 higher with them. Both terms have to
        // change together.
        c.rect(x + 8, -39 - (i % 2) * 3, 4, 13, PAL.paper + 5);
        c.rect(x + 3, -26, 4, 3, PAL.paper + 7);
      }
    },
  };
}

export function printerBench(machines: [body: Material, print: Material][]): Piece {
  // 44 pixels for each machine and 8 for the margins, so three machines need 140.
  const w = machines.length * 44 + 8;
  return {
    w,
    d: 22,
    h: 44,
    draw: (c) => {
      block(c, 0, 0, w, 22, 16, PAL.navy + 3);
      for (let i = 0; i < machines.length; i++) {
        c.frame(5 + i * 44, -13, 42, 10, PAL.navy + 1);
        c.rect(22 + i * 44, -10, 8, 1, PAL.gold + 6);
      }
      machines.forEach(([body, print], i) => {
        // Darkens the bench under the printer, so it has to run after the block and before the
        // printer. The patch is 36 wide in a step of 44, so neighbors never overlap and no pixel
        // is darkened twice.
        for (let x = 8; x < 44; x++) for (let y = -24; y < -18; y++) c.tint(x + i * 44, y, -1);
        printer3d(body, print)(c.at(9 + i * 44, -21));
      });
    },
  };
}
