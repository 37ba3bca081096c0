/*
 * Paints the flat coverings of the floor: rugs, the long runners in the corridors and the numbered
 * doormats. Each is drawn straight onto the canvas in map coordinates, in layers from the outside
 * to the inside, so later calls cover earlier ones. Colors are palette indexes: PAL gives the
 * start of a material, and a higher number added to it gives a lighter tone. The weave of a rug
 * comes last, because it finds its pixels by the tones already painted.
 */
import { writeNumber } from '../paint/letters.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';

export interface Rug {
  /**
   * The upper left corner of the rug, without the fringe, which sticks out 2 pixels on both sides.
   */
  x: number;
  y: number;
  w: number;
  h: number;
  color: Material;
  trim: Material;
  kind: 'plain' | 'stripes' | 'diamonds' | 'round' | 'runner';
}

/** Paints a rug as part of the floor, before the shadows of the things on it. */
export function paintRug(c: Canvas, r: Rug): void {
  const base = PAL[r.color] + 5;
  const trim = PAL[r.trim] + 5;
  if (r.kind === 'round') {
    // The half pixel puts the center between the two middle pixels. A rug with x 766 and w 130
    // covers 766 to 895, so its center is 830.5.
    const [cx, cy, rx, ry] = [r.x + r.w / 2 - 0.5, r.y + r.h / 2 - 0.5, r.w / 2, r.h / 2];
    c.ellipse(cx, cy, rx, ry, lighter(base, -1));
    c.ellipse(cx, cy, rx - 1.5, ry - 1.5, trim);
    c.ellipse(cx, cy, rx - 4, ry - 3, base);
    // The inner ring is two thirds as large as the rug. For w 130 it reaches 42.9 from the center,
    // and the next ellipse leaves about 2 pixels of it visible.
    c.ellipse(cx, cy, rx * 0.66, ry * 0.66, trim);
    c.ellipse(cx, cy, rx * 0.66 - 2, ry * 0.66 - 1.5, lighter(base, 1));
    weave(c, r);
    return;
  }
  // The fringe, on every second row. Round rugs have returned before this point.
  for (let y = r.y + 1; y < r.y + r.h - 1; y += 2) {
    if (r.kind === 'runner') break;
    c.row(r.x - 2, y, PAL.paper + 6, PAL.paper + 5);
    c.row(r.x + r.w, y, PAL.paper + 5, PAL.paper + 6);
  }
  // From the edge inward: 2 pixels of dark border, 2 of trim, 1 of dark border that stays visible,
  // and then the field, which starts at 5.
  c.rect(r.x, r.y, r.w, r.h, lighter(base, -1));
  c.frame(r.x + 2, r.y + 2, r.w - 4, r.h - 4, trim);
  c.frame(r.x + 3, r.y + 3, r.w - 6, r.h - 6, trim);
  c.rect(r.x + 5, r.y + 5, r.w - 10, r.h - 10, base);
  if (r.kind === 'stripes')
    for (let x = r.x + 10; x < r.x + r.w - 10; x += 14) {
      c.rect(x, r.y + 5, 5, r.h - 10, trim);
      c.rect(x + 6, r.y + 5, 1, r.h - 10, lighter(base, 1));
    }
  if (r.kind === 'diamonds')
    for (let x = r.x + 14; x < r.x + r.w - 8; x += 18)
      for (let y = r.y + 13; y < r.y + r.h - 7; y += 14) {
        // A diamond 9 pixels wide and high, drawn column by column: the middle column is 9 high,
        // and the outermost ones, at 4 to either side, are 1 high.
        for (let i = -4; i <= 4; i++)
          c.rect(x + i, y - (4 - Math.abs(i)), 1, 2 * (4 - Math.abs(i)) + 1, trim);
        c.rect(x - 1, y - 1, 3, 3, lighter(base, -1));
      }
  weave(c, r);
}

/**
 * Darkens every fourth pixel on every second row, shifted by 2 from one such row to the next. Only
 * the two tones of the rug's main color are touched, so trim and border stay smooth.
 */
