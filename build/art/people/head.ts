/*
 * Paints the head of a person seen from the front, layer by layer. Hair is split around the rest
 * of the figure: one part goes on the canvas before the body, the other after the face, so that
 * the fringe covers the forehead. Glasses, headset and earrings follow the hair and stay visible
 * on top of it. Positions are fixed pixels around a head centered on x = -0.5, so a left x has its
 * mirror image at -1 - x.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { HAIR } from './hair.js';
import type { Person } from './person.js';

/** Paints the hair behind the shoulders, so it has to be called before the body is painted. */
export function paintHairBehind(c: Canvas, p: Person): void {
  // Uses the same shade as `hair` in `paintHead`; otherwise the two parts of the hair would differ
  // in color.
  HAIR[p.hair].behind?.(c, PAL[p.hairColor] + 4, p);
}

/** Paints a head from the front. The origin is the middle of the chin's lowest row. */
export function paintHead(c: Canvas, p: Person): void {
  const skin = PAL[p.skin] + 5;
  const hair = PAL[p.hairColor] + 4;

  // One wide ellipse makes both ears. The face covers its middle, so only the ends beyond 12.4
  // pixels remain.
  shape(c, (s) => s.ellipse(-0.5, -10, 14, 3.5, skin));
  shape(c, (s) => {
    s.ellipse(-0.5, -14.5, 12.4, 12, skin);
    s.soft(-12, -16, 24, 15, skin, 5);
  });
  paintFace(c, p, skin);
  HAIR[p.hair].over(c, hair, p);
  if (p.glasses) paintGlasses(c, p.glasses);
  if (p.extras?.includes('headset')) paintHeadset(c);
  if (p.extras?.includes('earrings')) {
    c.rect(-14, -7, 2, 3, PAL.gold + 6);
    c.rect(12, -7, 2, 3, PAL.gold + 5);
  }
}

function paintFace(c: Canvas, p: Person, skin: number): void {
  const ink = PAL.raven + 1;
  const iris = PAL[p.eyes ?? 'chestnut'] + 3;
  // Raven hair gets an offset of 2, because 1 would give the brows exactly the color of the eyes'
  // `ink`.
  const brow = PAL[p.hairColor] + (p.hairColor === 'raven' ? 2 : 1);
  for (const x of [-8, 4]) {
    c.rect(x, -12, 4, 5, ink);
    c.rect(x + 1, -9, 2, 2, iris);
    c.rect(x, -12, 2, 2, PAL.paper + 7);
    c.set(x + 3, -8, iris + 1);
    c.rect(x, -15, 4, 1, brow);
  }
  c.set(-5, -15, brow);
  c.row(-1, -7, skin - 1, skin - 1);
  const blush = p.skin === 'fair' || p.skin === 'tan' ? PAL.pink + 5 : skin - 1;
  c.row(-10, -6, blush, blush, blush);
  c.row(7, -6, blush, blush, blush);

  // The beard has to come before the lips, which would otherwise disappear under it.
  if (p.beard) paintBeard(c, p);
  const lips = p.extras?.includes('lipstick') ? PAL.red + 4 : skin - 3;
  c.row(-2, -4, lips, lips, lips, lips);
  c.set(-3, -5, lips);
  c.set(2, -5, lips);
  // `x & 2` is 2 for -9 and 7 but 0 for -7 and 9, so the freckles alternate between y = -6 and y =
  // -7.
  if (p.extras?.includes('freckles')) for (const x of [-9, -7, 7, 9]) c.set(x, -7 + (x & 2) / 2, skin - 2);
}

function paintBeard(c: Canvas, p: Person): void {
  const hair = PAL[p.hairColor] + 4;
  if (p.beard === 'moustache') {
    c.rect(-5, -6, 10, 2, hair);
    c.row(-6, -5, hair - 1, hair);
    c.row(4, -5, hair, hair - 1);
    return;
  }
  // Lowers the chin of a full beard by two rows, from y = 1 to y = 3. Only the full beard gets an
  // outline.
  const deep = p.beard === 'full' ? 2 : 0;
  shape(
    c,
    (s) => {
      s.poly(
        [
          [-13, -12],
          [-11, -8],
          [-7, -4],
          [-5, -7],
          [-1, -6],
          [0, -6],
          [4, -7],
          [6, -4],
          [10, -8],
          [12, -12],
          [12, -5],
          [8, -1 + deep],
          [3, 1 + deep],
          [-4, 1 + deep],
          [-9, -1 + deep],
          [-13, -5],
        ],
        hair,
      );
    },
    { round: 1, outline: deep > 0 },
  );
  // Leaves a patch of skin around the mouth, on which `paintFace` then puts the lips.
  c.rect(-3, -4, 6, 2, PAL[p.skin] + 3);
  for (const [x, y] of [
    [-9, -3],
    [-6, 0],
    [-1, 0],
    [5, -1],
    [8, -4],
  ] as const)
    c.row(x, y, hair + 1);
}

function paintGlasses(c: Canvas, kind: 'round' | 'square'): void {
  const rim = PAL.raven + 0;
  for (const x of [-10, 2]) {
    c.rect(x + 1, -14, 6, 1, rim);
    c.rect(x + 1, -6, 6, 1, rim);
    c.rect(x, -13, 1, 7, rim);
    c.rect(x + 7, -13, 1, 7, rim);
    // The bars stop one pixel short of the corners, which makes the frame look round. Square
    // glasses fill in these four pixels.
    if (kind === 'square')
      for (const [i, j] of [
        [0, -14],
        [7, -14],
        [0, -6],
        [7, -6],
      ] as const)
        c.set(x + i, j, rim);
    c.set(x + 6, -12, PAL.sky + 7);
    c.set(x + 5, -12, PAL.sky + 7);
  }
  c.row(-2, -11, rim, rim, rim, rim);
}

function paintHeadset(c: Canvas): void {
  const shell = PAL.navy + 3;
  shape(c, (s) => s.soft(-17, -16, 5, 9, shell), { round: 1 });
  shape(c, (s) => s.soft(12, -16, 5, 9, shell), { round: 1 });
  c.line(-15, -17, -12, -26, PAL.navy + 2);
  c.line(14, -17, 11, -26, PAL.navy + 2);
  c.line(-14, -7, -8, -2, PAL.navy + 1);
  c.rect(-8, -3, 3, 2, PAL.navy + 0);
}
