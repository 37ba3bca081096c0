import { describe, expect, it } from 'vitest';
import { env, mainTracer } from '../fixtures/env.js';
import type { Rgb } from './color.js';
import { BG } from './labels.js';
import { DETAIL } from './options.js';
import { rng } from './quantize.js';
import { flattenSub, polyArea } from './shapes.js';
import { imagetracerTrace, nearestLabel, vtracerTrace } from './tracers.js';

const cfg = { ...DETAIL.normal, speck: 0 };
const palette: Rgb[] = [
  [255, 0, 0],
  [0, 0, 0],
  [255, 0, 255],
  [240, 240, 240],
];

/** Returns a label raster of random blobs with stray pixels all over them. */
function noisyMap(seed: number, side: number): Uint8Array {
  const random = rng(seed);
  const seeds = Array.from({ length: 9 }, () => [random() * side, random() * side, Math.floor(random() * 5)]);
  return Uint8Array.from({ length: side * side }, (_, i) => {
    const [x, y] = [i % side, Math.floor(i / side)];
    if (Math.min(x, y, side - 1 - x, side - 1 - y) < 2) return BG;
    const far = seeds.map(([sx, sy]) => Math.hypot(sx - x, (sy - y) * 0.6));
    const label = random() < 0.04 ? Math.floor(random() * 5) : seeds[far.indexOf(Math.min(...far))][2];
    return label === 4 ? BG : label;
  });
}

describe('the main tracer', () => {
  it('leaves neither gaps nor overlaps between shapes, even in a noisy picture', () => {
    const side = 90;
    for (let seed = 1; seed <= 60; seed++) {
      const labels = noisyMap(seed, side);
      // With the background as one more color, the shapes have to cover the whole picture exactly.
      const whole = labels.map((label) => (label === BG ? 4 : label));
      const shapes = vtracerTrace(mainTracer(), whole, side, side, [...palette, [0, 255, 0]], cfg);
      let sum = 0;
      for (const { label, subs } of shapes) {
        const area = subs.reduce((total, sub) => total + polyArea(flattenSub(sub, 0.01)), 0);
        const pixels = whole.filter((other) => other === label).length;
        sum += Math.abs(area);
        expect(Math.abs(Math.abs(area) - pixels), `label ${label} of map ${seed}`).toBeLessThan(
          30 + pixels * 0.1,
        );
        for (const { pts } of subs)
          expect(
            pts.every((v) => v > -4 && v < side + 4),
            `stray handle in map ${seed}`,
          ).toBe(true);
      }
      expect(sum).toBeCloseTo(side * side, 0);
    }
  });

  it('draws a rounded rectangle with few curves and straight sides, and a triangle with exact corners', () => {
    const side = 400;
    const labels = Uint8Array.from({ length: side * side }, (_, i) => {
      const [x, y] = [(i % side) + 0.5, Math.floor(i / side) + 0.5];
      const plate =
        Math.hypot(Math.max(0, Math.abs(x - 200) - 120), Math.max(0, Math.abs(y - 100) - 20)) < 40;
      const triangle = y > 220.3 && y < 380 && Math.abs(x - 200) < (y - 220.3) * 0.9;
      return plate ? 0 : triangle ? 1 : BG;
    });
    const shapes = vtracerTrace(mainTracer(), labels, side, side, palette, cfg);
    const [plate, triangle] = [0, 1].map((label) => shapes.find((s) => s.label === label)!.subs);
    expect(plate).toHaveLength(1);
    expect((plate[0].pts.length - 2) / 6).toBeLessThanOrEqual(10);
    const top = flattenSub(plate[0], 0.01).filter((_, i, p) => i % 2 === 1 && Math.abs(p[i - 1] - 200) < 100);
    for (const y of top) expect(Math.min(Math.abs(y - 40), Math.abs(y - 160))).toBeLessThan(0.2);
    const corners = [200, 220.3, 200 - 159.7 * 0.9, 380, 200 + 159.7 * 0.9, 380];
    for (let i = 0; i < 6; i += 2) {
      const p = triangle[0].pts;
      const far = Array.from({ length: p.length / 2 }, (_, k) =>
        Math.hypot(p[2 * k] - corners[i], p[2 * k + 1] - corners[i + 1]),
      );
      expect(Math.min(...far)).toBeLessThan(0.8);
    }
  });
});

it('the fallback tracer returns the same colors and holes', () => {
  const labels = new Uint8Array(60 * 60).fill(BG);
  for (let y = 10; y < 50; y++)
    for (let x = 10; x < 50; x++) labels[y * 60 + x] = x >= 20 && x < 40 && y >= 20 && y < 40 ? BG : 2;
  const shapes = imagetracerTrace(env().imagetracer!, labels, 60, 60, palette, cfg);
  expect(shapes.map(({ label, subs }) => [label, subs.length])).toEqual([[2, 2]]);
});

it('a slightly wrong traced color belongs to the nearest palette color, and the key color to the background', () => {
  expect(nearestLabel([254, 1, 0], palette, [0, 255, 0])).toBe(0);
  expect(nearestLabel([0, 255, 0], palette, [0, 255, 0])).toBe(BG);
  expect(nearestLabel([10, 200, 10], palette, [0, 255, 0])).toBe(BG);
});
