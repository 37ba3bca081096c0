import { describe, expect, it } from 'vitest';
import * as G from '../geom.js';

describe('curves', () => {
  it('have as many points as their size needs', () => {
    expect([1, 10, 100].map((r) => G.segsFor(r))).toEqual([16, 50, 158]);
    const quarter = G.arcPts(0, 0, 10, 0, 90);
    expect(quarter).toHaveLength(14);
    expect(quarter[13][1]).toBeCloseTo(10);
    expect(G.circle(0, 0, 0.01)[0]).toHaveLength(8);
    expect(G.bez([1, 1], [1, 1], [1, 1], [1, 1])).toHaveLength(2);
    expect(G.bez([0, 0], [1e6, 0], [0, 1e6], [1e6, 1e6])).toHaveLength(201);
  });

  it('stay within 0.02 mm of the true circle', () => {
    const farthest = G.circle(0, 0, 40)[0].map((p, i, all) => {
      const next = all[(i + 1) % all.length];
      return 40 - Math.hypot(p.X + next.X, p.Y + next.Y) / 2 / G.K;
    });
    expect(Math.max(...farthest)).toBeLessThan(0.021);
  });

  it('pass through their points', () => {
    const pts = [
      [0, 0],
      [10, 0],
      [10, 10],
    ] as const;
    expect(G.smoothPts(pts)).toEqual(expect.arrayContaining([...pts]));
    expect(G.smoothPts(pts, false).at(-1)).toEqual([10, 10]);
  });
});

describe('figures', () => {
  it('have the requested size', () => {
    expect(G.area(G.rect(0, 0, 10, 4, 9))).toBeCloseTo(24 + Math.PI * 4, 0);
    expect(G.rect(0, 0, 0, 5)).toEqual([]);
    expect(G.bbox(G.star(0, 0, 10, 4)).y).toBe(-10);
    const heart = G.heart(0, 0, 30);
    expect(G.bbox(heart)).toMatchObject({ w: 30, cx: 0 });
    const lowest = heart[0].reduce((low, p) => (p.Y > low.Y ? p : low));
    expect(Math.abs(lowest.X)).toBeLessThanOrEqual(1);
    expect(G.bbox(G.drop(0, 0, 20, 40))).toMatchObject({ x: -10, y: -20, w: 20, h: expect.closeTo(40, 1) });
  });
});

describe('path data', () => {
  const same = (a: string, b: string): void => expect(G.xor(G.path(a), G.path(b))).toEqual([]);

  it.each([
    ['M0 0 L10 0 L10 10 Z', 'm0 0 l10 0 0 10z'],
    ['M1 1H10V10-5', 'M1 1 L10 1 L10 10 L10 -5'],
    ['M0,0C0,10 10,10 10,0S20-10 20 0L20 20', 'M0 0C0 10 10 10 10 0C10-10 20-10 20 0L20 20'],
    ['M0 0Q5 10 10 0T20 0L20 20', 'M0 0Q5 10 10 0Q15-10 20 0L20 20'],
    // After a Z, the next ring starts where the last one did. Numbers without a command are ignored.
    ['M5 5h4v4z l0 4 4 0', 'M5 5h4v4z M5 5 l0 4 4 0'],
    ['M0 0h10v10z 7 7 7', 'M0 0h10v10z'],
  ])('reads %s like %s', same);

  it('reads arcs', () => {
    const half = G.path('M0 0A5 5 0 0 1 10 0Z');
    expect(G.area(half)).toBeCloseTo((Math.PI * 25) / 2, 0);
    expect(G.bbox(half)).toMatchObject({ y: -5, h: 5 });
    expect(G.area(G.path('M5 0A5 5 0 1 0 0 5L0 0Z'))).toBeCloseTo((Math.PI * 25 * 3) / 4, 0);
    same('M0 0A3 3 0 0 1 0 0L10 0 10 10Z', 'M0 0L10 0 10 10Z');
  });

  it('supports both fill rules, and moves, scales and rotates the drawing', () => {
    const d = 'M0 0 H10 V10 H0 Z M2 2 H8 V8 H2 Z';
    expect(G.area(G.path(d))).toBe(100);
    expect(G.area(G.path(d, { evenodd: true }))).toBe(64);
    expect(G.bbox(G.path(d, { x: 5, k: 2, rot: 90 }))).toMatchObject({ x: -15, y: 0, w: 20 });
  });
});
