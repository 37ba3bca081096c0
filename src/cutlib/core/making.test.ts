import { beforeAll, describe, expect, it } from 'vitest';
import { readFonts } from '../back/fonts.js';
import * as G from './geom.js';
import { widenThinParts, limitsOf, thinParts } from './making.js';
import { complete } from './fields.js';
import { get, load } from './library.js';
import { make, render } from './render.js';
import { setFontBytes } from './text.js';

beforeAll(() => setFontBytes(readFonts()));

const blade = limitsOf('vinyl', 0);
const laser = limitsOf('laser', 0);
const engraving = limitsOf('laser', 1);
const pieces = (shape: G.Shape, wall: number): number => G.pieces(G.offset(shape, -wall / 2)).length;

describe('a layer that is cut or engraved', () => {
  it('is widened where it is held by a hair', () => {
    const hair = G.union(G.rect(0, 0, 5, 5), G.rect(4.95, 4.95, 5, 5));
    for (const limits of [blade, laser])
      expect(pieces(widenThinParts(hair, limits).shape, 0.8 * limits.wall)).toBe(1);
  });

  it('keeps its tips at any size', () => {
    for (const size of [15, 600]) {
      const heart = G.heart(0, 0, size);
      expect(G.area(G.xor(widenThinParts(heart, blade).shape, heart))).toBeLessThan(0.01);
    }
  });

  it('keeps letters separate and their holes open', () => {
    const bars = G.union(...[0, 0.7, 1.4].map((y) => G.rect(0, y, 10, 0.2)));
    expect(G.pieces(widenThinParts(bars, blade).shape)).toHaveLength(3);
    // The middle bar can't be widened, because the gaps on both sides must stay open.
    const tight = widenThinParts(bars, laser);
    expect(G.pieces(tight.shape)).toHaveLength(3);
    expect(tight.thin).toBe(true);
    const loop = widenThinParts(G.ringShape(0, 0, 0.6, 0.45), blade).shape;
    expect(G.bbox([loop[1]!]).w).toBeGreaterThan(0.6);
    expect(thinParts(loop, 0.85 * blade.wall)).toEqual([]);
  });

  it('has wider lines for a blade than for engraving', () => {
    const line = G.rect(0, 0, 10, 0.3);
    expect(G.bbox(widenThinParts(line, blade).shape).h).toBeGreaterThan(0.4);
    expect(widenThinParts(line, engraving).shape).toEqual(line);
  });

  it.each(load().flatMap(({ id, min }) => (id.startsWith('ear-') ? [[id, min] as const] : [])))(
    '%s has holes that fit its rings at %d mm',
    (id, size) => {
      const rings = render(id, {}, { size }).layers[0]!.rings.filter(({ hole }) => hole);
      const widths = rings
        .map(({ pts }) => pts.map(([x]) => x))
        .map((xs) => Math.max(...xs) - Math.min(...xs));
      expect(widths.filter((w) => w > 1 && w < 1.3).length).toBeGreaterThanOrEqual(2);
    },
  );

  it.each(['key-name-script', 'key-bubble-name'])('%s: the name is wide enough to be cut out', (id) => {
    const { build, fields, use, size } = get(id)!;
    const { made } = make(build(complete(fields, { font: 'great-vibes', name: 'Olivia' })), use, size);
    expect(thinParts(made[1]!.shape, 0.8 * laser.wall)).toEqual([]);
  });

  it('keeps the holes of an engraved 8', () => {
    const [, words] = render('key-dog-tag', { line1: '986', line2: '986 8689 B' }).layers;
    expect(words!.rings.filter(({ hole }) => hole)).toHaveLength(4 + 4 + 6 + 2);
  });
});
