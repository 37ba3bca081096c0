import { encodePng, type Deflate } from '../../../base/core/png.js';
import { PlainError } from '../../../base/core/plain_error.js';
import type { Sheet } from '../sheet.js';
import { fillPolys } from './fill.js';
import { MM_PER_INCH, rgbOf } from './format.js';

/** Each pixel takes about 20 bytes, which the memory limit of the worker thread doesn't cover. */
const MOST_PIXELS = 4100 * 4100;

export interface Picture {
  W: number;
  H: number;
  /** RGBA with straight alpha. Pixels without a layer are all 0. */
  px: Uint8Array;
}

/** Paints the layers. `bg` is an opaque color under them, and `pad` an empty border in pixels. */
export function raster(
  sheet: Sheet,
  perMm: number,
  { bg, pad = 0 }: { bg?: readonly [number, number, number]; pad?: number } = {},
): Picture {
  const W = Math.max(1, Math.round(sheet.W * perMm + 2 * pad));
  const H = Math.max(1, Math.round(sheet.H * perMm + 2 * pad));
  if (W * H > MOST_PIXELS) throw new PlainError('That came out too big to draw. Pick a smaller size.');
  // Four numbers per pixel: red, green and blue multiplied by alpha, and alpha from 0 to 1.
  const mixed = new Float32Array(W * H * 4);
  if (bg) for (let i = 0; i < mixed.length; i += 4) mixed.set([...bg, 1], i);

  for (const { color, rings } of sheet.layers) {
    const [r, g, b] = rgbOf(color);
    const polygons = rings.map(({ pts }) => pts.flatMap(([x, y]) => [x * perMm + pad, y * perMm + pad]));
    fillPolys(polygons, W, H, (index, c) => {
      const i = index * 4;
      const rest = 1 - c;
      mixed[i] = r * c + mixed[i] * rest;
      mixed[i + 1] = g * c + mixed[i + 1] * rest;
      mixed[i + 2] = b * c + mixed[i + 2] * rest;
      mixed[i + 3] = c + mixed[i + 3] * rest;
    });
  }

  const px = new Uint8Array(W * H * 4);
  for (let i = 0; i < px.length; i += 4) {
    const alpha = mixed[i + 3];
    if (alpha <= 0) continue;
    for (let c = 0; c < 3; c++) px[i + c] = Math.round(mixed[i + c] / alpha);
    px[i + 3] = Math.round(alpha * 255);
  }
  return { W, H, px };
}

export interface SheetPng {
  png: Uint8Array;
  dpi: number;
  W: number;
  H: number;
}

/**
 * Returns a transparent picture for printing, with a resolution of `dpi`. A large sheet gets less, so that its long
 * side has at most `maxPx` pixels.
 */
export function png(
  sheet: Sheet,
  deflate: Deflate,
  { maxPx = 4000, dpi: finest = 300 }: { maxPx?: number; dpi?: number } = {},
): SheetPng {
  const inches = Math.max(sheet.W, sheet.H) / MM_PER_INCH;
  const dpi = Math.max(30, Math.min(finest, Math.floor(maxPx / inches)));
  const { W, H, px } = raster(sheet, dpi / MM_PER_INCH);
  return { png: encodePng(px, W, H, deflate, dpi), dpi, W, H };
}
