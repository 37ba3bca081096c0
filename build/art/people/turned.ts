/*
 * Paints a person seen from behind or from the side, for walking and for handing over a result.
 * Both views derive the chin and the hip from the size of the head, then lay the body parts over
 * each other from far to near, with y as a negative number above the feet. The head follows the
 * torso in coordinates of its own, whose origin is the chin, and takes its hair from HAIR_TURNED.
 * Nothing is kept between calls; the canvas carries the result.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { paintPlaid, sleeves } from './clothes.js';
import { HEIGHT, headRows } from './figure.js';
import { HAIR_TURNED } from './hair_turned.js';
import type { Person } from './person.js';

/** The four phases of a walking cycle. */
export type Beat = 0 | 1 | 2 | 3;

/**
 * Rows by which a foot leaves the ground in beats 1 and 3. The upper end of the leg stays at the
 * hip, so a lifted leg gets shorter.
 */
const LIFT = 3;

/** Where a finished sheet of paper lies on the owner's desk, relative to the feet of the agent in front of it. */
const SHEET = { x: 32, y: -52, w: 24, h: 26 };

/** Paints the sheet of paper large and white, so that it is visible in a small window. */
export function paintSheetOfWork(c: Canvas): void {
  const { x, y, w, h } = SHEET;
  // The dark rectangle is one pixel larger on each side and remains visible as an outline around
  // the white one. It ends at 32 + 24 + 1 = 57, within the 60 pixels that a frame has to the right
  // of the feet.
  c.rect(x - 1, y - 1, w + 2, h + 2, PAL.walnut + 0);
  c.rect(x, y, w, h, PAL.paper + 7);
  c.rect(x + 4, y + 4, 10, 3, PAL.navy + 4);
  for (const line of [11, 15, 19]) c.rect(x + 4, y + line, line === 19 ? 9 : 16, 2, PAL.steel + 5);
}

/**
 * Paints a person who walks away from the viewer. The origin is between the feet. With `offers`, the person hands
 * over a sheet of paper.
 */
export function paintFromBehind(c: Canvas, p: Person, beat: Beat = 0, offers = false): void {
  const b = p.build;
  // More rows of head move the chin down and shorten the body. The hip follows in proportion: a
  // chin at -50 gives a hip at -24.
  const chin = headRows(p) - HEIGHT - 2;
  const hip = Math.round(chin * 0.48);
  const trousers = PAL[p.legs] + 3;
  for (const side of [0, 1]) {
    const up = (beat === 1 && side === 0) || (beat === 3 && side === 1) ? LIFT : 0;
    // With a build of 10, the legs cover the columns -9 to -1 and 0 to 8, so they meet without a
    // gap.
    const x = side ? 0 : -b + 1;
    shape(c, (s) => s.rect(x, hip - 1, b - 1, -hip - 3 - up, p.skirt ? PAL[p.skin] + 4 : trousers));
    shape(c, (s) => s.soft(x, -5 - up, b - 1, 4, PAL[p.shoes] + 3), { round: 1 });
  }
  if (p.skirt)
    shape(c, (s) =>
      s.poly(
        [
          [-b, hip - 2],
          [b - 1, hip - 2],
          [b + 1, hip + 7],
          [-b - 2, hip + 7],
        ],
        trousers,
      ),
    );
  const cloth = PAL[p.topColor] + 4;
  for (const side of [-1, 1]) {
    const x = side < 0 ? -b - 4 : b - 1;
    // The right arm is left out here, since paintOfferingArm adds it later, on top of the hair.
    if (offers && side > 0) continue;
    // The hand comes first, so that the sleeve covers its two upper rows. The shift by one pixel
    // on the left puts both hands, 4 wide, at the inner edge of their sleeves, 5 wide.
    shape(c, (s) => s.soft(x + (side < 0 ? 1 : 0), hip - 1, 4, 5, PAL[p.skin] + 4), { round: 1 });
    shape(c, (s) => s.soft(x, chin + 3, 5, hip - chin - 2, sleeves(p)));
  }
  shape(c, (s) =>
    s.poly(
      [
        [-b + 2, chin],
        [b - 3, chin],
        [b - 1, chin + 3],
        [b - 1, hip],
        [-b, hip],
        [-b, chin + 3],
      ],
      cloth,
    ),
  );
  if (p.top === 'plaid') paintPlaid(c, p, [-b + 1, b - 1], [chin + 1, hip - 1]);
  else c.rect(-1, chin + 5, 1, hip - chin - 7, cloth - 1);
  paintBackOfHead(c.at(0, chin), p);
  if (offers) paintOfferingArm(c, p, chin);
}

