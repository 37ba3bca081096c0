import { beforeAll, describe, expect, it } from 'vitest';
import { readFonts } from '../back/fonts.js';
import { kit } from './helpers.js';
import { setFontBytes, width } from './text.js';

const { G, fit, arcFit, backing, joined, joinAll, stakes, onStakes, grid, notes } = kit;
beforeAll(() => setFontBytes(readFonts()));

describe('the template helpers', () => {
  it('record the height of fitted text, but nothing for missing text', () => {
    notes.length = 0;
    expect(fit('日本', 'bebas', 0, 0, 50, 10)).toEqual([]);
    fit('I\nI', 'bebas', 0, 0, 50, 10);
    expect(notes).toMatchObject([{ fitted: { h: expect.closeTo(10, 1), font: 'bebas' } }]);
  });

  it('shrink text on an arc only if it is too long', () => {
    const long = 'A very long line of words';
    const height = (deg: number): number => G.bbox(arcFit(long, 'bebas', 0, 0, 82, 20, deg)).w;
    const room = (150 * Math.PI * 82) / 180;
    expect(width(long.toUpperCase(), 'bebas', 20, 0.04)).toBeLessThan(room);
    expect(height(150)).toBe(height(360));
    expect(height(40)).toBeLessThan(2 * 85 * Math.sin((20 * Math.PI) / 180) + 5);
  });

  it('connect loose pieces', () => {
    const discs = G.union(G.circle(0, 0, 5), G.circle(20, 0, 5), G.circle(20, 30, 5));
    expect(joined(discs)).toBe(false);
    expect(joined(joinAll(discs))).toBe(true);
    const disc = G.circle(0, 0, 5);
    expect(joinAll(disc)).toEqual(disc);
    // Squares that touch in a corner have no direction between them.
    expect(joined(joinAll(G.union(G.rect(0, 0, 5, 5), G.rect(5, 5, 5, 5))))).toBe(true);
  });

  it('draw a backing without holes', () => {
    const frames = G.union(kit.hangRing(0, 0, 5, 2), kit.hangRing(16, 0, 5, 2));
    expect(backing(frames, 0.5)).toHaveLength(2);
    expect(backing(frames, 0.5, 1)).toHaveLength(1);
  });

  it('put a design on pointed stakes, in one piece', () => {
    const bar = G.rect(-50, 0, 100, 20);
    const [left, right] = G.pieces(stakes(bar)).map((piece) => G.bbox(piece));
    expect(left.cx + right.cx).toBe(0);
    expect(Math.abs(left.cx)).toBe(28);
    expect(left).toMatchObject({ w: 6, y: 14, y1: 90 });
    const arch = G.union(G.rect(-50, 0, 100, 4), G.rect(-3, 0, 6, 40));
    const standing = onStakes(arch);
    expect(joined(standing)).toBe(true);
    expect(G.bbox(standing).y1).toBe(110);
    // A low part next to a high one: each stake reaches the part above it.
    const steps = G.union(G.rect(-50, 0, 50, 20), G.rect(0, 0, 50, 60));
    expect(G.pieces(stakes(steps)).map((piece) => G.bbox(piece).y)).toEqual([14, 54]);
    // Letters that barely touch would break off, so they need a wider connection.
    const touching = G.union(G.rect(0, 0, 40, 20), G.rect(39.5, -15, 30, 15.5));
    expect(joined(G.offset(onStakes(touching, { n: 1 }), -1))).toBe(true);
  });

  it('arrange shapes in rows', () => {
    const laid = grid([G.rect(0, 0, 10, 10), G.rect(0, 0, 20, 5), G.rect(0, 0, 4, 4)], 2);
    expect(laid.map((s) => [G.bbox(s).x, G.bbox(s).y])).toEqual([
      [5, 0],
      [24, 2.5],
      [8, 17],
    ]);
  });
});
