/*
 * Paints the same hair styles as hair.ts for people seen from the side or from behind. There is
 * one pass per view instead of two, so each function has to order its own layers: what is painted
 * last lies on top. Simple cuts come from a factory that needs just a length and a width, while
 * curls, hats and tied hair combine a basic cap with further shapes. In the side view the face
 * points to positive x, so hair gathers at negative x and has to keep clear of the face.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import type { HairStyle, Person } from './person.js';

type Points = readonly (readonly [number, number])[];
type Draw = (c: Canvas, color: number, p: Person) => void;

/**
 * Hair and hats of a person who walks to the right (`side`) or away from the viewer (`back`). Coordinates are as in
 * hair.ts: the chin's lowest row is y = 0, the top of the head is at about y = -28.
 */
interface Turned {
  side: Draw;
  back: Draw;
  /** Whether the hair hides the ear when seen from the side. */
  overEar?: true;
}

const shine = (c: Canvas, k: number, y = -25): void => c.row(-7, y, k + 2, k + 2, k + 2, k + 2);

/** Paints hair from the side. It reaches down to `nape` and `out` pixels behind the head. */
function sideCap(c: Canvas, k: number, nape: number, out = 13): void {
  // Starts at the forehead, runs over the crown and down the back of the head, then returns along
  // the hair's front edge. The widest point is `out + 1` pixels behind x = 0.
  const points: Points = [
    [11, -18],
    [9, -25],
    [3, -29],
    [-5, -29],
    [-out + 1, -24],
    [-out - 1, -15],
    [-out, nape],
    [-6, nape + 2],
    [-4, Math.min(-6, nape)],
    [-3, -12],
    [0, -15],
    [4, -20],
  ];
  // The corner at x = -4 uses the higher of y = -6 and `nape`. Long hair with a nape of 6
  // therefore still turns up to -6 beside the jaw, while a short cut with a nape of -9 stays at
  // -9.
  shape(c, (s) => s.poly(points, k));
  shine(c, k);
}

/** Paints hair from behind, cut straight at `nape`. */
function backCap(c: Canvas, k: number, nape: number, half = 13): void {
  // As in hair.ts, the right side is one pixel short of the left one because the head is centered
  // on x = -0.5: a half of 13 spans -14 to 13.
  const points: Points = [
    [-half + 2, nape],
    [-half, nape - 4],
    [-half - 1, -17],
    [-half + 1, -24],
    [-8, -28],
    [-4, -29],
    [3, -29],
    [7, -28],
    [half - 2, -24],
    [half, -17],
    [half - 1, nape - 4],
    [half - 3, nape],
  ];
  shape(c, (s) => s.poly(points, k));
  // The factor 1.1 spreads the strands a little towards the ends, and they stop two rows above the
  // cut.
  for (const x of [-8, -3, 3, 8]) c.line(x, -20, x * 1.1, nape - 2, k - 1);
  shine(c, k, -24);
}

/**
 * Builds both views from one length and one width. `half` also serves as the reach behind the head
 * in the side view, so `cut(3, 15)` ends near y = 3 and is widest at x = -16 in both.
 */
const cut = (nape: number, half = 13): Turned => ({
  side: (c, k) => sideCap(c, k, nape, half),
  back: (c, k) => backCap(c, k, nape, half),
});

/** Paints round curls. The area `face` stays free. */
function tufts(c: Canvas, k: number, at: Points, size = 5, face: Points = []): void {
  shape(c, (s) => {
    // The tufts form the uneven edge and the ellipse after them fills the middle. The face is cut
    // out last with color 0, since anything drawn later would cover it again.
    for (const [x, y] of at) s.ellipse(x, y, size, size, k);
    s.ellipse(-1, -16, 11, 11, k);
    s.poly(face, 0);
  });
  for (const [x, y] of at) c.row(x - 1, y - 2, k + 2, k + 1);
}

/** The area of the face from the side, which hair leaves free. */
const FACE: Points = [
  [-2, -12],
  [2, -18],
  [15, -18],
  [15, 0],
  [-3, 0],
];

/**
 * Shared by both views of the two curly styles, so a change here alters all four pictures.
 */
const crownOfCurls: Points = [
  [-12, -17],
  [-9, -23],
  [-3, -27],
  [3, -27],
  [8, -23],
  [11, -17],
];

/**
 * Paints a headband at a fixed height. Only its left end and width differ between the views.
 */
const band = (c: Canvas, p: Person, x: number, w: number): void =>
  shape(c, (s) => s.soft(x, -23, w, 4, PAL[p.band!] + 4), { round: 1 });