/**
 * Paints the arm that hands over the paper. It is stretched out to the side and covers the hair, so that it is
 * visible from behind.
 */
function paintOfferingArm(c: Canvas, p: Person, chin: number): void {
  const { x, y, h } = SHEET;
  const hand = y + h - 10;
  paintSheetOfWork(c);
  shape(c, (s) =>
    s.poly(
      [
        [p.build - 5, chin + 3],
        [p.build, chin + 2],
        [x - 3, hand],
        [x - 3, hand + 5],
        [p.build, chin + 9],
        [p.build - 5, chin + 9],
      ],
      sleeves(p),
    ),
  );
  // Painted last, because the hand reaches over the first four columns of the sheet and seems to
  // hold it.
  shape(c, (s) => s.soft(x - 4, hand - 1, 8, 7, PAL[p.skin] + 5), { round: 1 });
}

function paintBackOfHead(c: Canvas, p: Person): void {
  const skin = PAL[p.skin] + 4;
  // Wider than the skull (14 against 12.4) and painted before it, so that only the two ends stick
  // out as ears.
  shape(c, (s) => s.ellipse(-0.5, -10, 14, 3.5, skin));
  shape(c, (s) => {
    s.ellipse(-0.5, -14.5, 12.4, 12, skin + 1);
    s.soft(-12, -16, 24, 15, skin + 1, 5);
  });
  c.rect(-9, -4, 18, 1, skin - 1);
  HAIR_TURNED[p.hair].back(c, PAL[p.hairColor] + 4, p);
  // Everything below belongs to the headset, so other details have to go above this line.
  if (!p.extras?.includes('headset')) return;
  // The head is mirrored at x = -0.5, not at 0: the cups cover -17 to -13 and 12 to 16.
  for (const x of [-17, 12]) shape(c, (s) => s.soft(x, -16, 5, 9, PAL.navy + 3), { round: 1 });
  c.line(-15, -17, -11, -27, PAL.navy + 2);
  c.line(14, -17, 10, -27, PAL.navy + 2);
  c.line(-11, -27, 10, -27, PAL.navy + 3);
}

/**
 * Paints a person who walks to the right, with the origin between the feet. Limbs swing against
 * each other: in beat 0 the near foot and the far hand are 6 pixels ahead, the far foot and the
 * near hand 6 behind. The sheets pass the number of the frame as the beat, so a fifth frame would
 * find no stride.
 */
