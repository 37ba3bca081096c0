/*
 * Paints the free-standing machines and furnishings of the office. Each function returns a piece:
 * its width, depth and height as numbers, and a draw function that paints it from the left end of
 * its foot, with y negative upward. Nothing is painted until draw is called with a canvas. Within
 * a draw function the strokes run from back to front, so moving one can hide a detail. The numbers
 * w, d and h do not limit the strokes, and some pictures reach beyond them.
 */
import { PAL, lighter, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block, type Piece } from './piece.js';

export function copier(): Piece {
  return {
    w: 36,
    d: 18,
    h: 30,
    draw: (c) => {
      block(c, 0, 0, 36, 18, 28, PAL.stone + 5);
      c.rect(3, -43, 22, 9, PAL.steel + 2);
      c.rect(4, -42, 20, 7, PAL.sky + 6);
      c.rect(27, -42, 6, 5, PAL.navy + 2);
      c.rect(28, -41, 4, 2, PAL.glow + 6);
      c.rect(3, -24, 30, 3, PAL.steel + 1);
      // Starts on the same row as the slot but is two rows taller, so the sheet seems to hang out
      // of it.
      c.rect(7, -24, 18, 5, PAL.paper + 7);
      for (const y of [-16, -9]) {
        c.frame(3, y, 30, 6, PAL.stone + 2);
        c.rect(14, y + 2, 8, 1, PAL.steel + 2);
      }
    },
  };
}

export function waterCooler(): Piece {
  return {
    w: 16,
    d: 10,
    h: 30,
    draw: (c) => {
      block(c, 0, 0, 16, 10, 24, PAL.paper + 6);
      shape(c, (s) => s.soft(2, -50, 12, 19, PAL.sky + 5, 3));
      c.rect(4, -46, 2, 11, PAL.sky + 7);
      c.rect(4, -20, 3, 3, PAL.red + 4);
      c.rect(9, -20, 3, 3, PAL.sky + 4);
      c.rect(3, -14, 10, 1, PAL.steel + 4);
    },
  };
}

export function vending(color: Material = 'red'): Piece {
  return {
    w: 36,
    d: 14,
    h: 56,
    draw: (c) => {
      block(c, 0, 0, 36, 12, 58, PAL[color] + 4);
      c.rect(3, -54, 22, 38, PAL.navy + 0);
      c.rect(4, -53, 20, 36, PAL.glow + 2);
      const sweets: Material[] = ['gold', 'red', 'leaf', 'pink', 'orange', 'violet', 'sky'];
      for (let r = 0; r < 4; r++) {
        for (let k = 0; k < 5; k++) {
          // Each row starts three colors further on: row 0 uses colors 0 to 4, row 1 uses 3, 4, 5,
          // 6 and 0. With seven colors, no sweet has the color of its neighbor beside, above or
          // below it.
          c.rect(5 + k * 4, -51 + r * 9, 3, 5, PAL[sweets[(r * 3 + k) % 7]!] + 5);
          c.rect(5 + k * 4, -51 + r * 9, 1, 5, PAL[sweets[(r * 3 + k) % 7]!] + 6);
        }
        // Rows repeat every 9 pixels. The last shelf falls on -18, the bottom row of the lit
        // window, so a fifth row would not fit.
        c.rect(4, -45 + r * 9, 20, 1, PAL.steel + 5);
      }
      c.rect(27, -50, 6, 9, PAL.steel + 1);
      c.rect(28, -49, 4, 3, PAL.glow + 6);
      // Six keys in two columns and three rows: i 0 to 5 gives x 28 or 30 and y -44 to -42.
      for (let i = 0; i < 6; i++) c.set(28 + (i % 2) * 2, -44 + Math.floor(i / 2), PAL.paper + 7);
      c.rect(4, -12, 20, 7, PAL.raven + 1);
      c.rect(5, -11, 18, 2, PAL.steel + 3);
    },
  };
}

export function serverRack(): Piece {
  return {
    w: 28,
    d: 12,
    h: 52,
    draw: (c) => {
      block(c, 0, 0, 28, 12, 54, PAL.navy + 2);
      // Eight units, at y -50 to -8. Each is 5 high in a step of 6, so that a row of the cabinet
      // shows between them.
      for (let y = -50; y < -6; y += 6) {
        c.rect(3, y, 22, 5, PAL.raven + 1);
        c.rect(4, y + 1, 12, 1, PAL.steel + 3);
        c.rect(4, y + 3, 12, 1, PAL.steel + 2);
        c.set(19, y + 2, PAL.leaf + 6);
        // Bit 2 of the negative y changes after every second unit here: -50 and -44 have it set
        // and get `glow`, -38 and -32 do not and get `gold`. Another start or step changes this
        // pattern.
        c.set(21, y + 2, (y & 4) === 0 ? PAL.gold + 6 : PAL.glow + 6);
        c.set(23, y + 2, PAL.glow + 5);
      }
    },
  };
}

