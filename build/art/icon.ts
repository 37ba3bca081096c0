/*
 * Paints the application icon and two tray icons straight from palette colors. The large icon is
 * built from back to front: sky, moon, stars, hill, bushes and house, and then its corners are
 * cleared. Both tray icons share one 16 × 16 text pattern, which one of them colors by position
 * and the other uses as a plain silhouette.
 */
import { Canvas } from './paint/canvas.js';
import { dithered } from './paint/chance.js';
import { PAL, type Material } from './paint/palette.js';
import { shape } from './paint/shape.js';

const SIZE = 64;
const CORNER = 14;

/** Whether a pixel lies inside the icon's rounded square. */
function inside(x: number, y: number): boolean {
  // The distance is measured from the inner square where the corner arcs have their centers, and
  // is 0 within it. Pixel (4, 4) gives 9.5 both ways, about 13.4, and is inside; (3, 3) gives
  // about 14.8 and is outside.
  const dx = Math.max(CORNER - 0.5 - x, x - (SIZE - CORNER - 0.5), 0);
  const dy = Math.max(CORNER - 0.5 - y, y - (SIZE - CORNER - 0.5), 0);
  return Math.hypot(dx, dy) <= CORNER;
}

/** Paints the application's icon, 64 × 64 pixels: a small office in the evening with its lights on. */
export function paintIcon(): Canvas {
  const c = Canvas.of(SIZE, SIZE);
  c.rect(
    0,
    0,
    SIZE,
    SIZE,
    (x, y) => PAL.navy + 2 + Math.floor(y / 22) + (dithered(x, y, (y % 22) / 22) ? 1 : 0),
  );
  c.ellipse(51, 12, 5.5, 5.5, PAL.gold + 7);
  // Covers part of the moon with the color of the upper sky, which leaves a crescent.
  c.ellipse(48.5, 10, 5, 5, PAL.navy + 2);
  for (const [x, y] of [
    [14, 9],
    [25, 5],
    [38, 8],
    [58, 24],
    [5, 24],
  ] as const) {
    c.set(x, y, PAL.paper + 7);
    c.set(x + 1, y, PAL.navy + 5);
  }
  c.ellipse(32, 72, 44, 18, PAL.grass + 3);
  c.ellipse(32, 73, 44, 18, PAL.grass + 4);
  for (const [x, y, r] of [
    [8, 52, 6],
    [57, 52, 6],
    [14, 55, 4],
  ] as const)
    shape(c, (s) => s.ellipse(x, y, r, r, PAL.leaf + 4));
  house(c.at(10, 15));
  // This must come last, since the sky and hill reach into the corners. `set` writes 0 as
  // transparent, while `row` and `art` would skip it.
  for (let y = 0; y < SIZE; y++) for (let x = 0; x < SIZE; x++) if (!inside(x, y)) c.set(x, y, 0);
  return c;
}

function house(c: Canvas): void {
  // Each part is first painted dark and then again one pixel smaller, so the dark rim remains as
  // its outline.
  c.rect(0, 6, 44, 38, PAL.walnut + 0);
  c.rect(1, 7, 42, 36, PAL.paper + 6);
  c.rect(1, 7, 42, 2, PAL.paper + 4);
  c.rect(39, 7, 4, 36, PAL.paper + 5);
  c.rect(-3, 0, 50, 8, PAL.walnut + 0);
  c.rect(-2, 1, 48, 6, PAL.red + 4);
  c.rect(-2, 1, 48, 2, PAL.red + 5);
  c.rect(-2, 6, 48, 1, PAL.red + 3);
  const rooms: Material[] = ['gold', 'glow', 'orange', 'pink', 'gold', 'glow'];
  const people: Material[] = ['copper', 'raven', 'chestnut', 'raven', 'violet', 'blond'];
  rooms.forEach((m, i) => {
    const x = 3 + (i % 3) * 13;
    const y = 10 + Math.floor(i / 3) * 12;
    c.rect(x, y, 12, 10, PAL.walnut + 1);
    c.rect(x + 1, y + 1, 10, 8, PAL[m] + 6);
    // The face covers the lower half of this square, so only two rows of hair remain.
    c.soft(x + 4, y + 3, 4, 4, PAL[people[i]!] + 3);
    c.rect(x + 4, y + 5, 4, 2, PAL[i % 2 ? 'brown' : 'fair'] + 5);
    c.rect(x + 3, y + 7, 6, 2, PAL[people[(i + 2) % 6]!] + 4);
  });
  c.rect(16, 34, 12, 10, PAL.walnut + 1);
  c.rect(17, 35, 10, 9, PAL.teal + 4);
  c.rect(17, 35, 10, 1, PAL.teal + 6);
  c.rect(21, 36, 1, 8, PAL.teal + 2);
  c.row(24, 39, PAL.gold + 7);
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

/** Paints the icon for the system tray, 16 × 16 pixels. */
export function paintTray(): Canvas {
  const c = Canvas.of(16, 16);
  c.soft(0, 0, 16, 16, PAL.navy + 2, 2);
  SMALL.forEach((r, y) =>
    [...r].forEach((ch, x) => {
      // The pattern is moved down one row. Gaps between the walls become lit windows in rows 4 to
      // 8 and the door in rows 10 to 13; other gaps keep the navy background.
      if (ch === '#') c.set(x, y + 1, y < 3 ? PAL.red + 5 : PAL.paper + 7);
      else if (y > 3 && y < 9 && x > 2 && x < 13) c.set(x, y + 1, PAL.gold + 5);
      else if (y > 9 && y < 14 && x > 5 && x < 10) c.set(x, y + 1, PAL.teal + 4);
    }),
  );
  return c;
}

/** Paints the tray icon for Macs in black on a transparent background. The system colors it to fit the menu bar. */
export function paintTrayTemplate(): Canvas {
  const c = Canvas.of(16, 16);
  // Windows and door have no color in the key, so they stay transparent holes.
  c.art(0, 1, SMALL, { '#': PAL.raven + 0 });
  return c;
}