export const HAIR_TURNED: Record<HairStyle, Turned> = {
  waves: cut(3, 15),
  long: cut(6, 16),
  bob: cut(-1, 14),
  pixie: cut(-7),
  fade: cut(-9, 12),
  sleek: cut(-6),
  parted: cut(-6),
  tousled: {
    side(c, k, p) {
      sideCap(c, k, -7);
      spikes(c, k, p);
    },
    back(c, k, p) {
      backCap(c, k, -7);
      spikes(c, k, p);
    },
  },
  curls: {
    side: (c, k) => tufts(c, k, [[-14, -10], [-12, -4], [-7, -4], ...crownOfCurls], 5, FACE),
    // The extra tuft at (0, -12) lies wholly inside the central ellipse, so what it adds is its
    // highlight in the middle of the head.
    back: (c, k) =>
      tufts(c, k, [[-15, -10], [-13, -4], [-5, -3], [4, -3], [12, -4], [14, -10], ...crownOfCurls, [0, -12]]),
  },
  curlytop: {
    side(c, k) {
      // The cap supplies the short hair at the back of the head, and the curls go on top of it.
      // The cutout for the face applies to the curls' shape.
      sideCap(c, k, -8);
      tufts(c, k, crownOfCurls, 4.5, FACE);
    },
    back(c, k) {
      backCap(c, k, -7);
      tufts(c, k, crownOfCurls, 4.5);
    },
  },
  afro: {
    side(c, k, p) {
      // The center is moved back to x = -4, so the volume lies behind the face.
      afro(c, k, -4, FACE);
      band(c, p, -15, 26);
    },
    back(c, k, p) {
      afro(c, k, -0.5);
      band(c, p, -16, 32);
    },
  },
  bun: {
    side(c, k, p) {
      sideCap(c, k, 0);
      // Comes after the cap, so the whole bun is visible, unlike in the front view, where the cap
      // covers part of it.
      shape(c, (s) => s.ellipse(-8, -30, 6.5, 5.5, k));
      c.rect(-9, -26, 6, 2, PAL[p.band!] + 5);
    },
    back(c, k, p) {
      backCap(c, k, 1);
      shape(c, (s) => s.ellipse(-0.5, -30, 7.5, 6, k));
      c.rect(-5, -26, 9, 2, PAL[p.band!] + 5);
    },
  },
  ponytail: {
    side(c, k) {
      // The tail comes before the cap, which hides its root. From behind, the order is reversed
      // because the tail hangs over the hair.
      shape(c, (s) =>
        s.poly(
          [
            [-10, -24],
            [-17, -23],
            [-19, -12],
            [-16, -3],
            [-13, -6],
            [-12, -14],
          ],
          k,
        ),
      );
      sideCap(c, k, -7);
    },
    back(c, k) {
      backCap(c, k, -6);
      shape(c, (s) =>
        s.poly(
          [
            [-4, -22],
            [3, -22],
            [5, -10],
            [2, 1],
            [-2, 1],
            [-6, -10],
          ],
          k,
        ),
      );
      c.rect(-4, -22, 7, 2, PAL.red + 5);
    },
  },
  hijab: {
    overEar: true,
    // The front edge steps back to x = 4 between y = -18 and -3, which leaves the face open, while
    // the cloth below runs on under the chin to y = 5.
    side(c, _k, p) {
      const cloth = PAL[p.band!] + 4;
      shape(c, (s) =>
        s.poly(
          [
            [8, -22],
            [4, -28],
            [-4, -30],
            [-12, -26],
            [-16, -16],
            [-16, -2],
            [-12, 5],
            [6, 5],
            [9, 1],
            [4, -3],
            [4, -18],
          ],
          cloth,
        ),
      );
      c.line(-10, -22, -3, -2, cloth - 1);
      c.line(-6, -27, 2, -26, cloth + 2);
    },
    back(c, _k, p) {
      const cloth = PAL[p.band!] + 4;
      // There is no opening for a face here, and the cloth falls to y = 5 as in the side view.
      shape(c, (s) => {
        s.ellipse(-0.5, -14, 15.5, 15.5, cloth);
        s.soft(-15, -14, 30, 20, cloth, 4);
      });
      for (const x of [-7, 0, 6]) c.line(x, -12, x * 1.3, 4, cloth - 1);
      c.line(-9, -26, 1, -28, cloth + 2);
    },
  },
  turban: {
    side(c, k, p) {
      // The narrower cap is painted first, so the cloth covers the top of it and hair shows only
      // below the turban.
      sideCap(c, k, -7, 12);
      turban(c, p, [
        [12, -17],
        [12, -24],
        [7, -31],
        [-1, -32],
        [-9, -31],
        [-15, -25],
        [-16, -16],
        [-8, -14],
        [2, -18],
      ]);
    },
    back(c, k, p) {
      backCap(c, k, -7, 12);
      turban(c, p, [
        [-15, -12],
        [-17, -20],
        [-14, -27],
        [-7, -32],
        [6, -32],
        [13, -27],
        [16, -20],
        [14, -12],
        [0, -15],
      ]);
    },
  },
  beanie: {
    side(c, k, p) {
      sideCap(c, k, -5);
      beanie(c, p);
    },
    back(c, k, p) {
      backCap(c, k, -4);
      beanie(c, p);
    },
  },
  beret: {
    side(c, k, p) {
      sideCap(c, k, 0);
      shape(c, (s) => s.ellipse(-2, -26, 14.5, 5.5, PAL[p.band!] + 4));
    },
    back(c, k, p) {
      backCap(c, k, 1, 14);
      // The raised part is at x = 4, while the front view has it at x = -5. These are mirror
      // images around x = -0.5, so the beret tilts to the same side of the person in both views.
      shape(c, (s) => {
        s.ellipse(-1, -25, 15, 5.5, PAL[p.band!] + 4);
        s.ellipse(4, -26, 9, 4, PAL[p.band!] + 4);
      });
    },
  },
  halfbald: {
    side(c, k, p) {
      shape(
        c,
        (s) =>
          s.poly(
            [
              [-13, -19],
              [-4, -18],
              [-2, -12],
              [-5, -6],
              [-12, -6],
            ],
            k,
          ),
        { round: 1 },
      );
      skullShine(c, p);
    },
    back(c, k, p) {
      // Covers only y = -18 to -6, so the crown stays bare for the shine.
      shape(c, (s) => s.soft(-14, -18, 27, 13, k, 3), { round: 1 });
      skullShine(c, p);
    },
  },
  bald: { side: (c, _k, p) => skullShine(c, p), back: (c, _k, p) => skullShine(c, p) },
};

