/*
 * Maps a hair style to the functions that paint it from the front, in two passes with the face
 * between them. An entry gets the canvas, the base color number and the person; hats, scarves and
 * headbands take their color from `p.band`, bald heads their shine from `p.skin`. Styles with a
 * simple hairline share one outline helper and differ in the fringe they hand to it, while others
 * bring their own polygons or curls. Later calls paint over earlier ones, so the order inside an
 * entry decides what ends up on top. Small offsets to a color number pick a neighboring shade,
 * such as `k + 2` for shine.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import type { HairStyle, Person } from './person.js';

/**
 * Hair from the front. The chin's lowest row is y = 0, the top of the head is at about y = -28, and the face reaches
 * from x = -12 to 11. `behind` is painted before the face, `over` after it.
 */
interface Hair {
  /**
   * Left out by styles that show nothing behind the head, so callers have to allow for its
   * absence.
   */
  behind?: (c: Canvas, color: number, p: Person) => void;
  over: (c: Canvas, color: number, p: Person) => void;
}

type Points = [number, number][];

/**
 * Paints the hair on top of the head. `fringe` is its lower edge, from the left ear over the forehead to the right
 * ear.
 */
function cap(c: Canvas, color: number, fringe: Points, top = -29, half = 14): void {
  // The outline climbs the left side, crosses the crown and comes down on the right, so the fringe
  // has to be walked backwards to lead from the right ear to the left one. In its given order, the
  // polygon would cross itself. The right side uses `half - 1` because the head is centered on x =
  // -0.5: a half of 14 spans -14 to 13.
  shape(c, (s) => {
    s.poly(
      [
        [-half, -12],
        [-half, -19],
        [-half + 2, top + 5],
        [-half + 6, top + 1],
        [-5, top],
        [4, top],
        [half - 7, top + 1],
        [half - 3, top + 5],
        [half - 1, -19],
        [half - 1, -12],
        ...fringe.toReversed(),
      ],
      color,
    );
  });
  strands(c, color, top);
}

/** Paints hair that falls over the shoulders on both sides of the face. */
function locks(c: Canvas, color: number, bottom: number, out = 16): void {
  for (const side of [-1, 1]) {
    // Mirrors a distance around x = -0.5: 12 becomes -12 on the left and 11 on the right, which
    // are the edges of the face.
    const x = (n: number): number => (side < 0 ? -n : n - 1);
    shape(
      c,
      (s) =>
        s.poly(
          [
            [x(12), -15],
            [x(out - 1), -15],
            [x(out), -6],
            [x(out - 1), bottom],
            [x(out - 4), bottom + 2],
            [x(11), bottom - 3],
          ],
          color,
        ),
      { round: 1 },
    );
  }
}

/** Paints highlights near the top of the head. */
function strands(c: Canvas, color: number, top: number): void {
  // The rows hang from `top`, so the shine moves along if a style raises or lowers its crown.
  const shine = lighter(color, 2);
  c.row(-8, top + 5, shine, shine, shine);
  c.row(-9, top + 6, shine, shine);
  c.row(-3, top + 4, shine, shine);
}

const straightFringe: Points = [
  [-11, -12],
  [-11, -16],
  [10, -16],
  [10, -12],
];
/**
 * Rises to y = -21 at x = 5, which bares more of the forehead on the right than on the left.
 */
const sweptFringe: Points = [
  [-11, -12],
  [-11, -17],
  [-5, -16],
  [1, -18],
  [5, -21],
  [9, -18],
  [10, -12],
];

/**
 * The record type demands an entry for each `HairStyle`, so a new style doesn't compile until it
 * is added here.
 */
