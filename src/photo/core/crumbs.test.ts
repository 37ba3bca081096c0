import { expect, test } from 'vitest';
import { dropCrumbs } from './crumbs.js';
import { alphaBBox } from './photo_core.js';

test('crumbs beside the product are removed, but a small second part of it is kept', () => {
  const [w, h] = [400, 200];
  const mask = new Uint8ClampedArray(w * h);
  const fill = (x: number, y: number, side: number, alpha = 200) => {
    for (let row = y; row < y + side; row++) mask.fill(alpha, row * w + x, row * w + x + side);
  };
  fill(60, 20, 160);
  fill(240, 40, 4);
  fill(3, 3, 2);
  fill(10, 3, 5, 90);
  dropCrumbs(mask, w, h);
  expect(alphaBBox(mask, w, h)).toEqual({ x: 60, y: 20, w: 184, h: 160 });
});
