/*
 * Plants the strip of grass around the building and puts two lanterns at the entrance. Small
 * functions build the plants as pieces that draw themselves upwards from their foot, and `row`
 * chooses among them for one edge. Kind, size and position come from the plant's number and a seed
 * handed to `chance`, with no shared generator, so a change to one row leaves the others as they
 * are.
 */
import { put, type Piece, type Placed } from '../furniture/piece.js';
import { speckle } from '../furniture/plants.js';
import { chance } from '../paint/chance.js';
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';

/** A tree with a crown of three round parts. */
function tree(size: number, seed: number, crown: Material = 'leaf'): Piece {
  // The footprint is that of the trunk. The crown reaches much further, about 1.25 × `size` to
  // each side of the middle.
  return {
    w: 14,
    d: 8,
    h: 40,
    round: true,
    draw: (c) => {
      shape(c, (s) => s.rect(4, -18, 6, 18, PAL.walnut + 4));
      shape(
        c,
        (s) => {
          // All three ellipses belong to one shape, so they merge into a single crown. The lower
          // two hang over the upper end of the trunk.
          s.ellipse(7, -26 - size * 0.4, size, size * 0.85, PAL[crown] + 4);
          s.ellipse(7 - size * 0.55, -23, size * 0.7, size * 0.6, PAL[crown] + 4);
          s.ellipse(7 + size * 0.55, -23, size * 0.7, size * 0.6, PAL[crown] + 4);
        },
        { round: 4 },
      );
      speckle(c, 7, -26 - size * 0.3, size * 0.95, size * 0.8, crown, seed);
    },
  };
}

function pine(tall: number): Piece {
  return {
    w: 12,
    d: 8,
    h: 40,
    round: true,
    draw: (c) => {
      shape(c, (s) => s.rect(4, -8, 5, 8, PAL.walnut + 3));
      // Four tiers from bottom to top, each 3 pixels narrower per side. A tip rises 1.9 × `tall`
      // above its base, so the next tier overlaps it: with `tall` = 8 the bases are at -6, -14,
      // -22 and -30.
      for (let i = 0; i < 4; i++) {
        const y = -6 - i * tall;
        const half = 15 - i * 3;
        shape(c, (s) =>
          s.poly(
            [
              [6 - half, y],
              [6, y - tall * 1.9],
              [6 + half, y],
            ],
            PAL.teal + 3,
          ),
        );
        // Light pixels on the left half only, as if the light came from there.
        for (let x = -half + 3; x < 0; x += 4) c.row(6 + x, y - 2, PAL.teal + 5, PAL.teal + 5);
      }
    },
  };
}

function bush(size: number, green: Material, flowers?: Material): Piece {
  return {
    w: size * 2,
    d: 8,
    h: 8,
    round: true,
    draw: (c) => {
      shape(
        c,
        (s) => {
          s.ellipse(size, -size * 0.6, size, size * 0.7, PAL[green] + 4);
          s.ellipse(size * 0.5, -size * 0.45, size * 0.6, size * 0.5, PAL[green] + 4);
          s.ellipse(size * 1.5, -size * 0.45, size * 0.6, size * 0.5, PAL[green] + 4);
        },
        { round: 3 },
      );
      speckle(c, size, -size * 0.6, size * 0.9, size * 0.6, green, size);
      if (!flowers) return;
      // A bush of size 12 gets nine flowers, as i runs while it is below 8.4. Position depends on
      // i and the size alone, and x stays within the width of the bush.
      for (let i = 0; i < size * 0.7; i++) {
        const x = Math.round(2 + chance(i, size, 4) * (size * 2 - 6));
        const y = -Math.round(2 + chance(i, size, 5) * size * 0.8);
        c.row(x, y, PAL[flowers] + 6, PAL[flowers] + 5);
        c.row(x, y + 1, PAL[flowers] + 5, PAL[flowers] + 4);
      }
    },
  };
}

