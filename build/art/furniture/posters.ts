/*
 * Paints the contents of posters and screens, each as a `Show` that fills the given area and then
 * draws on top of it. Charts and grids adapt by fitting in more or fewer items, the landscape and
 * the map scale by fractions of the size, and the emblems keep a fixed size around the center.
 * Where `chance` varies the picture, it gets the item's position and usually the width or height
 * as well.
 */
import { chance } from '../paint/chance.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, type Material } from '../paint/palette.js';

/** Paints the inside of a frame or screen of the given size. */
export type Show = (c: Canvas, w: number, h: number) => void;

export const bars: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.navy + 1);
  for (let x = 2, i = 0; x < w - 3; x += 5, i++) {
    // Bars tend to rise to the right because `x / w` scales the random part. With h = 40, a chance
    // of 0.5 and x at half the width, the height is 40 * 0.525 = 21.
    const tall = Math.round(h * (0.25 + 0.55 * chance(i, w, 3) * (0.5 + x / w)));
    const color = PAL[(['glow', 'gold', 'pink', 'leaf'] as const)[i % 4]!];
    c.rect(x, h - 1 - tall, 4, tall, color + 5);
    c.rect(x, h - 1 - tall, 1, tall, color + 6);
  }
};

export const curve: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.navy + 1);
  for (let y = 3; y < h; y += 5) c.rect(1, y, w - 2, 1, PAL.navy + 2);
  let last = h - 4;
  for (let x = 2; x < w - 3; x += 4) {
    // The trend climbs from the lower left, with up to 3 pixels of noise either way. For w = 40, h
    // = 30 and x = 20 it is 15.5 before noise.
    const y = Math.round(h - 4 - (x / w) * (h - 9) + (chance(x, h) - 0.5) * 6);
    // A segment runs from x - 3 to x + 1, and the next x is 4 further, so it starts where this one
    // ended. `last` carries the height across and finally places the gold marker.
    c.line(x - 3, last, x + 1, y, PAL.leaf + 6);
    last = y;
  }
  c.rect(w - 5, last - 1, 3, 3, PAL.gold + 6);
};

export const chat: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.sky + 3);
  for (let y = 2, i = 0; y + 5 < h; y += 7, i++) {
    const own = i % 2 === 1;
    // A bubble takes 45 to 65 percent of the width. Odd rows are aligned to the right: with w = 40
    // and size 22 the bubble starts at 16 and leaves two pixels free.
    const size = Math.round(w * (0.45 + 0.2 * chance(i, w)));
    c.soft(own ? w - size - 2 : 2, y, size, 5, own ? PAL.mint + 6 : PAL.paper + 7);
    c.rect(own ? w - size : 4, y + 2, size - 5, 1, own ? PAL.teal + 4 : PAL.steel + 4);
  }
};

export const calendar: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.paper + 7);
  c.rect(0, 0, w, 5, PAL.red + 4);
  c.rect(3, 2, w - 6, 1, PAL.red + 6);
  // Both loops test the far edge of a cell, so no day is cut off. With h = 20 there are rows at 7
  // and 12, but not at 17.
  for (let y = 7, r = 0; y + 4 <= h; y += 5, r++)
    for (let x = 1, k = 0; x + 4 <= w; x += 5, k++) {
      const pick = chance(k, r, w);
      // The thresholds are cumulative. If `chance` is evenly spread, 20 percent are teal, 15 gold,
      // 10 pink and the remaining 55 stone.
      const color: Material = pick < 0.2 ? 'teal' : pick < 0.35 ? 'gold' : pick < 0.45 ? 'pink' : 'stone';
      c.rect(x, y, 4, 4, PAL[color] + (color === 'stone' ? 6 : 5));
    }
};

export const blueprint: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.navy + 4);
  for (let x = 3; x < w; x += 5) c.rect(x, 0, 1, h, PAL.navy + 3);
  for (let y = 3; y < h; y += 5) c.rect(0, y, w, 1, PAL.navy + 3);
  c.frame(4, 4, w - 12, h - 8, PAL.sky + 7);
  // This inner wall stops short of the frame's bottom and leaves a gap like a doorway. With h = 30
  // it ends at row 21, while the frame's bottom is at row 25.
  c.rect(Math.floor(w / 2), 4, 1, h - 12, PAL.sky + 7);
  c.rect(4, Math.floor(h / 2), Math.floor(w / 3), 1, PAL.sky + 7);
  c.line(w - 6, 4, w - 6, h - 5, PAL.gold + 6);
};

export const stars: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.navy + 2);
  // A star takes 7 pixels plus a gap of one. A width of 26 holds three, and below 10 there are
  // none.
  const n = Math.floor((w - 2) / 8);
  for (let i = 0; i < n; i++)
    c.art(2 + i * 8, Math.floor(h / 2) - 4, ['...a', '..aab', 'aaaaabb', '.aaabb', '.aa.bb', '.a...b'], {
      a: PAL.gold + 6,
      b: PAL.gold + 5,
    });
  if (h > 18) c.rect(4, h - 4, w - 8, 1, PAL.sky + 6);
};

export const heart: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.pink + 6);
  c.art(
    Math.floor(w / 2) - 5,
    Math.floor(h / 2) - 4,
    ['.aa...aa', 'abba.aaaa', 'abaaaaaac', 'aaaaaaaac', '.aaaaaac', '..aaaac', '...aac', '....c'],
    {
      a: PAL.red + 4,
      b: PAL.paper + 7,
      c: PAL.red + 3,
    },
  );
};