export function camera(): Piece {
  return {
    w: 18,
    d: 8,
    h: 30,
    draw: (c) => {
      for (const x of [1, 9, 16]) c.line(9, -24, x, -1, PAL.raven + 1);
      // A lighter line one pixel to the right gives only the right leg a bright edge.
      c.line(10, -24, 17, -1, PAL.steel + 3);
      shape(c, (s) => s.soft(1, -37, 17, 12, PAL.raven + 3, 2));
      shape(c, (s) => s.ellipse(9, -31, 4.5, 4.5, PAL.steel + 3), { round: 1 });
      c.ellipse(9, -31, 2.5, 2.5, PAL.sky + 3);
      c.set(8, -32, PAL.sky + 7);
      c.rect(3, -39, 5, 3, PAL.raven + 2);
    },
  };
}

/** A ring-shaped lamp for photos, on a stand. */
export function ringLight(): Piece {
  return {
    w: 24,
    d: 8,
    h: 44,
    draw: (c) => {
      c.rect(11, -34, 2, 33, PAL.steel + 2);
      c.line(12, -7, 4, -1, PAL.steel + 1);
      c.line(12, -7, 20, -1, PAL.steel + 1);
      // Four discs on one center make the ring, from the largest to the smallest. What stays
      // visible of the bright one is the band between radius 8 and 11. The last disc fills the
      // middle with plaster color, so nothing behind the lamp shows through. The pole comes
      // earlier, because the ring covers its top.
      c.ellipse(11.5, -44, 12, 12, PAL.raven + 1);
      c.ellipse(11.5, -44, 11, 11, PAL.gold + 7);
      c.ellipse(11.5, -44, 8, 8, PAL.paper + 5);
      c.ellipse(11.5, -44, 7, 7, PAL.plaster + 4);
      c.rect(9, -49, 5, 9, PAL.navy + 1);
      c.rect(10, -48, 3, 7, PAL.sky + 6);
    },
  };
}

/** An easel with an unfinished picture. */
export function easel(): Piece {
  return {
    w: 30,
    d: 10,
    h: 44,
    draw: (c) => {
      c.line(6, -46, 2, -1, PAL.walnut + 2);
      c.line(23, -46, 27, -1, PAL.walnut + 2);
      // The legs are repeated one pixel to the right in a lighter wood, which leaves the dark line
      // as their left edge.
      c.line(7, -46, 3, -1, PAL.oak + 4);
      c.line(24, -46, 28, -1, PAL.oak + 4);
      c.rect(1, -14, 28, 3, PAL.oak + 3);
      c.rect(2, -43, 26, 29, PAL.paper + 2);
      c.rect(3, -42, 24, 27, PAL.paper + 7);
      // The painted scene ends at about row -19, while the white sheet goes down to -16. That bare
      // strip and the single pink stroke make the picture look unfinished.
      c.rect(4, -41, 22, 14, PAL.sky + 6);
      c.ellipse(20, -36, 3, 3, PAL.gold + 6);
      c.poly(
        [
          [4, -23],
          [11, -33],
          [17, -26],
          [20, -30],
          [26, -22],
          [26, -20],
          [4, -20],
        ],
        PAL.leaf + 4,
      );
      c.poly(
        [
          [4, -22],
          [13, -25],
          [20, -20],
          [4, -19],
        ],
        PAL.grass + 5,
      );
      c.rect(8, -18, 7, 2, PAL.pink + 5);
    },
  };
}

export function floorLamp(color: Material = 'paper'): Piece {
  return {
    w: 14,
    d: 7,
    h: 34,
    draw: (c) => {
      c.soft(2, -4, 10, 4, PAL.walnut + 1);
      c.rect(6, -42, 2, 39, PAL.walnut + 2);
      // The shade spans x -2 to 15 and so overhangs the declared width of 14 on both sides.
      shape(c, (s) =>
        s.poly(
          [
            [2, -56],
            [11, -56],
            [15, -42],
            [-2, -42],
          ],
          PAL[color] + 6,
        ),
      );
      c.rect(0, -43, 14, 1, PAL.gold + 7);
    },
  };
}

export function globe(): Piece {
  return {
    w: 22,
    d: 8,
    h: 26,
    draw: (c) => {
      c.soft(4, -4, 14, 4, PAL.walnut + 2);
      c.rect(10, -12, 3, 9, PAL.walnut + 3);
      shape(c, (s) => s.ellipse(11, -22, 10, 10, PAL.sky + 4));
      // The land is painted over the finished ball, and the highlight after the land. Changing the
      // ball's center or radius means moving these points by hand.
      c.poly(
        [
          [5, -27],
          [10, -29],
          [12, -25],
          [8, -21],
          [6, -22],
        ],
        PAL.leaf + 4,
      );
      c.poly(
        [
          [12, -21],
          [17, -23],
          [18, -18],
          [14, -15],
        ],
        PAL.leaf + 3,
      );
      c.rect(7, -28, 2, 1, PAL.sky + 7);
      c.line(20, -31, 22, -20, PAL.gold + 4);
      c.line(22, -20, 14, -10, PAL.gold + 4);
    },
  };
}

