import { fillPolys } from '../../cutlib/core/cut2d/fill.js';
import type { ColourLayer, CutLine } from './files.js';
import { flattenSub, mapSub, type SubPath } from './shapes.js';

/** Paints the layers for the PNG and the preview. */

/**
 * Converts outlines to polygons in picture pixels. `k` is the scale, and (ox, oy) becomes the picture's top left
 * corner.
 */
export function polygons(
  subs: readonly SubPath[],
  k: number,
  ox: number,
  oy: number,
  tol: number,
): number[][] {
  return subs.map((sub) =>
    flattenSub(
      mapSub(sub, (x, y) => [(x - ox) * k, (y - oy) * k]),
      tol,
    ),
  );
}

/**
 * Returns four sums per pixel: red, green and blue, weighted by how much of the pixel each shape covers, and the
 * covered share itself. Where shapes meet, their shares add up to a whole pixel, so that no seam shows.
 */
export function paint(
  layers: readonly Pick<ColourLayer, 'rgb' | 'subs'>[],
  W: number,
  H: number,
  k: number,
  ox: number,
  oy: number,
  tol: number,
): Float32Array {
  const sums = new Float32Array(W * H * 4);
  for (const { rgb, subs } of layers)
    fillPolys(polygons(subs, k, ox, oy, tol), W, H, (pixel, part) => {
      const i = pixel * 4;
      sums[i] += rgb[0] * part;
      sums[i + 1] += rgb[1] * part;
      sums[i + 2] += rgb[2] * part;
      sums[i + 3] += part;
    });
  return sums;
}

/** Returns how much of each pixel a line along the polygons covers. The line reaches `hw` pixels to either side. */
export function strokePolys(
  polys: readonly ArrayLike<number>[],
  W: number,
  H: number,
  hw: number,
): Float32Array {
  const out = new Float32Array(W * H);
  for (const points of polys)
    for (let i = 0, n = points.length; i < n; i += 2) {
      const [x0, y0, x1, y1] = [points[i], points[i + 1], points[(i + 2) % n], points[(i + 3) % n]];
      const [dx, dy] = [x1 - x0, y1 - y0];
      const length2 = dx * dx + dy * dy || 1;
      const reach = hw + 1;
      const right = Math.min(W - 1, Math.ceil(Math.max(x0, x1) + reach));
      const bottom = Math.min(H - 1, Math.ceil(Math.max(y0, y1) + reach));
      for (let y = Math.max(0, Math.floor(Math.min(y0, y1) - reach)); y <= bottom; y++)
        for (let x = Math.max(0, Math.floor(Math.min(x0, x1) - reach)); x <= right; x++) {
          const [px, py] = [x + 0.5 - x0, y + 0.5 - y0];
          const t = Math.min(1, Math.max(0, (px * dx + py * dy) / length2));
          const part = Math.min(1, hw + 0.5 - Math.hypot(px - t * dx, py - t * dy));
          if (part > out[y * W + x]) out[y * W + x] = part;
        }
    }
  return out;
}

/** Returns how much of each pixel lies inside the cut line. */
function insideOf(cut: CutLine, W: number, H: number, k: number, ox: number, tol: number): Float32Array {
  const inside = new Float32Array(W * H);
  fillPolys(polygons(cut.subs, k, ox, ox, tol), W, H, (pixel, part) => (inside[pixel] = part));
  return inside;
}

/**
 * Returns the design as RGBA pixels with straight alpha, transparent around it. A sticker is white up to its cut
 * line.
 */
export function printPixels(
  layers: readonly ColourLayer[],
  cut: CutLine | null,
  W: number,
  H: number,
  k: number,
): Uint8Array {
  const sums = paint(layers, W, H, k, 0, 0, 0.25);
  const inside = cut && insideOf(cut, W, H, k, 0, 0.25);
  const out = new Uint8Array(W * H * 4);
  for (let pixel = 0, i = 0; i < out.length; pixel++, i += 4) {
    const sum = sums[i + 3];
    const a = Math.min(1, sum);
    const under = (inside ? inside[pixel] : 0) * (1 - a);
    const alpha = a + under;
    if (alpha === 0) continue;
    for (let c = 0; c < 3; c++) {
      const color = a > 0 ? sums[i + c] / sum : 255;
      out[i + c] = Math.round((color * a + 255 * under) / alpha);
    }
    out[i + 3] = Math.round(255 * alpha);
  }
  return out;
}

const MARGIN = 24;
const SQUARE = 16;
const CHECKED = [237, 240, 245];
const CUT = [230, 0, 190];

/** Returns the design on a checkerboard, which shows the owner what is transparent. */
export function previewPixels(
  layers: readonly ColourLayer[],
  cut: CutLine | null,
  sheetW: number,
  sheetH: number,
  longest: number,
): { W: number; H: number; rgba: Uint8Array } {
  const k = (longest - 2 * MARGIN) / Math.max(sheetW, sheetH);
  const [W, H] = [sheetW, sheetH].map((side) => Math.round(side * k) + 2 * MARGIN);
  const origin = -MARGIN / k;
  const sums = paint(layers, W, H, k, origin, origin, 0.3);
  const inside = cut && insideOf(cut, W, H, k, origin, 0.3);
  const line = cut && strokePolys(polygons(cut.subs, k, origin, origin, 0.3), W, H, 1.3);
  const rgba = new Uint8Array(W * H * 4);
  for (let y = 0, i = 0; y < H; y++)
    for (let x = 0; x < W; x++, i += 4) {
      const odd = (Math.floor(x / SQUARE) + Math.floor(y / SQUARE)) % 2;
      const sum = sums[i + 3];
      const painted = Math.min(1, sum);
      const white = inside ? inside[i / 4] : 0;
      const edge = line ? line[i / 4] : 0;
      for (let c = 0; c < 3; c++) {
        let value = CHECKED[c] * (odd ? 0.975 : 1);
        value += (255 - value) * white;
        if (painted > 0) value += (sums[i + c] / sum - value) * painted;
        rgba[i + c] = Math.round(value + (CUT[c] - value) * edge);
      }
      rgba[i + 3] = 255;
    }
  return { W, H, rgba };
}
