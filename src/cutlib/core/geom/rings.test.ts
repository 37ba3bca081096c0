import { describe, expect, it } from 'vitest';
import { readFonts } from '../../back/fonts.js';
import { crossings } from '../crossings.js';
import * as G from '../geom.js';
import { fitText, setFontBytes } from '../text.js';

setFontBytes(readFonts());

describe('the outlines that are cut', () => {
  it('lie on the 0.01 mm grid, moved and scaled', () => {
    const s = G.rect(0.001, 0.001, 10.003, 10.003);
    expect(G.bbox(G.fromRings(G.toRings(s).map((r) => r.pts)))).toMatchObject({ x: 0, x1: 10 });
    const [ring] = G.toRings(s, 0.3, 0.5, 1, 2);
    expect(ring.pts).toContainEqual([1, 2]);
    expect(ring.pts).toContainEqual([6, 7]);
  });

  it('leave out specks, and list each outline before those inside it', () => {
    const side = Math.sqrt(0.29);
    const frame = G.diff(G.rect(0, 0, 20, 20), G.rect(2, 2, 10, 10), G.rect(15, 15, side, side));
    const rings = G.toRings(G.union(frame, G.rect(4, 4, 2, 2), G.rect(30, 0, side, side)));
    expect(rings.map((r) => r.hole)).toEqual([false, true, false]);
    expect(rings.map((r) => Math.min(...r.pts.map(([x]) => x)))).toEqual([0, 2, 4]);
  });

  // In each of these, a single union leaves overlapping edges.
  it.each([
    ['ÆTHELWYNNE & ZOË', 'luckiest-guy', 0, [30, 57]],
    ['KJÆRLIGHET', 'luckiest-guy', 0, [12, 18, 30]],
    ['Quinn & Jürgen', 'permanent-marker', 1.2, [12, 30, 44]],
  ])('never cross: %s in %s', (words, font, line, widths) => {
    const filled = fitText(words, font, 0, 0, 100, 40);
    const s = line ? G.diff(G.offset(filled, 0.3 + line), G.offset(filled, 0.3)) : filled;
    for (const width of widths) {
      const rings = G.toRings(s, 0.3, width / 100, 1, 1);
      expect(rings.length).toBeGreaterThan(5);
      expect(crossings(rings.map((r) => r.pts))).toEqual([]);
    }
  });
});
