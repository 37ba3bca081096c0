/*
 * Draws potted plants, mostly by painting the foliage first and the container last, so that the
 * container hides where stems and leaves end. `pot` serves the three single plants, while
 * `planter` draws its own box. `speckle` scatters light and dark leaf pixels over a crown that is
 * already painted, so it has to follow the crown's `shape` call.
 */
import { chance } from '../paint/chance.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import type { Piece } from './piece.js';

/**
 * The body tapers by two pixels on each side, and the rim sticks out one pixel beyond it. The rim
 * covers rows -h - 2 to -h + 1, so stems should end at or below it to be hidden.
 */
function pot(c: Canvas, w: number, h: number, color: Material): void {
  shape(c, (s) =>
    s.poly(
      [
        [0, -h],
        [w - 1, -h],
        [w - 3, 0],
        [2, 0],
      ],
      PAL[color] + 4,
    ),
  );
  shape(c, (s) => s.rect(-1, -h - 2, w + 2, 4, PAL[color] + 5), { round: 1 });
  c.rect(1, -h - 2, w - 2, 1, PAL.walnut + 1);
}

/** A plant with broad leaves on stems. */
export function monstera(color: Material = 'paper', size = 1): Piece {
  return {
    w: 18,
    d: 8,
    h: 30,
    draw: (c) => {
      const leaves = [
        [9, -42],
        [0, -35],
        [18, -36],
        [-4, -25],
        [22, -26],
        [5, -28],
        [14, -27],
        [9, -20],
      ] as const;
      // Positions scale around (9, -12), a point behind the pot's rim, so the plant stays rooted
      // at any size. With size 0.5 the leaf at (0, -35) moves to (4.5, -23.5). All stems come
      // before the leaves, so none crosses a leaf. The pot and the footprint do not scale.
      for (const [x, y] of leaves) c.line(9, -12, 9 + (x - 9) * size, -12 + (y + 12) * size, PAL.leaf + 2);
      leaves.forEach(([lx, ly], i) => {
        const x = 9 + (lx - 9) * size;
        const y = -12 + (ly + 12) * size;
        shape(c, (s) => s.ellipse(x, y, 7 * size, 5 * size, PAL.leaf + 3 + (i % 3 === 0 ? 1 : 0)));
        c.line(x - 4, y + 1, x + 4, y - 1, PAL.leaf + 2);
        c.set(x - 2, y - 3, PAL.leaf + 6);
        c.set(x + 3, y + 3, PAL.leaf + 1);
      });
      pot(c, 18, 12, color);
    },
  };
}

/** A slim tree with a round crown of small leaves. */
export function ficus(color: Material = 'brick', tall = 1): Piece {
  return {
    w: 18,
    d: 8,
    h: 40,
    draw: (c) => {
      const crown = -30 - 12 * tall;
      // The trunk ends at y = -10 whatever `tall` is, because its length follows from the crown.
      // With tall = 1 the crown is at -42 and the trunk runs 24 pixels from -34, down behind the
      // pot.
      c.rect(8, crown + 8, 3, -crown - 18, PAL.walnut + 2);
      c.rect(8, crown + 8, 1, -crown - 18, PAL.walnut + 4);
      shape(
        c,
        (s) => {
          for (const [x, y, r] of [
            [9, -4, 10],
            [1, 2, 8],
            [17, 2, 8],
            [5, 8, 8],
            [14, 8, 8],
          ] as const)
            s.ellipse(x, crown + y, r, r, PAL.leaf + 4);
        },
        { round: 3 },
      );
      speckle(c, 9, crown + 2, 14, 12, 'leaf', 7);
      pot(c, 18, 12, color);
    },
  };
}

/** A plant with long, upright leaves. */
export function snakePlant(color: Material = 'navy'): Piece {
  return {
    w: 14,
    d: 7,
    h: 22,
    draw: (c) => {
      // The list goes from the outer leaves to the middle one, which therefore lies in front. All
      // of them narrow to x = 4 to 8 at y = -8, inside the pot.
      for (const [x, top] of [
        [-1, -28],
        [13, -30],
        [3, -35],
        [9, -37],
        [6, -31],
      ] as const) {
        shape(
          c,
          (s) =>
            s.poly(
              [
                [x, top],
                [x + 2, top + 8],
                [8, -8],
                [4, -8],
                [x - 2, top + 9],
              ],
              PAL.leaf + 4,
            ),
          { round: 1 },
        );
        c.line(x, top + 4, 6, -10, PAL.grass + 6);
      }
      pot(c, 13, 10, color);
    },
  };
}

/** A box of low plants, with or without flowers. */
export function planter(w: number, box: Material = 'walnut', flowers?: Material): Piece {
  return {
    w,
    d: 10,
    h: 14,
    draw: (c) => {
      shape(c, (s) => {
        for (let x = 5; x < w - 3; x += 6) s.ellipse(x, -20 - chance(x, w) * 4, 6, 7, PAL.leaf + 4);
      });
      speckle(c, w / 2, -20, w / 2 - 2, 5, 'leaf', w);
      if (flowers)
        for (let x = 4; x < w - 3; x += 5) {
          // The top row of a flower is between -25 and -17 while `chance` is below 1, so even the
          // lowest flower ends at -15, just above the box.
          const y = -25 + Math.floor(chance(x, 3, w) * 9);
          c.rect(x, y, 3, 3, PAL[flowers] + 4);
          c.row(x, y, PAL[flowers] + 6, PAL[flowers] + 6);
          c.set(x + 1, y + 1, PAL.gold + 6);
        }
      shape(c, (s) => s.rect(0, -14, w, 14, PAL[box] + 4));
      for (let x = 10; x < w - 4; x += 12) c.rect(x, -13, 1, 12, PAL[box] + 2);
    },
  };
}

/** Makes single leaves lighter or darker. */
export function speckle(
  c: Canvas,
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  green: Material,
  seed: number,
): void {
  // The count grows with the area: radii 14 and 12 give 59 specks. If the product of the radii is
  // not positive, nothing is drawn.
  for (let i = 0; i < rx * ry * 0.35; i++) {
    const a = chance(i, seed, 1) * Math.PI * 2;
    // The square root spreads specks evenly over the area; without it they would crowd at the
    // center. The factor 0.92 holds them back from the edge.
    const r = Math.sqrt(chance(i, seed, 2)) * 0.92;
    const x = Math.round(cx + Math.cos(a) * r * rx);
    const y = Math.round(cy + Math.sin(a) * r * ry);
    // Since y grows downwards, a small or negative sum means the upper left half, which gets the
    // light shades.
    const lit = Math.cos(a) + Math.sin(a) < 0.1;
    c.row(x, y, PAL[green] + (lit ? 6 : 2), PAL[green] + (lit ? 5 : 3));
  }
}
