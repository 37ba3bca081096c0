import { Canvas } from './paint/canvas.js';
import { PAL, type Material } from './paint/palette.js';

/** A small office in the evening with its lights on: 64 by 64. */
export function paintIcon(): Canvas {
  const c = Canvas.of(64, 64);
  c.soft(0, 0, 64, 64, (_x, y) => PAL.navy + (y < 20 ? 2 : 3), 9);
  c.soft(2, 2, 60, 1, PAL.navy + 4, 0);
  c.ellipse(50, 13, 5, 5, PAL.gold + 7);
  c.ellipse(48, 11, 4, 4, PAL.navy + 2);
  for (const [x, y] of [
    [9, 11],
    [20, 7],
    [36, 10],
    [57, 24],
    [5, 25],
  ] as const)
    c.set(x, y, PAL.paper + 7);
  c.rect(3, 54, 58, 4, PAL.grass + 4);
  house(c.at(10, 14));
  return c;
}

function house(c: Canvas): void {
  c.rect(0, 6, 44, 36, PAL.walnut + 0);
  c.rect(1, 7, 42, 34, PAL.paper + 6);
  c.rect(38, 7, 5, 34, PAL.paper + 5);
  c.rect(-3, 1, 50, 7, PAL.walnut + 0);
  c.rect(-2, 2, 48, 5, PAL.red + 4);
  c.rect(-2, 2, 48, 1, PAL.red + 6);
  const rooms: Material[] = ['gold', 'glow', 'orange', 'pink', 'gold', 'glow'];
  rooms.forEach((m, i) => {
    const x = 4 + (i % 3) * 13;
    const y = 11 + Math.floor(i / 3) * 12;
    c.rect(x, y, 10, 9, PAL.walnut + 1);
    c.rect(x + 1, y + 1, 8, 7, PAL[m] + 6);
    c.ellipse(x + 4.5, y + 5, 2, 2, PAL.navy + 2);
    c.rect(x + 2, y + 6, 6, 2, PAL.navy + 2);
  });
  c.rect(17, 34, 10, 8, PAL.walnut + 1);
  c.rect(18, 35, 8, 7, PAL.teal + 4);
  c.set(24, 38, PAL.gold + 7);
}

const SMALL = [
  '................',
  '.##############.',
  '.##############.',
  '..############..',
  '..#..##..##..#..',
  '..#..##..##..#..',
  '..############..',
  '..#..##..##..#..',
  '..#..##..##..#..',
  '..############..',
  '..#####..#####..',
  '..#####..#####..',
  '..#####..#####..',
  '..#####..#####..',
  '................',
  '................',
];

/** Sixteen by sixteen, for the system's tray. */
export function paintTray(): Canvas {
  const c = Canvas.of(16, 16);
  c.soft(0, 0, 16, 16, PAL.navy + 2, 2);
  SMALL.forEach((r, y) =>
    [...r].forEach((ch, x) => {
      if (ch === '#') c.set(x, y + 1, y < 3 ? PAL.red + 5 : PAL.paper + 7);
      else if (y > 3 && y < 9 && x > 2 && x < 13) c.set(x, y + 1, PAL.gold + 5);
      else if (y > 9 && y < 14 && x > 5 && x < 10) c.set(x, y + 1, PAL.teal + 4);
    }),
  );
  return c;
}

/** The same sign in black on clear: the system colours it. */
export function paintTrayTemplate(): Canvas {
  const c = Canvas.of(16, 16);
  c.art(0, 1, SMALL, { '#': PAL.raven + 0 });
  return c;
}