export const HAIR: Record<HairStyle, Hair> = {
  waves: {
    behind: (c, k) =>
      shape(c, (s) => {
        s.ellipse(-0.5, -13, 15, 15, k);
        s.soft(-16, -14, 32, 17, k, 4);
        // Two small ellipses round off the ends of the hair at shoulder height, below the chin
        // line.
        s.ellipse(-12, 1, 4, 3, k);
        s.ellipse(11, 1, 4, 3, k);
      }),
    over: (c, k) => {
      // The locks start at y = -15 and the cap reaches down to y = -12, so painting the cap second
      // hides their upper ends.
      locks(c, k, 0);
      cap(c, k, sweptFringe);
    },
  },
  long: {
    behind: (c, k) =>
      shape(c, (s) => {
        s.ellipse(-0.5, -14, 16, 15, k);
        s.soft(-18, -16, 36, 22, k, 5);
      }),
    over: (c, k) => {
      locks(c, k, 5, 17);
      cap(c, k, [
        [-11, -11],
        [-11, -15],
        [-6, -19],
        [-1, -22],
        [5, -19],
        [10, -15],
        [10, -11],
      ]);
    },
  },
  bob: {
    behind: (c, k) => shape(c, (s) => s.soft(-15, -24, 30, 24, k, 3)),
    over: (c, k) => {
      cap(c, k, straightFringe, -29, 15);
      // The side strips start at y = -15, three rows above the cap's lower corners, so that no gap
      // opens between them.
      shape(c, (s) => s.soft(-15, -15, 4, 14, k), { round: 1 });
      shape(c, (s) => s.soft(11, -15, 4, 14, k), { round: 1 });
    },
  },
  pixie: {
    over: (c, k) =>
      shape(c, (s) => {
        s.poly(
          [
            [-14, -9],
            [-14, -20],
            [-10, -27],
            [-4, -30],
            [2, -29],
            [7, -29],
            [12, -23],
            [13, -17],
            [12, -10],
            [10, -13],
            [9, -18],
            [5, -16],
            [2, -18],
            [-2, -14],
            [-5, -16],
            [-9, -12],
            [-11, -15],
            [-12, -9],
          ],
          k,
        );
        s.row(-7, -25, k + 2, k + 2, k + 2, k + 2);
        s.row(-8, -24, k + 2, k + 2);
      }),
  },
  tousled: {
    over: (c, k, p) => {
      shape(c, (s) => {
        s.poly(
          [
            [-14, -11],
            [-15, -18],
            [-13, -22],
            [-14, -25],
            [-9, -25],
            [-8, -30],
            [-3, -27],
            [1, -31],
            [4, -27],
            [10, -29],
            [10, -24],
            [14, -22],
            [12, -18],
            [13, -11],
            [10, -13],
            [9, -17],
            [6, -15],
            [4, -19],
            [0, -15],
            [-3, -18],
            [-7, -14],
            [-9, -17],
            [-11, -12],
          ],
          k,
        );
        // Drawn in the same shape as the hair and after it, so the colored strand lies on top of
        // the tufts.
        if (p.band)
          s.poly(
            [
              [-1, -27],
              [4, -26],
              [1, -16],
              [-3, -18],
            ],
            PAL[p.band] + 4,
          );
      });
      c.row(-9, -23, k + 2, k + 2, k + 2);
    },
  },
  fade: {
    over: (c, k) => {
      shape(c, (s) =>
        s.poly(
          [
            [-13, -12],
            [-13, -21],
            [-11, -26],
            [-6, -28],
            [5, -28],
            [10, -26],
            [12, -21],
            [12, -12],
            [10, -14],
            [10, -20],
            [7, -21],
            [-8, -21],
            [-11, -20],
            [-11, -14],
          ],
          k,
        ),
      );
    },
  },
  curls: {
    behind: (c, k) =>
      shape(c, (s) => {
        const tufts: Points = [
          [-14, -17],
          [-16, -10],
          [-15, -4],
          [13, -17],
          [15, -10],
          [14, -4],
          [-10, -22],
          [9, -22],
        ];
        // The tufts ring the sides and crown, and the large ellipse that follows fills the space
        // between them.
        for (const [x, y] of tufts) s.ellipse(x, y, 5, 5, k);
        s.ellipse(-0.5, -14, 13, 13, k);
      }),
    over: (c, k) => curly(c, k, -22, 13),
  },
  curlytop: {
    // One row higher and one pixel narrower on each side than `curls`, with nothing behind the
    // head.
    over: (c, k) => curly(c, k, -23, 12),
  },
  afro: {
    behind: (c, k) =>
      shape(c, (s) => {
        s.ellipse(-0.5, -17, 18.5, 15.5, k);
        // Sets 14 small bumps around the ellipse, about 26 degrees apart, to make its edge uneven.
        // At i = 0, a bump reaches 16 + 3 = 19 pixels from the center, half a pixel beyond the
        // ellipse's 18.5.
        for (let i = 0; i < 14; i++) {
          const a = (i / 14) * Math.PI * 2;
          s.ellipse(-0.5 + Math.cos(a) * 16, -17 + Math.sin(a) * 13.2, 3, 3, k);
        }
      }),
    over: (c, k, p) => {
      // Has the same color as the hair behind the head and goes without an outline, which would
      // draw a line between the two.
      shape(
        c,
        (s) =>
          s.poly(
            [
              [-13, -13],
              [-14, -22],
              [-8, -27],
              [7, -27],
              [13, -22],
              [12, -13],
              [10, -17],
              [6, -20],
              [-7, -20],
              [-11, -17],
            ],
            k,
          ),
        { outline: false },
      );
      for (const [x, y] of [
        [-10, -28],
        [-4, -30],
        [-14, -22],
        [-7, -25],
        [2, -27],
      ] as Points)
        c.row(x, y, k + 1, k + 2, k + 1);
      // Comes after the highlights because it covers rows -23 to -20, where one of them lies.
      if (p.band) shape(c, (s) => s.soft(-14, -23, 28, 4, PAL[p.band!] + 4), { round: 1 });
    },
  },
  sleek: {
    over: (c, k) =>
      cap(c, k, [
        [-11, -13],
        [-11, -19],
        [-7, -22],
        [6, -21],
        [10, -18],
        [10, -13],
      ]),
  },
  parted: {
    over: (c, k) => {
      cap(c, k, [
        [-11, -13],
        [-11, -18],
        [-8, -21],
        [3, -19],
        [9, -21],
        [10, -13],
      ]);
      // The parting runs from the crown to just above (-8, -21), a peak of the fringe.
      c.line(-7, -28, -8, -22, k - 2);
    },
  },
  bun: {
    behind: (c, k) => {
      shape(c, (s) => {
        s.ellipse(-0.5, -13, 15.5, 14, k);
        s.soft(-16, -14, 32, 18, k, 5);
      });
      // A shape of its own gives the bun a separate outline. The cap painted later covers its
      // lower half, so it seems to sit behind the crown.
      shape(c, (s) => s.ellipse(-0.5, -29, 7.5, 4.6, k));
    },
    over: (c, k, p) => {
      locks(c, k, 1);
      cap(c, k, sweptFringe, -29, 15);
      // Lies on the cap's top rows, where the bun emerges, and so has to follow the cap.
      if (p.band) c.rect(-5, -29, 9, 2, PAL[p.band] + 5);
    },
  },
  ponytail: {
    behind: (c, k) =>
      shape(c, (s) =>
        s.poly(
          [
            [10, -24],
            [17, -22],
            [17, -8],
            [13, -3],
            [11, -10],
          ],
          k,
        ),
      ),
    over: (c, k) => cap(c, k, sweptFringe),
  },
  hijab: {
    behind: (c, _k, p) =>
      shape(c, (s) => {
        // The cloth falls back to teal without a band. `over` repeats this choice, and both have
        // to agree or the scarf would have two colors.
        const cloth = PAL[p.band ?? 'teal'] + 4;
        s.ellipse(-0.5, -14, 15.5, 15.5, cloth);
        s.soft(-15, -14, 30, 18, cloth, 4);
      }),
    over: (c, _k, p) => {
      const cloth = PAL[p.band ?? 'teal'] + 4;
      shape(c, (s) => {
        s.ellipse(-0.5, -14, 15.5, 15.5, cloth);
        s.soft(-15, -12, 30, 16, cloth, 4);
        // Color 0 takes an opening out of the cloth, about y = -22 to -1, through which the face
        // painted before shows. It has to come after the two cloth areas, which would fill it
        // again.
        s.ellipse(-0.5, -11.5, 10, 10.5, 0);
      });
      c.line(-13, -4, -4, 2, cloth - 1);
      c.line(-10, -26, 2, -28, cloth + 2);
      c.line(11, -20, 13, -10, cloth - 1);
    },
  },
  turban: {
    over: (c, _k, p) => {
      const cloth = PAL[p.band ?? 'orange'] + 4;
      shape(c, (s) =>
        s.poly(
          [
            [-15, -14],
            [-17, -20],
            [-15, -26],
            [-9, -31],
            [-4, -32],
            [3, -32],
            [8, -31],
            [14, -26],
            [16, -20],
            [14, -14],
            [9, -17],
            [-1, -22],
            [-10, -17],
          ],
          cloth,
        ),
      );
      // Folds start in pairs mirrored around x = -0.5, each pair three rows higher and two pixels
      // further in: at x = -15 and 14 for i = 0, at x = -9 and 8 for i = 3.
      for (let i = 0; i < 4; i++) {
        c.line(-15 + i * 2, -18 - i * 3, -2 + i, -24 - i * 2, cloth - 1);
        c.line(14 - i * 2, -18 - i * 3, 1 + i, -24 - i * 2, cloth - 1);
      }
      c.poly(
        [
          [-4, -19],
          [-1, -24],
          [3, -19],
        ],
        cloth + 2,
      );
    },
  },
  halfbald: {
    behind: (c, k) =>
      shape(c, (s) => {
        s.ellipse(-13, -13, 4, 6, k);
        s.ellipse(12, -13, 4, 6, k);
      }),
    over: (c, k, p) => {
      const skin = PAL[p.skin];
      // One shade above the `+ 5` that head.ts uses for the face, so the bare scalp shines.
      c.row(-6, -25, skin + 6, skin + 6, skin + 6, skin + 6);
      c.row(-7, -24, skin + 6, skin + 6);
      shape(c, (s) => s.soft(-14, -19, 4, 9, k), { round: 1 });
      shape(c, (s) => s.soft(10, -19, 4, 9, k), { round: 1 });
    },
  },
  bald: {
    over: (c, _k, p) => {
      const skin = PAL[p.skin];
      c.row(-7, -24, skin + 6, skin + 6, skin + 6, skin + 6);
      c.row(-8, -23, skin + 6, skin + 6, skin + 6);
      c.row(-9, -22, skin + 6);
    },
  },
  beanie: {
    behind: (c, k) => shape(c, (s) => s.soft(-14, -18, 28, 9, k, 2)),
    over: (c, _k, p) => {
      const wool = PAL[p.band ?? 'leaf'] + 4;
      shape(c, (s) =>
        s.poly(
          [
            [-14, -18],
            [-13, -25],
            [-8, -30],
            [-1, -31],
            [7, -30],
            [12, -25],
            [13, -18],
          ],
          wool,
        ),
      );
      // Ribs lean towards the crown, since the upper x is 0.6 of the lower one: -10 leads to -6,
      // and 10 to 6.
      for (let x = -10; x < 11; x += 4) c.line(x, -20, x * 0.6, -29, wool - 1);
      // Covers the lower ends of the ribs. The short ribs of the cuff come next and leave its top
      // and bottom rows plain.
      shape(c, (s) => s.soft(-15, -21, 30, 6, wool + 1), { round: 1 });
      for (let x = -13; x < 14; x += 3) c.rect(x, -20, 1, 4, wool - 1);
    },
  },
  beret: {
    behind: (c, k) =>
      shape(c, (s) => {
        s.ellipse(-0.5, -13, 14.5, 13, k);
        s.soft(-15, -14, 30, 15, k, 4);
      }),
    over: (c, k, p) => {
      cap(c, k, straightFringe);
      const felt = PAL[p.band ?? 'red'] + 4;
      // Both ellipses share one shape, so they merge into a lopsided outline without a line
      // between them.
      shape(c, (s) => {
        s.ellipse(1, -25, 15, 5.5, felt);
        s.ellipse(-5, -26, 9, 4, felt);
      });
      c.rect(2, -32, 2, 3, felt - 2);
    },
  },
};

