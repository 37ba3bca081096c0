import { Canvas } from '../paint/canvas.js';
import { PAL } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { paintChest, sleeves } from './clothes.js';
import { paintHairBehind, paintHead } from './head.js';
import type { Person } from './person.js';

export const HEIGHT = 62;

/** The foot that is lifted. */
export type Step = 'none' | 'left' | 'right';

/** Returns the height of the head with its hair, including the outlines, in pixels. */
export function headRows(p: Person): number {
  const c = Canvas.of(64, 80);
  paintHairBehind(c.at(32, 50), p);
  paintHead(c.at(32, 50), p);
  return 52 - Math.floor(c.data.findIndex((v) => v > 0) / c.w);
}

/**
 * Paints a person from the front, standing or walking. The figure is 62 pixels high, and the origin is between the
 * feet.
 */
export function paintStanding(c: Canvas, p: Person, step: Step = 'none'): void {
  const chin = headRows(p) - HEIGHT - 2;
  const hip = Math.round(chin * 0.48);
  paintHairBehind(c.at(0, chin), p);
  paintLegs(c, p, hip, step);
  const swing = step === 'none' ? 0 : step === 'left' ? 1 : -1;
  paintArm(c, p, -1, chin + 2, hip + 1 - Math.max(0, swing) * 2);
  paintArm(c, p, 1, chin + 2, hip + 1 - Math.max(0, -swing) * 2);
  paintTrunk(c, p, chin, hip);
  paintHead(c.at(0, chin), p);
}

/** Paints a person who faces the viewer and waves. */
export function paintWaving(c: Canvas, p: Person): void {
  paintStanding(c, p);
  const b = p.build;
  const chin = headRows(p) - HEIGHT - 2;
  shape(c, (s) =>
    s.poly(
      [
        [b - 3, chin + 7],
        [b - 2, chin + 2],
        [b + 3, chin - 5],
        [b + 7, chin - 3],
        [b + 2, chin + 7],
      ],
      sleeves(p),
    ),
  );
  shape(c, (s) => s.soft(b + 2, chin - 10, 5, 5, PAL[p.skin] + 5), { round: 1 });
}

/** Paints a person at a desk from the front. The origin is the chin, and the lap is `rows` below it. */
export function paintSeated(c: Canvas, p: Person, rows: number): void {
  paintHairBehind(c, p);
  paintTrunk(c, p, 0, rows + 2);
  paintForearms(c, p, rows);
  paintHead(c, p);
}

/** Paints both arms bent forward. The hands meet `rows` below the chin. */
function paintForearms(c: Canvas, p: Person, rows: number): void {
  const b = p.build;
  const sleeve = sleeves(p);
  const skin = PAL[p.skin] + 5;
  for (const side of [-1, 1]) {
    const x = (n: number): number => (side < 0 ? -n - 1 : n);
    shape(c, (s) => {
      s.poly(
        [
          [x(b - 3), 2],
          [x(b + 2), 3],
          [x(b + 4), 8],
          [x(b + 4), rows - 4],
          [x(b + 1), rows - 1],
          [x(4), rows],
          [x(4), rows - 5],
          [x(b - 1), rows - 6],
        ],
        sleeve,
      );
    });
    shape(c, (s) => s.soft(side < 0 ? -6 : 2, rows - 4, 4, 4, skin), { round: 1 });
  }
}

function paintTrunk(c: Canvas, p: Person, chin: number, hip: number): void {
  const b = p.build;
  const cloth = PAL[p.topColor] + 4;
  shape(c, (s) => {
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
    );
    paintChest(s, p, chin + 1, hip);
  });
}

function paintArm(c: Canvas, p: Person, side: -1 | 1, top: number, bottom: number): void {
  const b = p.build;
  const left = side < 0 ? -b - 4 : b - 1;
  shape(c, (s) => s.soft(left + (side < 0 ? 1 : 0), bottom - 2, 4, 5, PAL[p.skin] + 5), { round: 1 });
  shape(c, (s) => {
    s.soft(left, top + 2, 5, bottom - top - 2, sleeves(p));
    s.rect(side < 0 ? left + 1 : left, top + 1, 4, 3, sleeves(p));
  });
}

function paintLegs(c: Canvas, p: Person, hip: number, step: Step): void {
  const b = p.build;
  const cloth = PAL[p.legs] + (p.legs === 'navy' || p.legs === 'raven' ? 3 : 4);
  const leg = p.skirt ? PAL[p.skin] + 4 : cloth;
  for (const side of ['left', 'right'] as const) {
    const up = step === side ? 4 : 0;
    const width = b - 1;
    // `side` and `step` are named as the viewer sees them: the "left" leg is the person's right one.
    const x = side === 'left' ? -b + 1 : 0;
    const inset = p.skirt ? 1 : 0;
    shape(c, (s) => s.rect(x + inset, hip - 1, width - inset * 2, -hip - 3 - up, leg));
    shape(c, (s) => s.soft(x - (side === 'left' ? 1 : 0), -5 - up, width + 1, 4, PAL[p.shoes] + 4), {
      round: 1,
    });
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
        cloth,
      ),
    );
}

/** Paints a person on a high stool from the front. The origin is the chin. */
export function paintPerched(c: Canvas, p: Person): void {
  const b = p.build;
  const lap = 17;
  const cloth = PAL[p.legs] + 4;
  paintHairBehind(c, p);
  for (const x of [-b + 1, 0]) {
    shape(c, (s) => s.rect(x + 1, lap + 4, b - 3, 12, p.skirt ? PAL[p.skin] + 4 : cloth));
    shape(c, (s) => s.soft(x, lap + 15, b - 1, 4, PAL[p.shoes] + 4), { round: 1 });
  }
  shape(c, (s) => s.soft(-b, lap - 2, 2 * b, p.skirt ? 12 : 9, cloth, 2));
  paintTrunk(c, p, 0, lap);
  paintForearms(c, p, lap - 1);
  const cup = PAL[p.accent === 'gold' ? 'red' : 'gold'];
  shape(c, (s) => s.rect(-4, lap - 9, 7, 6, cup + 5), { round: 1 });
  c.rect(-3, lap - 9, 5, 1, PAL.walnut + 2);
  paintHead(c, p);
}

/** Paints a standing person who reads from a tablet. The origin is between the feet. */
export function paintWithTablet(c: Canvas, p: Person): void {
  const chin = headRows(p) - HEIGHT - 2;
  paintStanding(c, p);
  paintForearms(c.at(0, chin), p, 15);
  shape(c, (s) => s.soft(-7, chin + 5, 14, 10, PAL.raven + 3), { round: 0 });
  c.rect(-6, chin + 6, 12, 8, PAL.steel + 5);
  c.rect(-1, chin + 9, 2, 2, PAL.paper + 7);
  for (const x of [-9, 6]) shape(c, (s) => s.soft(x, chin + 9, 3, 4, PAL[p.skin] + 5), { round: 0 });
  paintHead(c.at(0, chin), p);
}
