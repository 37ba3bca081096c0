/*
 * Paints the small things that stand on desks, counters and shelves. Some are things themselves,
 * others are functions that take colors or sizes and return one. The caller shifts the canvas to
 * the place of the foot, so the code here knows nothing about the furniture below. Most strokes
 * use negative y, upward from the foot. Parts that stand in front, such as pots and cups, come
 * last and cover the ends of what is in them.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';

/** A small thing that stands on a desk or shelf. The origin is the left end of its foot. */
export type Thing = (c: Canvas) => void;

/** A laptop from behind, with a logo on its lid. */
export const laptop =
  (color: Material = 'steel', sign: Material = 'paper'): Thing =>
  (c) => {
    shape(c, (s) => s.soft(0, -13, 21, 13, PAL[color] + 5), { round: 1 });
    c.rect(9, -8, 3, 3, PAL[sign] + 7);
    // The base is one pixel wider than the lid on both sides and lies just below the foot line, on
    // the table top.
    c.rect(-1, 0, 23, 2, PAL[color] + 2);
  };

/** A monitor from behind. */
export const monitor =
  (w = 28, color: Material = 'steel'): Thing =>
  (c) => {
    // Stand and neck come first, because the case covers the top of the neck. An even w keeps w /
    // 2 and the positions taken from it whole.
    c.soft(w / 2 - 6, -3, 12, 4, PAL[color] + 2);
    c.rect(w / 2 - 2, -8, 4, 6, PAL[color] + 1);
    shape(c, (s) => s.soft(0, -26, w, 19, PAL[color] + 3));
    c.rect(w / 2 - 3, -18, 6, 4, PAL[color] + 5);
    c.rect(3, -11, w - 6, 1, PAL[color] + 1);
  };

/** A screen from the front. `show` paints its contents. */
export const screen =
  (w: number, h: number, show: (c: Canvas, w: number, h: number) => void): Thing =>
  (c) => {
    c.soft(0, -h, w, h, PAL.raven + 0);
    c.rect(1, 1 - h, w - 2, h - 2, PAL.navy + 1);
    // `show` gets a canvas whose origin is the top left corner of the picture, so its y runs down
    // from 0. A screen of 40 by 30 passes on 36 by 26, which leaves a border of two pixels.
    show(c.at(2, 2 - h), w - 4, h - 4);
  };

export const keyboard: Thing = (c) => {
  c.soft(0, -6, 22, 6, PAL.steel + 2);
  c.rect(1, -6, 20, 4, PAL.steel + 6);
  // Staggers the keys over two rows: x 2 gives y -4, x 4 gives -5, x 6 gives -4 again.
  for (let x = 2; x < 19; x += 2) c.row(x, -5 + ((x >> 1) & 1), PAL.steel + 4);
};

export const mug =
  (color: Material = 'red'): Thing =>
  (c) => {
    shape(c, (s) => s.rect(0, -6, 5, 6, PAL[color] + 4), { round: 1 });
    c.row(1, -6, PAL.walnut + 2, PAL.walnut + 2, PAL.walnut + 2);
    c.rect(6, -5, 1, 3, PAL[color] + 2);
    c.set(2, -10, PAL.paper + 7);
    c.set(3, -9, PAL.paper + 7);
  };

export const papers =
  (n = 2): Thing =>
  (c) => {
    for (let i = 0; i < n; i++) {
      const x = i * 5;
      const y = -9 + (i % 2) * 2;
      // A darker sheet, one pixel wider and higher, leaves an edge at the right and below. It
      // separates the sheets where they overlap: three of them lie at x 0, 5 and 10.
      c.rect(x, y, 11, 9, PAL.paper + 3);
      c.rect(x, y, 10, 8, PAL.paper + 7);
      // Lines of text at j 2, 4 and 6. The last is shorter, like the end of a paragraph.
      for (let j = 2; j < 7; j += 2) c.rect(x + 2, y + j, j === 6 ? 4 : 6, 1, PAL.steel + 4);
    }
  };

