import { expect, it } from 'vitest';
import { followEdges } from './edges.js';

const [W, H] = [900, 30];

/**
 * Returns the corrected mask at four points around a product's edge. The product fills the right half of the photo,
 * and its mask is blurred over 12 pixels.
 */
function edge(background: number, product: number): number[] {
  const photo = new Uint8ClampedArray(W * H * 4);
  const mask = new Uint8ClampedArray(W * H * 4);
  for (let i = 0; i < W * H; i++) {
    const x = i % W;
    photo.fill(x < W / 2 ? background : product, i * 4, i * 4 + 3);
    mask[i * 4 + 3] = (255 * (x + 0.5 - W / 2 + 6)) / 12;
  }
  const out = followEdges(mask, photo, W, H);
  return [-20, -3, 2, 20].map((x) => out[((H / 2) * W + W / 2 + x) * 4 + 3]);
}

it('sharpens a blurred mask along an edge in the photo, but not where product and background look alike', () => {
  const [outside, before, after, inside] = edge(200, 60);
  expect({ outside, inside }).toEqual({ outside: 0, inside: 255 });
  const [, blurredBefore, blurredAfter] = edge(240, 240);
  expect({ blurredBefore, blurredAfter }).toEqual({ blurredBefore: 74, blurredAfter: 181 });
  expect(before).toBeLessThan(blurredBefore - 10);
  expect(after).toBeGreaterThan(blurredAfter + 10);
});