export function paintSide(c: Canvas, p: Person, beat: Beat): void {
  const chin = headRows(p) - HEIGHT - 2;
  const hip = Math.round(chin * 0.48);
  const stride = [6, 1, -6, -1][beat]!;
  const trousers = PAL[p.legs] + 4;
  // `to` is how far the foot is ahead of the hip. The far leg is one shade darker, which keeps the
  // two apart where they cross.
  const leg = (to: number, up: number, far: boolean): void => {
    const color = (p.skirt ? PAL[p.skin] + 5 : trousers) - (far ? 1 : 0);
    shape(c, (s) =>
      s.poly(
        [
          [-4, hip - 2],
          [4, hip - 2],
          [to + 4, -4 - up],
          [to - 3, -4 - up],
        ],
        color,
      ),
    );
    shape(c, (s) => s.soft(to - 4, -5 - up, 10, 4, PAL[p.shoes] + (far ? 3 : 4)), { round: 1 });
  };
  const arm = (to: number, far: boolean): void => {
    const color = sleeves(p) - (far ? 1 : 0);
    shape(c, (s) => s.ellipse(to, hip + 1, 2.6, 2.6, PAL[p.skin] + (far ? 4 : 5)), { round: 1 });
    shape(c, (s) =>
      s.poly(
        [
          [-3, chin + 3],
          [2, chin + 3],
          [to + 2, hip],
          [to - 3, hip],
        ],
        color,
      ),
    );
  };
  // The order is from far to near: the torso has to hide the upper ends of the legs and of the far
  // arm, while the near arm passes in front of it.
  arm(stride, true);
  leg(-stride, beat === 3 ? LIFT : 0, true);
  leg(stride, beat === 1 ? LIFT : 0, false);
  if (p.skirt)
    shape(c, (s) =>
      s.poly(
        [
          [-7, hip - 3],
          [6, hip - 3],
          [9, hip + 7],
          [-9, hip + 7],
        ],
        trousers,
      ),
    );
  const cloth = PAL[p.topColor] + 4;
  shape(c, (s) =>
    s.poly(
      [
        [-6, chin],
        [5, chin],
        [7, chin + 5],
        [6, hip],
        [-7, hip],
        [-8, chin + 5],
      ],
      cloth,
    ),
  );
  if (p.top === 'plaid') paintPlaid(c, p, [-6, 6], [chin + 1, hip - 1]);
  // Just a narrow strip near the right edge shows, because the front of the body faces right.
  if (p.top === 'apron') c.rect(3, chin + 5, 4, hip - chin - 5, PAL[p.accent] + 4);
  if (p.top === 'suit') c.rect(5, chin + 2, 2, 6, PAL.paper + 6);
  arm(-stride, false);
  paintProfile(c.at(0, chin), p);
}

function paintProfile(c: Canvas, p: Person): void {
  const skin = PAL[p.skin] + 5;
  const hair = PAL[p.hairColor] + 4;
  shape(c, (s) => {
    s.ellipse(0, -14.5, 12.4, 12, skin);
    s.soft(-10, -16, 22, 15, skin, 4);
    s.soft(11, -10, 3, 3, skin);
  });
  c.rect(5, -12, 3, 5, PAL.raven + 1);
  c.rect(5, -12, 2, 2, PAL.paper + 7);
  c.rect(4, -15, 5, 1, PAL[p.hairColor] + 1);
  c.row(8, -4, skin - 3, skin - 3, skin - 3);
  if (p.beard) {
    const points = [
      [-2, -13],
      [1, -13],
      [3, -7],
      [7, -4],
      [9, -7],
      [13, -6],
      [13, -5],
      [9, -3],
      [13, -2],
      [11, 2],
      [6, 3],
      [0, 1],
      [-3, -4],
    ] as const;
    shape(c, (s) => s.poly(points, hair), { round: 1 });
    // The beard has covered the mouth, so it is painted again, one row lower and one pixel further
    // right.
    c.row(9, -3, PAL[p.skin] + 3, PAL[p.skin] + 3, PAL[p.skin] + 2);
  }
  if (p.glasses) {
    c.frame(3, -14, 8, 8, PAL.raven + 0);
    c.rect(-5, -11, 8, 1, PAL.raven + 0);
  }
  const { side, overEar } = HAIR_TURNED[p.hair];
  side(c, hair, p);
  // Hair that hides the ear says so with `overEar`. Otherwise the ear has to go on top of the
  // hair.
  if (!overEar) shape(c, (s) => s.ellipse(-2, -10, 2.6, 3.4, skin), { round: 1 });
  if (!p.extras?.includes('headset')) return;
  shape(c, (s) => s.soft(-5, -15, 6, 9, PAL.navy + 3), { round: 1 });
  c.line(-3, -16, -1, -28, PAL.navy + 2);
  c.line(0, -7, 8, -2, PAL.navy + 1);
}