/**
 * Paints seven curls in an arch over the forehead. `y` sets the height and `half` the reach to
 * either side.
 */
function curly(c: Canvas, k: number, y: number, half: number): void {
  const curls: Points = [];
  for (let i = 0; i < 7; i++) {
    // Runs from 0.04 to 0.96 of a half turn, so the outer curls sit slightly above the arch's
    // ends. For y = -22 and half = 13, the first curl is centered near (-13.4, -18.1) and the
    // middle one, at a quarter turn, at (-0.5, -26).
    const a = Math.PI * (0.04 + (i / 6) * 0.92);
    curls.push([-0.5 - Math.cos(a) * half, y + 5 - Math.sin(a) * 9]);
  }
  shape(c, (s) => {
    for (const [x, top] of curls) s.ellipse(x, top, 4.6, 4.4, k);
    // Fills the space under the arch, which the curls alone would leave open.
    s.soft(-half + 2, y - 2, 2 * half - 4, 7, k, 2);
  });
  curls.forEach(([x, top], i) => {
    c.row(x - 1, top - 2, k + 2, k + 1);
    // Only the second, fourth and sixth curl get a shadow, which keeps the row from looking
    // uniform.
    if (i % 2) c.row(x, top + 2, k - 1, k - 1);
  });
  for (const x of [-7, -2, 3]) c.row(x, y + 1, k + 1, k - 1);
}