function weave(c: Canvas, r: Rug): void {
  const threads = [PAL[r.color] + 5, PAL[r.color] + 6];
  for (let y = r.y + 1; y < r.y + r.h - 1; y += 2)
    for (let x = r.x + ((y >> 1) % 2) * 2; x < r.x + r.w; x += 4)
      if (threads.includes(c.get(x, y))) c.tint(x, y, -1);
}

/** Carpets from the entrance past all doors to the Master Office and down to the lunch room. */
const RUNNERS: [x: number, y: number, w: number, h: number][] = [
  [52, 462, 1006, 32],
  [1024, 362, 34, 132],
  [1024, 362, 116, 32],
  [727, 462, 32, 338],
  [1148, 362, 100, 32],
  [1216, 284, 32, 110],
];

/**
 * The runners overlap where they meet. Each pixel's color depends on its distance from the edge of
 * all runners together, so no border crosses a junction, and it doesn't matter which runner paints
 * the overlap.
 */
export function paintRunners(c: Canvas): void {
  const on = (x: number, y: number): boolean =>
    RUNNERS.some(([l, t, w, h]) => x >= l && x < l + w && y >= t && y < t + h);
  // Looks at the four diagonal neighbors at distance d. At (1040, 462), on the upper edge of the
  // first runner, all four are on a runner even for d = 5, because the second one continues upward
  // there. So the pixel gets the field color.
  const within = (x: number, y: number, d: number): boolean =>
    on(x - d, y - d) && on(x + d, y - d) && on(x - d, y + d) && on(x + d, y + d);
  for (const [l, t, w, h] of RUNNERS)
    c.rect(l, t, w, h, (x, y) => {
      if (!within(x, y, 1)) return PAL.brick + 3;
      if (!within(x, y, 3)) return PAL.brick + 5;
      if (!within(x, y, 5)) return PAL.gold + 5;
      return PAL.brick + (y % 2 === 0 && (x + y) % 4 === 0 ? 4 : 5);
    });
}

const rug = (
  kind: Rug['kind'],
  color: Material,
  trim: Material,
  x: number,
  y: number,
  w: number,
  h: number,
): Rug => ({ kind, color, trim, x, y, w, h });

/** Paints a doormat with the room's number for each office of the lower row. */
export function paintMats(c: Canvas): void {
  // The ids are strings to keep the leading zero. Each x is the middle of a mat, which reaches
  // from x - 17 to x + 16 and starts right below the long runner.
  for (const [id, x] of Object.entries({ '06': 163, '07': 385, '08': 607, '09': 823, '10': 1034 })) {
    c.soft(x - 17, 494, 34, 17, PAL.walnut + 2);
    c.soft(x - 16, 495, 32, 15, PAL.teal + 2);
    writeNumber(c, id, x - 7, 498, PAL.paper + 7);
  }
}

/**
 * The first ten belong to the offices, from left to right, first the upper row and then the lower
 * one.
 */
export const RUGS: Rug[] = [
  rug('diamonds', 'teal', 'paper', 106, 146, 122, 62),
  rug('plain', 'navy', 'gold', 334, 148, 122, 62),
  rug('stripes', 'gold', 'paper', 554, 146, 116, 62),
  rug('round', 'violet', 'paper', 766, 146, 130, 62),
  rug('diamonds', 'pink', 'paper', 982, 148, 120, 62),
  rug('round', 'pink', 'gold', 96, 612, 136, 74),
  rug('stripes', 'sky', 'paper', 330, 616, 126, 68),
  rug('diamonds', 'red', 'gold', 550, 612, 130, 72),
  rug('plain', 'teal', 'gold', 780, 614, 106, 66),
  rug('stripes', 'orange', 'paper', 980, 618, 130, 66),
  // Lobby
  rug('plain', 'teal', 'gold', 226, 336, 246, 104),
  rug('plain', 'navy', 'gold', 540, 336, 160, 76),
  rug('round', 'mint', 'paper', 776, 336, 238, 112),
  // Master Office
  rug('diamonds', 'red', 'gold', 1250, 224, 160, 84),
  rug('plain', 'sky', 'gold', 1246, 352, 238, 74),
  rug('diamonds', 'teal', 'gold', 1264, 440, 186, 100),
  // Lunch room
  rug('round', 'orange', 'paper', 972, 846, 150, 62),
];
