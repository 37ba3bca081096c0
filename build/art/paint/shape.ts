import { Canvas } from './canvas.js';
import { lighter } from './palette.js';

export interface ShapeStyle {
  /** The width of the lit and the shaded edge in pixels. 0 leaves the shape flat. */
  round?: number;
  outline?: boolean;
}

const SIZE = 320;
const MIDDLE = SIZE / 2;

/**
 * Paints one part of a person or thing on a sheet of its own, shades it with light from the upper left, outlines it
 * and copies it onto the picture. `paint` can use 160 pixels in each direction from the origin.
 */
export function shape(
  on: Canvas,
  paint: (c: Canvas) => void,
  { round = 2, outline = true }: ShapeStyle = {},
): void {
  const sheet = Canvas.of(SIZE, SIZE);
  paint(sheet.at(MIDDLE, MIDDLE));
  const [x, y, w, h] = extent(sheet);
  const part = sheet.crop(x - 1, y - 1, w + 2, h + 2);
  blunt(part);
  if (round > 0) model(part, round);
  if (outline) part.outline();
  on.draw(part, x - 1 - MIDDLE, y - 1 - MIDDLE);
}

/** Removes single pixels that stick out where a curve meets a flat edge. */
function blunt(c: Canvas): void {
  const had = c.data.slice();
  const at = (x: number, y: number): number => had[y * c.w + x]!;
  for (let y = 1; y < c.h - 1; y++)
    for (let x = 1; x < c.w - 1; x++) {
      if (!at(x, y)) continue;
      for (const [dx, dy] of [
        [0, 1],
        [0, -1],
        [1, 0],
        [-1, 0],
      ] as const) {
        const alone = !at(x - dx, y - dy) && !at(x + dy, y + dx) && !at(x - dy, y - dx);
        const [nx, ny] = [x + dx, y + dy];
        if (alone && at(nx, ny) && at(nx + dy, ny + dx) && at(nx - dy, ny - dx)) c.data[y * c.w + x] = 0;
      }
    }
}

function extent(c: Canvas): [x: number, y: number, w: number, h: number] {
  const top = Math.floor(c.data.findIndex((v) => v > 0) / SIZE);
  const bottom = Math.floor(c.data.findLastIndex((v) => v > 0) / SIZE);
  let left = SIZE;
  let right = 0;
  for (let y = top; y <= bottom; y++)
    for (let x = 0; x < SIZE; x++)
      if (c.data[y * SIZE + x]) {
        left = Math.min(left, x);
        right = Math.max(right, x);
      }
  return [left, top, right - left + 1, bottom - top + 1];
}

function model(c: Canvas, depth: number): void {
  const flat = c.data.slice();
  const inside = (x: number, y: number): boolean =>
    x >= 0 && y >= 0 && x < c.w && y < c.h && flat[y * c.w + x]! > 0;
  for (let y = 0; y < c.h; y++)
    for (let x = 0; x < c.w; x++) {
      const i = y * c.w + x;
      if (!flat[i]) continue;
      if (!inside(x + depth, y) || !inside(x, y + depth) || !inside(x + depth - 1, y + depth - 1))
        c.data[i] = lighter(flat[i]!, -1);
      else if (!inside(x - depth, y - depth + 1) || !inside(x - depth + 1, y - depth))
        c.data[i] = lighter(flat[i]!, 1);
    }
}