/** A bed of flowers in the grass. */
function flowers(w: number, ...colors: Material[]): Piece {
  return {
    w,
    d: 6,
    h: 0,
    draw: (c) => {
      // Each flower is 3 pixels wide, followed by a free column. A bed of width 34 holds eight, at
      // x = 1 to 29.
      for (let x = 1; x < w - 2; x += 4) {
        const y = -2 - Math.floor(chance(x, w, 1) * 8);
        const color = PAL[colors[Math.floor(chance(x, w, 2) * colors.length)]!];
        c.rect(x + 1, y, 1, 4, PAL.leaf + 3);
        c.row(x, y - 2, color + 5, color + 6, color + 5);
        c.row(x + 1, y - 3, color + 6);
        // The golden middle replaces the centre of the row of petals, so it has to come after it.
        c.row(x + 1, y - 2, PAL.gold + 6);
        c.row(x + 1, y - 1, color + 4);
      }
    },
  };
}

const lantern: Piece = {
  w: 6,
  d: 5,
  h: 30,
  draw: (c) => {
    c.soft(0, -3, 7, 3, PAL.raven + 1);
    c.rect(2, -30, 2, 28, PAL.raven + 2);
    shape(c, (s) => s.soft(-1, -38, 8, 9, PAL.gold + 6), { round: 1 });
    c.rect(-2, -40, 10, 2, PAL.raven + 1);
  },
};

/**
 * CROWNS and FLOWERS are both read with an index from 0 to 6 and need seven entries each. An
 * undefined entry in FLOWERS gives a bush without flowers.
 */
const CROWNS: Material[] = ['leaf', 'grass', 'leaf', 'pink', 'leaf', 'orange', 'grass'];
const FLOWERS: (Material | undefined)[] = ['pink', undefined, 'gold', undefined, 'paper', 'red', undefined];
const GREENS: Material[] = ['leaf', 'grass', 'mint'];

/** Returns random plants along one edge of the garden. `place` gives the position of plant number `i`. */
function row(n: number, seed: number, place: (i: number) => [x: number, y: number]): Placed[] {
  return Array.from({ length: n }, (_, i) => {
    const [x, y] = place(i);
    const r = chance(i, seed, 6);
    const kind = (i + seed) % 7;
    // The limits split the range from 0 to 1: trees below 0.34, then pines, bushes and, from 0.82,
    // flower beds. The same number sets the size of a tree, so r = 0.2 gives 15 + 3 = 18, and no
    // tree exceeds 21.
    if (r < 0.34) return put(tree(15 + Math.floor(r * 18), i, CROWNS[kind]), x + 8, y);
    if (r < 0.48) return put(pine(8 + (i % 3)), x + 8, y);
    if (r < 0.82) return put(bush(11 + Math.floor(chance(i, seed) * 7), GREENS[i % 3]!, FLOWERS[kind]), x, y);
    return put(flowers(34, 'red', 'gold', 'paper', 'pink'), x, y);
  });
}

/**
 * The left edge consists of two rows, ending at y = 420 and starting again at 560, which keeps the
 * paved entrance free. The lower edge has a fixed rhythm instead of a random one: two bushes, then
 * a bed of flowers.
 */
export const GARDEN: Placed[] = [
  ...row(46, 1, (i) => [i * 34 - 8 + Math.floor(chance(i, 2) * 10), 28 + Math.floor(chance(i, 3) * 18)]),
  ...row(12, 2, (i) => [4 + (i % 2) * 6, 90 + i * 30]),
  ...row(15, 3, (i) => [4 + (i % 2) * 6, 560 + i * 30]),
  ...row(29, 4, (i) => [1504 + (i % 2) * 5, 90 + i * 31]),
  ...Array.from({ length: 44 }, (_, i) =>
    i % 3 === 2
      ? put(flowers(30, 'red', 'gold', 'paper', 'pink'), i * 35 + 4, 1018)
      : put(bush(12 + Math.floor(chance(i, 9) * 5), GREENS[i % 2]!, FLOWERS[i % 7]), i * 35, 1022),
  ),
  put(lantern, 30, 446),
  put(lantern, 30, 528),
];
