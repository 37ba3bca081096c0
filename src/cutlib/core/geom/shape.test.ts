import { describe, expect, it } from 'vitest';
import * as G from '../geom.js';

const square = (x: number, y: number, side: number): G.Shape => G.rect(x, y, side, side);
const size = (s: G.Shape): number[] => [G.bbox(s).w, G.bbox(s).h];

describe('shapes', () => {
  it('have whole micrometers as coordinates, and no repeated points', () => {
    const pts = [
      [0.0005, -0.0005],
      [0.0005, -0.0005],
      [1, 0],
      [1, 1],
      [0.0005, 0],
    ] as const;
    expect(G.ring(pts)).toEqual([
      { X: 1, Y: 0 },
      { X: 1000, Y: 0 },
      { X: 1000, Y: 1000 },
    ]);
  });

  it('are merged if they overlap, but not if they only touch at a corner', () => {
    expect(G.union(square(0, 0, 10), undefined, square(5, 5, 10))).toHaveLength(1);
    expect(G.union(square(0, 0, 10), square(10, 10, 10))).toHaveLength(2);
    expect(G.union()).toEqual([]);
  });

  it('can be subtracted, intersected and excluded', () => {
    const [a, b] = [square(0, 0, 10), square(5, 0, 10)];
    expect([G.diff(a, b), G.inter(a, b), G.xor(a, b)].map(G.area)).toEqual([50, 50, 100]);
    const framed = G.diff(a, square(3, 3, 4));
    expect(G.area(framed)).toBe(84);
    expect(G.bbox([])).toMatchObject({ w: 0, cx: 0, empty: true });
  });

  it('grow and shrink with each kind of corner', () => {
    const s = square(0, 0, 10);
    expect(size(G.offset(s, 2))).toEqual([14, 14]);
    expect(G.area(G.offset(s, 2, 'miter'))).toBe(196);
    const round = 100 + 4 * 20 + Math.PI * 4;
    expect(G.area(G.offset(s, 2))).toBeCloseTo(round, 0);
    expect(G.area(G.offset(s, 2, 'square'))).toBeLessThan(196);
    expect(G.offset(s, -5.1)).toEqual([]);
    // A hole gets smaller as its piece grows.
    expect(G.area(G.offset(G.diff(s, square(3, 3, 4)), 1, 'miter'))).toBe(144 - 4);
  });

  it('can be drawn as lines', () => {
    const line = [
      [0, 0],
      [10, 0],
    ] as const;
    expect(size(G.stroke(line, 2))).toEqual([expect.closeTo(12, 1), 2]);
    expect(size(G.stroke(line, 2, { cap: 'butt' }))).toEqual([10, 2]);
    expect(G.stroke([line[0], line[0]], 2)).toEqual([]);
    const closed = G.stroke([...line, [10, 10], [0, 10]], 2, { closed: true, join: 'miter' });
    expect(G.area(closed)).toBe(144 - 64);
  });

  it('rotate clockwise on screen, and stay valid when mirrored', () => {
    const bar = G.rect(0, -1, 10, 2);
    expect(G.bbox(G.rotate(bar, 90))).toMatchObject({ x: -1, y: 0, w: 2, h: 10 });
    const framed = G.diff(square(0, 0, 10), square(1, 1, 4));
    for (const turned of [G.scale(framed, -1, 0, 0, 1), G.mirror(framed), G.mirrorY(framed)]) {
      // The hole only survives another union if the outlines run the right way.
      expect(G.area(G.union(turned))).toBe(84);
    }
    expect(G.bbox(G.mirror(square(1, 1, 4), 10)).x).toBe(15);
  });

  it('fit into a box', () => {
    const s = G.rect(3, 4, 20, 10);
    expect(G.bbox(G.fit(s, 0, 0, 40, 40))).toMatchObject({ x: 0, y: 10, w: 40, h: 20 });
    const small = G.fit(s, 0, 0, 40, 40, { grow: false, ax: 1, ay: 0 });
    expect(G.bbox(small)).toMatchObject({ x: 20, y: 0, w: 20 });
  });

  it('list an island before the piece that surrounds it', () => {
    const ring = G.diff(G.circle(0, 0, 10), G.circle(0, 0, 6));
    const found = G.pieces(G.union(ring, G.circle(0, 0, 2)));
    expect(found.map((piece) => piece.length)).toEqual([1, 2]);
  });

  it('lose their specks, with everything inside them', () => {
    const side = Math.sqrt(0.4);
    const speckled = G.union(G.diff(square(0, 0, 10), square(4, 4, side)), square(20, 0, side));
    expect(G.despeck(speckled, 0.5)).toHaveLength(1);
    expect(G.area(G.despeck(speckled, 0.5))).toBe(100);
    expect(G.despeck(speckled, 0.3)).toHaveLength(3);
  });
});
