/*
 * Adds the details that tell one kind of top from another and picks the matching sleeve color.
 * `paintTrunk` calls `paintChest` after filling the trunk with plain cloth but before `shape`
 * shades and outlines it, so details get the same light as the cloth. Within a case, later calls
 * cover earlier ones, so order matters. The middle of the body lies between x = -1 and x = 0, so x
 * is mirrored as -x - 1.
 */
import type { Canvas } from '../paint/canvas.js';
import { PAL } from '../paint/palette.js';
import type { Person } from './person.js';

/** Paints the front of the clothes: collar, tie, zipper and pattern. `top` is the row of the neck. */
export function paintChest(c: Canvas, p: Person, top: number, bottom: number): void {
  const cloth = PAL[p.topColor] + 4;
  const accent = PAL[p.accent] + 5;
  const skin = PAL[p.skin] + 4;
  const b = p.build;
  // Paints a V of skin that narrows by one pixel on each side per row: a depth of 3 gives rows 6,
  // 4 and 2 wide.
  const neck = (depth: number, color = skin): void => {
    for (let i = 0; i < depth; i++) c.rect(-depth + i, top + i, 2 * (depth - i), 1, color);
  };
  switch (p.top) {
    case 'sweater':
      c.rect(-4, top, 8, 2, cloth + 2);
      // Stepping by 2 makes the shifted value alternate between even and odd, also below zero, so
      // the dots zigzag between two rows.
      for (let x = -b + 2; x < b - 2; x += 2) c.set(x, top + 7 + ((x >> 1) & 1), accent);
      c.rect(-b + 1, top + 10, 2 * b - 2, 1, accent);
      c.rect(-b + 1, bottom - 2, 2 * b - 2, 1, cloth - 1);
      break;
    case 'shirt':
      neck(3);
      c.row(-5, top + 1, cloth + 2, cloth + 2);
      c.row(3, top + 1, cloth + 2, cloth + 2);
      c.rect(-1, top + 3, 2, bottom - top - 4, accent - 1);
      c.rect(-2, top + 3, 4, 2, accent);
      c.rect(3, top + 6, 4, 1, cloth - 1);
      break;
    case 'suit': {
      // The tie has the accent color, so a paper accent switches the shirt to sky to keep the tie
      // visible.
      const shirt = PAL[p.accent === 'paper' ? 'sky' : 'paper'] + 6;
      // The shirt narrows only every second row, from 10 to 4 wide, which makes a longer V than
      // the neck painted over it.
      for (let i = 0; i < 8; i++) c.rect(-5 + (i >> 1), top + i, 2 * (5 - (i >> 1)), 1, shirt);
      neck(2);
      c.rect(-1, top + 2, 2, 7, accent - 1);
      c.row(-1, top + 2, accent, accent);
      c.line(-6, top, -2, top + 8, cloth - 2);
      c.line(5, top, 1, top + 8, cloth - 2);
      c.row(-7, top + 1, cloth + 1, cloth + 1);
      c.row(5, top + 1, cloth + 1, cloth + 1);
      c.rect(0, top + 10, 1, 1, PAL.gold + 6);
      c.rect(4, top + 6, 3, 1, accent);
      break;
    }
    case 'hoodie':
      c.rect(-7, top, 14, 2, cloth - 1);
      c.rect(-5, top + 1, 10, 2, cloth - 2);
      neck(2);
      c.rect(-3, top + 3, 1, 5, accent + 1);
      c.rect(2, top + 3, 1, 4, accent + 1);
      c.frame(-6, bottom - 7, 12, 5, cloth - 1);
      break;
    case 'blouse':
      neck(4);
      for (let i = 0; i < 4; i++) {
        c.set(-5 + i, top + i + 1, cloth + 2);
        c.set(4 - i, top + i + 1, cloth + 2);
      }
      c.set(-1, top + 6, accent);
      c.set(-1, top + 9, accent);
      c.rect(-b + 1, bottom - 3, 2 * b - 2, 2, accent - 1);
      break;
    case 'vest': {
      const shirt = PAL[p.accent] + 6;
      for (let i = 0; i < 9; i++) c.rect(-6 + (i >> 1), top + i, 2 * (6 - (i >> 1)), 1, shirt);
      neck(2);
      c.row(-3, top + 2, PAL.red + 4, PAL.red + 3, PAL.red + 2, PAL.red + 2, PAL.red + 3, PAL.red + 4);
      c.set(-1, top + 11, PAL.gold + 6);
      c.set(-1, top + 14, PAL.gold + 6);
      break;
    }
    case 'coat':
      // A raven accent drops to tone 2 here, while others use tone 4.
      c.rect(-3, top, 6, bottom - top - 1, accent - (p.accent === 'raven' ? 3 : 1));
      neck(2);
      c.line(-4, top, -3, bottom - 2, cloth - 2);
      c.line(3, top, 3, bottom - 2, cloth - 2);
      c.row(-7, top + 1, cloth + 2, cloth + 2, cloth + 2);
      c.row(4, top + 1, cloth + 2, cloth + 2, cloth + 2);
      c.rect(-b + 2, top + 10, 3, 1, cloth - 2);
      c.rect(b - 5, top + 10, 3, 1, cloth - 2);
      break;
    case 'plaid':
      // The pattern comes first because it would otherwise run across the skin and collar.
      paintPlaid(c, p, [-b + 1, b - 1], [top, bottom - 1]);
      neck(3);
      c.row(-5, top + 1, cloth + 2, cloth + 1);
      c.row(3, top + 1, cloth + 1, cloth + 2);
      break;
    case 'apron':
      neck(3);
      c.rect(-6, top + 5, 12, bottom - top - 6, PAL[p.accent] + 4);
      c.rect(-6, top + 5, 12, 1, PAL[p.accent] + 6);
      c.line(-6, top + 4, -5, top, PAL[p.accent] + 3);
      c.line(5, top + 4, 4, top, PAL[p.accent] + 3);
      c.row(-4, top + 8, PAL.red + 5, PAL.red + 5);
      c.row(1, top + 10, PAL.gold + 6, PAL.gold + 6);
      c.row(-3, top + 12, PAL.leaf + 5, PAL.leaf + 5);
      break;
  }
}

export function paintPlaid(c: Canvas, p: Person, [left, right]: number[], [top, bottom]: number[]): void {
  for (let y = top!; y < bottom!; y++)
    for (let x = left!; x < right!; x++) {
      // The offsets are multiples of 5, so they don't move the pattern; they only keep the sums
      // from going negative, where `%` would never give 1. At x = -9 the sum is 31 and a line is
      // drawn. This holds down to x = -40 and y = -60.
      const lines = Number((x + 40) % 5 === 1) + Number((y + 60) % 5 === 1);
      // Crossings get the darker tone 1, single lines tone 3.
      if (lines) c.set(x, y, PAL[p.accent] + (lines === 2 ? 1 : 3));
    }
}

export function sleeves(p: Person): number {
  // A vest shows the shirt's arms, so the sleeves take the accent color, one tone below the shirt
  // front. Other tops use their own color, and tone 4 matches the trunk.
  if (p.top === 'vest') return PAL[p.accent] + 5;
  if (p.top === 'apron') return PAL[p.topColor] + 5;
  return PAL[p.topColor] + 4;
}
