/*
 * Furnishes the corridor between the two rows of rooms, with the reception, a waiting area, the
 * entrance and an exhibition around a large indoor tree. Pieces that occur just here are drawn in
 * this module, the others come from the furniture modules. Each drawing starts at the piece's foot
 * and goes upwards with negative y, and LOBBY puts the pieces in their places on the map.
 */
import { aquarium, copier, floorLamp, waterCooler } from '../furniture/machines.js';
import * as on from '../furniture/on_desk.js';
import { desk } from '../furniture/desks.js';
import { put, type Piece, type Placed } from '../furniture/piece.js';
import { cat } from '../furniture/pets.js';
import { ficus, monstera, planter, snakePlant, speckle } from '../furniture/plants.js';
import { bench, pouf, sideSofa, sofa, table } from '../furniture/seating.js';
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block } from '../furniture/piece.js';
import type { Canvas } from '../paint/canvas.js';
import { write } from '../paint/letters.js';

/** The screen behind the reception with the product's name. */
const nameWall: Piece = {
  w: 136,
  d: 8,
  h: 34,
  draw: (c) => {
    block(c, 0, 0, 136, 8, 34, PAL.navy + 3);
    // Grooves every 5 pixels, painted before the letters so that they don't run through them.
    for (let x = 6; x < 132; x += 5) c.rect(x, -31, 1, 28, PAL.navy + 2);
    write(c, 'PELMORA', 12, -32, PAL.gold + 6, PAL.navy + 0);
  },
};

/** A stand that shows one of the office's own products under glass. */
function showcase(thing: (c: Canvas) => void, wood: Material = 'walnut'): Piece {
  // `thing` paints an exhibit whose foot is at its origin. It is moved to x = 9, which centres 12
  // pixels in the width of 28, and it has 23 rows up to the top of the glass.
  return {
    w: 28,
    d: 14,
    h: 26,
    draw: (c) => {
      block(c, 0, 0, 28, 14, 18, PAL[wood] + 4);
      c.rect(7, -12, 14, 6, PAL.gold + 6);
      c.rect(9, -10, 10, 1, PAL.walnut + 2);
      thing(c.at(9, -23));
      // Diagonal reflections, 3 of every 14 pixels wide, tinted over the exhibit so that it seems
      // to be behind glass. The 99 keeps the sum positive: the smallest is 3 - 46 + 99 = 56.
      // Without it, negative remainders would pass as less than 3 and whole areas would turn
      // light.
      for (let y = -46; y < -20; y++) for (let x = 3; x < 25; x++) if ((x + y + 99) % 14 < 3) c.tint(x, y, 1);
      c.frame(2, -47, 24, 28, PAL.sky + 4);
      c.rect(2, -47, 24, 1, PAL.sky + 7);
    },
  };
}

/**
 * Footprint and height describe the round bench at the bottom. The crown rises far above that, to
 * about y = -126.
 */
const indoorTree: Piece = {
  w: 96,
  d: 44,
  h: 50,
  round: true,
  draw: (c) => {
    // Each dark ellipse is one pixel larger than the one painted on it and remains as its outline.
    // The pair at -29 is the seat, and what it leaves of the lower pair shows as the side.
    c.ellipse(47.5, -20, 48, 22, PAL.walnut + 0);
    c.ellipse(47.5, -21, 47, 21, PAL.oak + 3);
    c.ellipse(47.5, -29, 48, 22, PAL.walnut + 0);
    c.ellipse(47.5, -29, 47, 21, PAL.oak + 5);
    // Divides the seat into boards by angle. A full turn gives 88 steps (2π × 14), and every
    // fourth is darker, which makes 22 radial joints.
    c.ellipse(
      47.5,
      -28.5,
      45,
      19.5,
      (x, y) => PAL.oak + (Math.round(Math.atan2(y + 29, x - 48) * 14) % 4 === 0 ? 4 : 5),
    );
    c.ellipse(47.5, -31, 30, 13, PAL.walnut + 0);
    c.ellipse(47.5, -31, 29, 12, PAL.walnut + 2);
    // Nine clumps of leaves, 40 degrees apart on a flat ellipse. Each is a shape of its own, so
    // they stay distinct, unlike the parts of the crown below.
    for (let i = 0; i < 9; i++) {
      const a = (i / 9) * Math.PI * 2;
      shape(c, (s) => s.ellipse(47 + Math.cos(a) * 21, -33 + Math.sin(a) * 7, 6, 5, PAL.leaf + 4), {
        round: 1,
      });
    }
    shape(c, (s) =>
      s.poly(
        [
          [43, -84],
          [53, -84],
          [52, -46],
          [57, -32],
          [38, -32],
          [44, -46],
        ],
        PAL.walnut + 4,
      ),
    );
    c.line(46, -70, 46, -38, PAL.walnut + 5);
    // The crown follows the trunk because it has to hide its upper end, which reaches up to -84.
    shape(
      c,
      (s) => {
        for (const [x, y, r] of [
          [48, -108, 21],
          [26, -94, 17],
          [70, -94, 17],
          [36, -82, 14],
          [60, -82, 14],
          [48, -90, 20],
        ] as const)
          s.ellipse(x, y, r, r * 0.85, PAL.leaf + 4);
      },
      { round: 5 },
    );
    speckle(c, 48, -96, 34, 24, 'leaf', 2);
  },
};

