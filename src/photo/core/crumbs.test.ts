import { expect, test } from 'vitest';
import { dropCrumbs } from './crumbs.js';
import { alphaBBox } from './photo_core.js';

test('crumbs beside the product go, its second part stays', () => {
  const [w, h] = [200, 100];
  const mask = new Uint8ClampedArray(w * h);
  const fill = (x: number, y: number, side: number) => {
    for (let row = y; row < y + side; row++) mask.fill(200, row * w + x, row * w + x + side);
  };
  fill(60, 20, 60);
  fill(140, 40, 10);
  fill(3, 3, 2);
  dropCrumbs(mask, w, h);
  expect(alphaBBox(mask, w, h)).toEqual({ x: 60, y: 20, w: 90, h: 60 });
});