export const landscape: Show = (c, w, h) => {
  c.rect(0, 0, w, h, (_x, y) => PAL.orange + (y < h * 0.3 ? 5 : y < h * 0.55 ? 6 : 7));
  c.ellipse(w * 0.7, h * 0.35, 4, 4, PAL.gold + 7);
  c.poly(
    [
      [0, h],
      [0, h * 0.6],
      [w * 0.3, h * 0.3],
      [w * 0.6, h * 0.75],
      [w, h * 0.5],
      [w, h],
    ],
    PAL.violet + 4,
  );
  // The water comes after the mountains and covers their feet. Rounding the start down and the
  // height up leaves no gap at the bottom: h = 20 gives 5 rows from row 15.
  c.rect(0, Math.floor(h * 0.78), w, Math.ceil(h * 0.22), PAL.teal + 4);
  c.rect(3, Math.floor(h * 0.85), w - 9, 1, PAL.teal + 6);
};

export const abstract =
  (a: Material, b: Material, d: Material): Show =>
  (c, w, h) => {
    c.rect(0, 0, w, h, PAL.paper + 6);
    c.ellipse(w * 0.35, h * 0.4, w * 0.25, h * 0.28, PAL[a] + 4);
    c.rect(Math.floor(w * 0.45), Math.floor(h * 0.35), Math.ceil(w * 0.4), Math.ceil(h * 0.45), PAL[b] + 4);
    // Two lines one pixel apart form a single thicker stroke in two shades.
    c.line(2, h - 3, w - 3, h * 0.2, PAL[d] + 3);
    c.line(2, h - 2, w - 3, h * 0.2 + 1, PAL[d] + 4);
  };

export const worldMap: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.sky + 5);
  const land = PAL.leaf + 5;
  // Outlines are stored as fractions from 0 to 1, so the map stretches to any frame. With w = 40
  // and h = 20, (0.8, 0.4) becomes (32, 8). The red markers below use the same scale.
  const s = (points: [number, number][]): void =>
    c.poly(
      points.map(([x, y]) => [x * w, y * h] as const),
      land,
    );
  s([
    [0.05, 0.2],
    [0.3, 0.12],
    [0.32, 0.3],
    [0.2, 0.5],
    [0.1, 0.4],
  ]);
  s([
    [0.22, 0.52],
    [0.34, 0.6],
    [0.28, 0.95],
    [0.23, 0.8],
  ]);
  s([
    [0.45, 0.2],
    [0.95, 0.12],
    [0.9, 0.45],
    [0.75, 0.6],
    [0.6, 0.42],
    [0.48, 0.4],
  ]);
  s([
    [0.46, 0.46],
    [0.6, 0.5],
    [0.54, 0.88],
    [0.48, 0.6],
  ]);
  s([
    [0.8, 0.7],
    [0.94, 0.7],
    [0.9, 0.88],
    [0.81, 0.84],
  ]);
  for (const [x, y] of [
    [0.2, 0.3],
    [0.52, 0.3],
    [0.8, 0.4],
    [0.55, 0.6],
  ] as const) {
    c.rect(Math.round(x * w), Math.round(y * h), 2, 2, PAL.red + 4);
  }
};

export const tags: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.oak + 5);
  const colors: Material[] = ['paper', 'gold', 'pink', 'mint', 'sky', 'orange'];
  for (let y = 2, r = 0; y + 6 <= h; y += 8, r++)
    for (let x = 2 + (r % 2) * 2, k = 0; x + 8 <= w; x += 11, k++) {
      const note = PAL[colors[Math.floor(chance(k, r, w + h) * 6)]!];
      c.rect(x, y + 1, 8, 6, PAL.oak + 3);
      c.rect(x, y, 8, 6, note + 6);
      c.rect(x + 1, y + 2, 5, 1, note + 3);
      c.rect(x + 1, y + 4, 3, 1, note + 3);
      c.set(x + 4, y, PAL.red + 3);
    }
};

export const megaphone: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.gold + 5);
  // The drawing is 18 pixels wide and does not scale, so half the width minus 8 roughly centers
  // it.
  const x = Math.floor(w / 2) - 8;
  const y = Math.floor(h / 2);
  c.poly(
    [
      [x, y - 2],
      [x + 9, y - 7],
      [x + 9, y + 7],
      [x, y + 3],
    ],
    PAL.red + 4,
  );
  c.rect(x + 9, y - 7, 2, 14, PAL.paper + 7);
  c.line(x + 13, y - 5, x + 16, y - 7, PAL.red + 3);
  c.line(x + 13, y, x + 17, y, PAL.red + 3);
  c.line(x + 13, y + 4, x + 16, y + 6, PAL.red + 3);
};

export const letters: Show = (c, w, h) => {
  c.rect(0, 0, w, h, PAL.teal + 5);
  const x = Math.floor(w / 2) - 9;
  const y = Math.floor(h / 2) - 6;
  c.rect(x + 1, y + 1, 18, 12, PAL.teal + 3);
  c.rect(x, y, 18, 12, PAL.paper + 7);
  c.line(x, y, x + 8, y + 6, PAL.steel + 4);
  c.line(x + 17, y, x + 9, y + 6, PAL.steel + 4);
  // The badge overlaps the envelope's corner, so it follows the envelope. The three single pixels
  // after it form an upright stroke in its middle column.
  c.rect(x + 14, y - 2, 5, 5, PAL.red + 4);
  c.row(x + 16, y - 1, PAL.paper + 7);
  c.row(x + 16, y, PAL.paper + 7);
  c.row(x + 16, y + 1, PAL.paper + 7);
};