export const books =
  (...colors: Material[]): Thing =>
  (c) => {
    colors.forEach((m, i) => {
      // The first color is the lowest book. Three books start at y -4, -8 and -12, and every
      // second one is pushed 2 pixels to the right. Without colors nothing is painted.
      const y = -4 * (i + 1);
      c.rect((i % 2) * 2, y, 15, 4, PAL[m] + 0);
      c.rect((i % 2) * 2 + 1, y, 13, 3, PAL[m] + 4);
      c.rect((i % 2) * 2 + 1, y, 13, 1, PAL[m] + 6);
      c.rect((i % 2) * 2 + 11, y + 1, 2, 2, PAL.paper + 7);
    });
  };

export const deskLamp =
  (color: Material = 'gold'): Thing =>
  (c) => {
    shape(c, (s) => s.soft(0, -3, 9, 3, PAL[color] + 4), { round: 1 });
    for (const x of [0, 1]) {
      // Two lines side by side make the arm, the left in shade 1 and the right in shade 3, so that
      // light seems to come from the right.
      c.line(4 + x, -3, 7 + x, -11, PAL[color] + 1 + x * 2);
      c.line(7 + x, -11, 3 + x, -17, PAL[color] + 1 + x * 2);
    }
    shape(
      c,
      (s) =>
        s.poly(
          [
            [0, -20],
            [5, -22],
            [8, -16],
            [-3, -14],
          ],
          PAL[color] + 5,
        ),
      { round: 1 },
    );
    c.row(-2, -13, PAL.gold + 7, PAL.gold + 7, PAL.gold + 7, PAL.gold + 7, PAL.gold + 7, PAL.gold + 7);
  };

export const cactus: Thing = (c) => {
  shape(c, (s) => s.soft(1, -13, 5, 9, PAL.leaf + 4), { round: 1 });
  c.set(3, -13, PAL.pink + 6);
  c.set(3, -9, PAL.leaf + 6);
  c.set(4, -7, PAL.leaf + 6);
  // The pot begins at row -5, where the plant ends, and covers its foot.
  shape(c, (s) => s.rect(0, -5, 7, 5, PAL.brick + 4), { round: 1 });
};

export const sprout =
  (pot: Material = 'paper'): Thing =>
  (c) => {
    for (const [x, y] of [
      [1, -12],
      [6, -13],
      [3, -15],
      [8, -10],
      [0, -9],
    ] as const)
      shape(c, (s) => s.ellipse(x + 0.5, y, 2.6, 2.6, PAL.leaf + 4), { round: 1 });
    // Painted after the leaves, because the lowest of them reaches below the rim at -7.
    shape(c, (s) => s.soft(0, -7, 9, 7, PAL[pot] + 5), { round: 1 });
  };

export const phone: Thing = (c) => {
  shape(c, (s) => s.soft(0, -6, 13, 6, PAL.red + 4), { round: 1 });
  shape(c, (s) => s.soft(-1, -10, 15, 4, PAL.red + 5), { round: 1 });
  // Two rows of three keys: i 0 to 2 lie at y -4, i 3 to 5 at y -2.
  for (let i = 0; i < 6; i++) c.set(5 + (i % 3) * 2, -4 + (i > 2 ? 2 : 0), PAL.paper + 7);
};

export const trophy: Thing = (c) => {
  shape(
    c,
    (s) =>
      s.poly(
        [
          [0, -16],
          [9, -16],
          [7, -8],
          [2, -8],
        ],
        PAL.gold + 5,
      ),
    { round: 1 },
  );
  c.row(-2, -15, PAL.gold + 3, PAL.gold + 3);
  c.row(10, -15, PAL.gold + 3, PAL.gold + 3);
  shape(c, (s) => s.rect(3, -8, 4, 5, PAL.gold + 4), { round: 1 });
  shape(c, (s) => s.soft(1, -4, 8, 4, PAL.brick + 4), { round: 1 });
  c.rect(2, -14, 1, 4, PAL.gold + 7);
};

export const calculator: Thing = (c) => {
  c.soft(0, -11, 9, 11, PAL.steel + 1);
  c.rect(1, -10, 7, 9, PAL.steel + 3);
  c.rect(1, -10, 7, 3, PAL.mint + 6);
  // Nine keys at x 2, 4 and 6 and y -6, -4 and -2, just below the display.
  for (let i = 0; i < 9; i++) c.set(2 + (i % 3) * 2, -6 + Math.floor(i / 3) * 2, PAL.paper + 7);
};

