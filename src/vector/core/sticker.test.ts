import { expect, it } from 'vitest';
import { BG } from './labels.js';
import { edt, pieces, stickerMask } from './sticker.js';

/** Returns a label raster with a few rectangles on the background. */
function design(w: number, h: number, ...boxes: [x: number, y: number, w: number, h: number][]): Uint8Array {
  const labels = new Uint8Array(w * h).fill(BG);
  for (const [left, top, width, height] of boxes)
    for (let y = top; y < top + height; y++) labels.fill(0, y * w + left, y * w + left + width);
  return labels;
}

it('distances to the nearest set pixel are exact', () => {
  const [w, h] = [23, 17];
  const set = [5, 60, 61, 200, 388];
  const mask = new Uint8Array(w * h);
  for (const pixel of set) mask[pixel] = 1;
  const true2 = Array.from(mask, (_, i) =>
    Math.min(...set.map((s) => ((s % w) - (i % w)) ** 2 + (Math.floor(s / w) - Math.floor(i / w)) ** 2)),
  );
  expect([...edt(mask, w, h)]).toEqual(true2);
  expect(edt(new Uint8Array(6), 3, 2).every((d) => d >= 1e19)).toBe(true);
});

it('two shapes 30 mm apart are joined by one bar as wide as the space around them', () => {
  const [w, h, perMm] = [330, 120, 4];
  const mask = stickerMask(design(w, h, [40, 40, 60, 40], [220, 40, 60, 40]), w, h, 3 * perMm, perMm);
  expect(pieces(mask, w, h).count).toBe(1);
  const middle = Array.from({ length: h }, (_, y) => mask[y * w + 160]).reduce((sum, set) => sum + set, 0);
  expect(middle).toBeGreaterThanOrEqual(3 * perMm);
  expect(middle).toBeLessThanOrEqual(3 * perMm + 1);
});

it('the hole of a letter O is filled, and letters close to each other are joined without a bar', () => {
  const labels = design(200, 100, [30, 30, 40, 40], [74, 30, 40, 40]);
  for (let y = 40; y < 60; y++) labels.fill(BG, y * 200 + 40, y * 200 + 60);
  const mask = stickerMask(labels, 200, 100, 12, 4);
  expect(mask[50 * 200 + 50]).toBe(1);
  expect(mask[50 * 200 + 72]).toBe(1);
  expect(mask[50 * 200 + 15]).toBe(0);
});

it('many pieces are all joined into one', () => {
  const dots = Array.from({ length: 64 }, (_, i): [number, number, number, number] => [
    20 + 40 * (i % 8),
    20 + 40 * Math.floor(i / 8),
    4,
    4,
  ]);
  expect(pieces(stickerMask(design(330, 330, ...dots), 330, 330, 2, 4), 330, 330).count).toBe(1);
});
