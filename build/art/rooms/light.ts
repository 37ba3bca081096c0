import type { Canvas } from '../paint/canvas.js';
import { dithered } from '../paint/chance.js';

/** Windows that let sunlight in: the left edge, the width, and the y of the wall's foot. */
const WINDOWS: [x: number, w: number, wall: number][] = [
  [66, 44, 116],
  [432, 44, 116],
  [660, 36, 116],
  [866, 44, 116],
  [1078, 48, 116],
  [1238, 86, 116],
  [1346, 86, 116],
];

const LENGTH = 74;

/** Paints sunlight on the floor, slanting to the lower right, with the shadows of the window bars. */
export function paintSun(c: Canvas): void {
  for (const [left, w, wall] of WINDOWS)
    for (let y = 8; y < LENGTH; y++)
      for (let i = 0; i < w; i++) {
        const bar = Math.abs(i - w / 2) < 1.5 || Math.abs(y - LENGTH * 0.45) < 1.5;
        const soft = Math.min(1, (LENGTH - y) / 26, (i + 1) / 4, (w - i) / 4);
        if (!bar && dithered(i, y, soft)) c.tint(left + i + Math.round(y * 0.5), wall + y, 1);
      }
}

export interface Lamp {
  x: number;
  y: number;
  r: number;
}

export const LAMPS: Lamp[] = [
  { x: 275, y: 292, r: 34 },
  { x: 1479, y: 256, r: 36 },
  { x: 659, y: 678, r: 36 },
  { x: 1087, y: 794, r: 34 },
  { x: 72, y: 578, r: 26 },
  { x: 226, y: 290, r: 40 },
  { x: 1452, y: 196, r: 40 },
];

/** Makes everything around a lamp lighter. */
export function glow(c: Canvas, { x, y, r }: Lamp): void {
  for (let dy = -r; dy <= r; dy++)
    for (let dx = -r; dx <= r; dx++) {
      const far = Math.hypot(dx, dy) / r;
      const pale = (c.get(x + dx, y + dy) & 7) > 5;
      if (far < 1 && !pale && dithered(x + dx, y + dy, (1 - far) * 0.9)) c.tint(x + dx, y + dy, 1);
    }
}