function skullShine(c: Canvas, p: Person): void {
  const skin = PAL[p.skin] + 6;
  c.row(-6, -24, skin, skin, skin, skin);
  c.row(-7, -23, skin, skin);
}

/**
 * Adds the tousled top to a cap that is already painted. The lower edge of the polygon overlaps
 * that cap, so the two join without a gap.
 */
function spikes(c: Canvas, k: number, p: Person): void {
  shape(c, (s) =>
    s.poly(
      [
        [-13, -20],
        [-14, -25],
        [-9, -25],
        [-8, -30],
        [-3, -27],
        [1, -31],
        [4, -27],
        [10, -28],
        [10, -22],
      ],
      k,
    ),
  );
  if (p.band)
    shape(
      c,
      (s) =>
        s.poly(
          [
            [-2, -27],
            [3, -27],
            [1, -19],
            [-3, -20],
          ],
          PAL[p.band!] + 4,
        ),
      { round: 1 },
    );
  c.row(-9, -23, k + 2, k + 2, k + 2);
}

/**
 * `middle` is the x of the center. The 14 bumps reach 14 + 3 = 17 pixels sideways, half a pixel
 * beyond the ellipse, and `face` is cut out after both.
 */
function afro(c: Canvas, k: number, middle: number, face: Points = []): void {
  shape(c, (s) => {
    s.ellipse(middle, -17, 16.5, 15.5, k);
    for (let i = 0; i < 14; i++) {
      const a = (i / 14) * Math.PI * 2;
      s.ellipse(middle + Math.cos(a) * 14, -17 + Math.sin(a) * 13.2, 3, 3, k);
    }
    s.poly(face, 0);
  });
  for (const [x, y] of [
    [-10, -28],
    [-4, -30],
    [-12, -14],
    [5, -27],
  ] as const)
    c.row(x, y, k + 1, k + 2, k + 1);
}

function turban(c: Canvas, p: Person, points: Points): void {
  const cloth = PAL[p.band!] + 4;
  shape(c, (s) => s.poly(points, cloth));
  // Four folds cross the cloth and get shorter towards the top: the first runs from x = -13 to 9,
  // the last from x = -7 to 6.
  for (let i = 0; i < 4; i++) c.line(-13 + i * 2, -18 - i * 3, 9 - i, -21 - i * 3, cloth - 1);
}

/**
 * Serves both views, as the hat looks the same from the side and from behind. The cuff follows the
 * long ribs to cover their lower ends.
 */
function beanie(c: Canvas, p: Person): void {
  const wool = PAL[p.band!] + 4;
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
  for (let x = -10; x < 11; x += 4) c.line(x, -20, x * 0.6, -29, wool - 1);
  shape(c, (s) => s.soft(-15, -21, 29, 6, wool + 1), { round: 1 });
  for (let x = -13; x < 13; x += 3) c.rect(x, -20, 1, 4, wool - 1);
}