export function aquarium(w = 50): Piece {
  return {
    w,
    d: 14,
    h: 30,
    draw: (c) => {
      block(c, 0, 0, w, 14, 16, PAL.walnut + 3);
      // For w 50 this gives three doors, at x 3, 18 and 33, each 13 wide.
      for (let x = 3; x < w - 10; x += 15) c.frame(x, -13, 13, 11, PAL.walnut + 1);
      c.soft(1, -48, w - 2, 30, PAL.navy + 1);
      c.rect(2, -47, w - 4, 28, PAL.glow + 4);
      c.rect(2, -47, w - 4, 3, PAL.glow + 7);
      c.rect(2, -44, w - 4, 6, PAL.glow + 5);
      c.rect(2, -23, w - 4, 4, PAL.gold + 5);
      // The remainder varies the height of the plants: x 5, 13 and 21 reach up to -34, -31 and
      // -33.
      for (let x = 5; x < w - 4; x += 8) c.line(x, -23, x + 2, -34 + (x % 5), PAL.leaf + 4);
      // These places do not follow w. The tail of the rightmost fish ends at x 42 and the water at
      // w - 3, so a tank needs a w of at least 45 to hold them all.
      const fish: [number, number, Material][] = [
        [10, -39, 'orange'],
        [27, -33, 'gold'],
        [36, -41, 'pink'],
        [18, -29, 'red'],
      ];
      for (const [x, y, color] of fish) {
        c.rect(x, y, 5, 3, PAL[color] + 5);
        // The tail has two pixels above and two below with the middle row left out, which makes a
        // fork. The eye at x + 1 turns the fish to the left.
        c.row(x + 5, y, PAL[color] + 4, PAL[color] + 5);
        c.row(x + 5, y + 2, PAL[color] + 4, PAL[color] + 5);
        c.set(x + 1, y + 1, PAL.raven + 0);
      }
      c.line(5, -45, 5, -26, PAL.glow + 6);
      c.rect(1, -49, w - 2, 2, lighter(PAL.walnut + 3, -1));
    },
  };
}

export function tableTennis(): Piece {
  return {
    w: 118,
    d: 44,
    h: 16,
    draw: (c) => {
      for (const x of [8, 106]) c.rect(x, -16, 4, 16, PAL.steel + 2);
      c.soft(0, -62, 118, 50, PAL.navy + 0);
      c.rect(1, -61, 116, 45, PAL.teal + 4);
      c.rect(1, -16, 116, 3, PAL.teal + 2);
      c.frame(3, -59, 112, 41, PAL.paper + 7);
      // Row -39 is the exact middle of the white frame, which covers rows -59 to -19.
      c.rect(3, -39, 112, 1, PAL.paper + 7);
      // Paints only odd rows, so that the table shows through the net. For negative odd numbers `y
      // % 2` is -1, which still counts as true. The net starts above the far edge of the table at
      // -61, because it stands upright.
      for (let y = -68; y < -13; y++) if (y % 2) c.rect(58, y, 3, 1, PAL.paper + 6);
      c.rect(58, -69, 3, 1, PAL.paper + 7);
      c.rect(58, -14, 3, 3, PAL.navy + 1);
      for (const [x, y, color] of [
        [18, -50, 'red'],
        [92, -28, 'navy'],
      ] as const) {
        shape(c, (s) => s.ellipse(x, y, 5, 5, PAL[color] + 4), { round: 1 });
        c.line(x + 4, y + 4, x + 7, y + 7, PAL.oak + 3);
        c.line(x + 5, y + 4, x + 8, y + 7, PAL.oak + 5);
      }
      c.rect(40, -46, 3, 3, PAL.paper + 7);
      // The dark row directly below the ball is its shadow and makes it rest on the table.
      c.rect(40, -43, 3, 1, PAL.teal + 2);
    },
  };
}

export function whiteboard(): Piece {
  return {
    w: 52,
    d: 10,
    h: 30,
    draw: (c) => {
      for (const x of [6, 43]) c.rect(x, -44, 3, 43, PAL.steel + 2);
      for (const x of [2, 39]) c.soft(x, -3, 11, 3, PAL.raven + 1);
      c.rect(0, -50, 52, 36, PAL.steel + 2);
      c.rect(2, -48, 48, 31, PAL.paper + 7);
      c.frame(6, -44, 12, 7, PAL.sky + 4);
      c.frame(24, -44, 12, 7, PAL.red + 4);
      c.line(18, -41, 23, -41, PAL.raven + 2);
      // Runs down from the second box to the top row of the third, which is painted afterwards and
      // covers the end of the line.
      c.line(30, -37, 30, -31, PAL.raven + 2);
      c.frame(24, -31, 12, 7, PAL.leaf + 4);
      for (const y of [-32, -29, -26]) c.rect(6, y, 12, 1, PAL.steel + 4);
      c.rect(41, -43, 6, 6, PAL.gold + 6);
      c.rect(41, -34, 6, 6, PAL.pink + 6);
      c.rect(1, -15, 50, 2, PAL.steel + 5);
    },
  };
}