/** Products for the showcases, 12 pixels wide. The origin is the left end of the foot. */
const EXHIBITS = {
  rocket: (c: Canvas): void => {
    // The fins form one wide piece behind the hull, which then covers its middle.
    shape(
      c,
      (s) =>
        s.poly(
          [
            [-1, 0],
            [3, -8],
            [8, -8],
            [12, 0],
          ],
          PAL.red + 4,
        ),
      { round: 1 },
    );
    shape(c, (s) =>
      s.poly(
        [
          [3, -3],
          [2, -12],
          [5, -19],
          [7, -19],
          [9, -12],
          [8, -3],
        ],
        PAL.paper + 6,
      ),
    );
    shape(c, (s) => s.ellipse(5.5, -11, 2, 2, PAL.sky + 4), { round: 0 });
  },
  vase: (c: Canvas): void => {
    shape(c, (s) => {
      s.ellipse(5.5, -6, 6, 6, PAL.sky + 4);
      s.rect(3, -16, 6, 8, PAL.sky + 4);
      s.rect(2, -18, 8, 2, PAL.sky + 4);
    });
    for (const y of [-12, -8, -4]) c.rect(3, y, 6, 1, PAL.sky + 6);
  },
  dragon: (c: Canvas): void => {
    // The tail comes first, then the body and the head, so that each part hides where the previous
    // one is attached.
    shape(
      c,
      (s) =>
        s.poly(
          [
            [12, -1],
            [15, -9],
            [10, -5],
            [10, -1],
          ],
          PAL.leaf + 4,
        ),
      { round: 1 },
    );
    shape(c, (s) => s.soft(1, -10, 11, 10, PAL.leaf + 4, 2));
    shape(c, (s) => s.soft(-2, -18, 10, 9, PAL.leaf + 4, 2));
    c.rect(0, -15, 2, 2, PAL.raven + 0);
    c.rect(3, -6, 5, 5, PAL.gold + 6);
    for (const [x, y] of [
      [8, -19],
      [10, -14],
      [12, -11],
    ] as const)
      c.rect(x, y, 2, 3, PAL.orange + 5);
  },
};

/**
 * Each entry of `on` is an object, its distance from the left end and its position in the depth,
 * so the last number has to stay within the 14 of the desk.
 */
const reception = desk({
  w: 146,
  d: 14,
  h: 24,
  wood: 'paper',
  panel: 'teal',
  drawers: 'none',
  on: [
    [on.sprout('gold'), 4, 9],
    [on.phone, 100, 10],
    [on.papers(1), 118, 12],
    [on.cactus, 134, 9],
  ],
});

/**
 * The places refer to the map, so the furniture has to stay within the corridor floor, x 48 to
 * 1144. Some groups are symmetrical: the sofa (292 + 56) and the table (311 + 37) share the middle
 * 348, and the showcases at 784 and 980 stand around the tree, whose middle is 896. Move such a
 * group as a whole.
 */
export const LOBBY: Placed[] = [
  put(nameWall, 546, 320),
  put(reception, 538, 391),
  // Waiting
  put(sofa(112, 'teal', 'gold'), 292, 342),
  put(sideSofa(52, 'teal', 'right'), 238, 418),
  put(sideSofa(52, 'teal', 'left'), 426, 418),
  put(
    table({
      w: 74,
      d: 26,
      h: 10,
      wood: 'walnut',
      on: [
        [on.papers(2), 8, 18],
        [on.mug('red'), 32, 14],
        [on.sprout('paper'), 50, 16],
      ],
    }),
    311,
    408,
  ),
  put(floorLamp('gold'), 268, 336),
  put(monstera('brick'), 420, 338),
  put(aquarium(64), 194, 318),
  put(planter(60, 'walnut', 'red'), 210, 458),
  put(planter(60, 'walnut', 'gold'), 426, 458),
  put(cat('orange'), 386, 430),
  put(pouf('gold'), 318, 456),
  put(pouf('red'), 356, 456),
  put(copier(), 476, 334),
  put(waterCooler(), 520, 332),
  // Entrance
  put(planter(70, 'brick', 'pink'), 60, 300),
  put(bench(60, 'oak', 'gold'), 62, 352),
  put(snakePlant('navy'), 60, 420),
  // The office's own products
  put(indoorTree, 848, 420),
  put(showcase(EXHIBITS.rocket), 784, 338),
  put(showcase(on.trophy), 784, 430),
  put(showcase(EXHIBITS.vase), 980, 338),
  put(showcase(EXHIBITS.dragon), 980, 430),
  put(ficus('teal'), 1112, 320),
  put(sofa(50, 'gold', 'teal'), 1060, 322),
  put(planter(70, 'walnut', 'orange'), 1062, 496),
];