export const pens: Thing = (c) => {
  c.line(1, -12, 2, -5, PAL.gold + 5);
  c.line(4, -13, 3, -5, PAL.red + 4);
  c.line(6, -11, 4, -5, PAL.sky + 4);
  // The cup starts one row above the lower ends of the pens and hides them.
  shape(c, (s) => s.rect(0, -6, 6, 6, PAL.steel + 4), { round: 1 });
};

export const photo =
  (color: Material = 'walnut'): Thing =>
  (c) => {
    c.rect(0, -11, 10, 11, PAL[color] + 1);
    c.rect(1, -10, 8, 9, PAL[color] + 5);
    c.rect(2, -9, 6, 7, PAL.sky + 6);
    c.rect(2, -5, 6, 3, PAL.leaf + 4);
    c.rect(4, -7, 2, 3, PAL.fair + 4);
  };

/**
 * One letter is one pixel, and `model` gives the letters their colors. The rows are all 8 wide,
 * but the models differ in height. A new letter also needs an entry in `key` there.
 */
const MODELS = {
  vase: ['..aaaa..', '...aa...', '..abca..', '.abbcca.', '.abbccc.', '.abbccc.', '..abcc..', '...cc...'],
  cat: [
    'a....a..',
    'aa..aa..',
    'abaaba..',
    'aeaaea.c',
    'aaaaac.c',
    '.abbcc.c',
    '.abbcccc',
    '.abbccc.',
    '.aaccc..',
  ],
  rocket: [
    '...aa...',
    '..abca..',
    '..aeca..',
    '..abca..',
    '..abca..',
    '.aabcca.',
    'aaabccca',
    'a..dd..c',
    '...d....',
  ],
  boat: ['....a...', '...aac..', '...abc..', '.a.abca.', 'aaaaaaaa', '.abbbcc.', '..bbcc..'],
  gear: ['..a.a...', '.aaaaac.', 'aabeeacc', '.ae..ec.', 'aae..ecc', '.aceecc.', 'aaccccc.', '..c.c...'],
} as const;

/** A small 3D print. */
export const model =
  (color: Material, kind: keyof typeof MODELS = 'vase'): Thing =>
  (c) => {
    const rows = MODELS[kind];
    const m = PAL[color];
    // a, b and c are the middle, light and dark shade of the chosen color. d and e stay the same
    // for any color, for details such as the cat's eyes.
    const key = { a: m + 5, b: m + 6, c: m + 3, d: PAL.gold + 6, e: PAL.raven + 1 };
    // Starting at minus the number of rows puts the last row at -1, so every model stands on its
    // foot: the rocket starts at -9, the boat at -7.
    shape(c, (s) => s.art(0, -rows.length, rows, key), { round: 0 });
  };

export const envelopes: Thing = (c) => {
  for (let i = 0; i < 3; i++) {
    // Each envelope lies 3 higher and 1 further right than the one before and covers most of it,
    // so only the lower edges of the first two remain visible.
    const y = -8 - i * 3;
    c.rect(i, y, 15, 9, PAL.paper + 2);
    c.rect(i, y, 14, 8, PAL.paper + 7);
    c.line(i, y, i + 6, y + 4, PAL.paper + 4);
    c.line(i + 13, y, i + 7, y + 4, PAL.paper + 4);
  }
  // The seal sits where the flap lines of the top envelope meet, at y -14 + 4. It has to move if
  // the number of envelopes changes.
  c.rect(8, -10, 3, 2, PAL.red + 4);
};

export const coins: Thing = (c) => {
  // Pairs of x and number of coins. Each coin lies 2 higher, so the stack of five has its top at
  // -11.
  for (const [x, n] of [
    [0, 3],
    [6, 5],
    [12, 2],
  ] as const)
    for (let i = 0; i < n; i++) {
      c.soft(x, -3 - i * 2, 6, 3, PAL.gold + 2);
      c.rect(x + 1, -3 - i * 2, 4, 1, PAL.gold + 6);
    }
};
