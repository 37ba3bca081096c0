/*
 * Checks the shared photo calculations through the one module that re-exports them. Many expected
 * values are exact, so a change in rounding makes a test fail. The tests can run in any order.
 * Those for half precision and tiles also convert values there and back, which shows that both
 * directions agree.
 */
import { expect, test } from 'vitest';
import * as core from './photo_core.js';

test('the same seed always gives the same noise', () => {
  expect(core.noise(0, 0, 7)).toBeCloseTo(0.0698896273970604, 15);
  expect(core.noise(-2.5, 3.25, 7)).toBeGreaterThanOrEqual(0);
});

const shipped = ['u2netp', 'birefnet-lite'];
test.each([
  [{ cores: 8, memGB: 16 }, 'auto', 'u2netp'],
  [{ cores: 8, memGB: 16, webgpu: true }, 'auto', 'birefnet-lite'],
  [{ cores: 8, memGB: 4, webgpu: true }, 'auto', 'u2netp'],
  [{}, 'best', 'birefnet-lite'],
])('a computer with %j and the quality "%s" gets the model %s', (device, wish, model) => {
  expect(core.pickCutoutModel(device, shipped, wish)).toBe(model);
});

test('the product is placed with its margin and room for the shadow', () => {
  // The 8% margin is 160 px and the shadow takes 4% of the height, 80 px, so 1600 px are left for
  // a height of 1000: scale 1.6. Centring gives y = 200, and the shadow lifts that by 40 px.
  expect(core.fitRect(500, 1000, 2000, 2000, 8, true)).toEqual({
    x: 600,
    y: 160,
    w: 800,
    h: 1600,
    scale: 1.6,
  });
  expect(core.fitRect(500, 1000, 2000, 2000, 8, false)).toEqual({
    x: 580,
    y: 160,
    w: 840,
    h: 1680,
    scale: 1.68,
  });
});

test('the product’s box is found in the alpha, grows and stays in the picture', () => {
  const rgba = new Uint8Array(4 * 3 * 4);
  expect(core.alphaBBox(rgba, 4, 3, 16, 4)).toBeNull();
  // The index is (row × width + column) × 4 + 3, so this is the alpha at x 2, y 1. 17 is just
  // above the threshold of 16.
  rgba[(1 * 4 + 2) * 4 + 3] = 17;
  rgba[(2 * 4 + 3) * 4 + 3] = 255;
  const box = core.alphaBBox(rgba, 4, 3, 16, 4)!;
  expect(box).toEqual({ x: 2, y: 1, w: 2, h: 2 });
  // The padding is 0.5 × 2 = 1 pixel per side, cut off at the right and bottom borders.
  expect(core.padBox(box, 4, 3, 0.5)).toEqual({ x: 1, y: 0, w: 3, h: 3 });
});

test('a flat model output gives an empty mask, and edges get firmer', () => {
  expect([...core.toMask([0.3, 0.3], 2, 'minmax')]).toEqual([0, 0]);
  expect([...core.toMask([-1, 0, 1], 3, 'minmax')]).toEqual([0, 128, 255]);
  // 15 is below 0.06 × 255 = 15.3 and 240 is above 239.7, so they become fully transparent and
  // fully solid.
  expect([...core.refineAlpha([15, 20, 30, 64, 128, 192, 230, 239, 240])]).toEqual([
    0, 0, 3, 31, 128, 225, 254, 255, 255,
  ]);
});

test.each([
  [1, 0x3c00],
  [-2, 0xc000],
  [65504, 0x7bff],
  [65520, 0x7c00],
  [NaN, 0x7e00],
  [-0, 0x8000],
  [2 ** -25, 0x0001],
  [2 ** -26, 0],
])('%d in half precision', (value, half) => {
  // 65520 lies halfway between 65504, the largest finite half, and the next step, so rounding up
  // carries into the exponent and gives infinity.
  expect(core.toHalf(value)).toBe(half);
});

test('half-precision values are converted back', () => {
  const values = [0.5, -3.140625, 6.103515625e-5, 5.960464477539063e-8, Infinity];
  expect([...core.floatArray(core.halfArray(values))]).toEqual(values);
});

test('tiles cover the picture, and pasting them gives it back without a seam', () => {
  const plan = core.tilePlan(600, 300);
  expect(plan).toHaveLength(6);
  expect(plan[2]).toMatchObject({ x: 512, w: 88, px: 502, pw: 98, ix: 10 });
  expect(plan[3]).toMatchObject({ y: 256, h: 44, py: 246, ph: 54, iy: 10 });

  const [w, h] = [37, 21];
  const picture = Uint8ClampedArray.from({ length: w * h * 4 }, (_, i) =>
    i % 4 === 3 ? 255 : (i * 7) % 256,
  );
  const pasted = new Uint8ClampedArray(picture.length);
  // 37 × 21 isn't a multiple of 16, so the last column and row of tiles are 5 pixels wide and
  // high.
  for (const tile of core.tilePlan(w, h, 16, 3))
    core.pasteTile(pasted, w, core.regionTensor(picture, w, tile.px, tile.py, tile.pw, tile.ph), tile, 1);
  expect(pasted).toEqual(picture);
});

test.each([
  [1600, 1200, 4, 36, true, undefined],
  [1600, 1600, 4, 36, false, 3.7],
  [4001, 100, 4, 1000, false, 49.9],
])('%i × %i at %i times within %i MP', (w, h, scale, limit, ok, fit) => {
  expect(core.enlargeTarget(w, h, scale, limit)).toMatchObject(ok ? { ok, ow: w * 4 } : { ok, fit });
});

test('the free memory limits the size of an enlarged picture', () => {
  expect([0, 100, 700, 2000, 9999].map(core.maxOutMP)).toEqual([4, 5, 38, 64, 64]);
});

test('a white backdrop is pure white, and an unknown color becomes a warm white', () => {
  expect([...core.backdrop('white', 1, 1)]).toEqual([255, 255, 255, 255]);
  expect(core.hexRgb('blue')).toEqual([243, 239, 232]);
  const wood = core.backdrop('wood', 40, 30);
  expect(wood[0]).toBeGreaterThan(wood[2] + 50);
  expect(core.backdrop('wood', 40, 30)).toEqual(wood);
});
