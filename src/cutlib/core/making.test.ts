import { beforeAll, describe, expect, it } from 'vitest';
import { readFonts } from '../back/fonts.js';
import * as G from './geom.js';
import { hold, leastOf, weak } from './making.js';
import { complete } from './fields.js';
import { get, load } from './library.js';
import { make, render } from './render.js';
import { setFontBytes } from './text.js';

beforeAll(() => setFontBytes(readFonts()));

const blade = leastOf('vinyl', 0);
const laser = leastOf('laser', 0);
const engraving = leastOf('laser', 1);
const pieces = (shape: G.Shape, wall: number): number => G.pieces(G.offset(shape, -wall / 2)).length;

describe('what is made', () => {
  it('hangs on no hair', () => {
    const hair = G.union(G.rect(0, 0, 5, 5), G.rect(4.95, 4.95, 5, 5));
    for (const least of [blade, laser]) expect(pieces(hold(hair, least).shape, 0.8 * least.wall)).toBe(1);
  });

  it('keeps its points, however large', () => {
    for (const size of [15, 600]) {
      const heart = G.heart(0, 0, size);
      expect(G.area(G.xor(hold(heart, blade).shape, heart))).toBeLessThan(0.01);
    }
  });

  it('keeps letters apart, and their insides open', () => {
    const bars = G.union(...[0, 0.7, 1.4].map((y) => G.rect(0, y, 10, 0.2)));
    expect(G.pieces(hold(bars, blade).shape)).toHaveLength(3);
    // Both neighbours of the middle one need the room between them, too.
    const tight = hold(bars, laser);
    expect(G.pieces(tight.shape)).toHaveLength(3);
    expect(tight.thin).toBe(true);
    const loop = hold(G.ringShape(0, 0, 0.6, 0.45), blade).shape;
    expect(G.bbox([loop[1]!]).w).toBeGreaterThan(0.6);
    expect(weak(loop, 0.85 * blade.wall)).toEqual([]);
  });

  it('is wider for a blade than for an engraving', () => {
    const line = G.rect(0, 0, 10, 0.3);
    expect(G.bbox(hold(line, blade).shape).h).toBeGreaterThan(0.4);
    expect(hold(line, engraving).shape).toEqual(line);
  });

  it.each(load().flatMap(({ id, min }) => (id.startsWith('ear-') ? [[id, min] as const] : [])))(
    '%s takes its ring at %d mm',
    (id, size) => {
      const rings = render(id, {}, { size }).layers[0]!.rings.filter(({ hole }) => hole);
      const widths = rings
        .map(({ pts }) => pts.map(([x]) => x))
        .map((xs) => Math.max(...xs) - Math.min(...xs));
      expect(widths.filter((w) => w > 1 && w < 1.3).length).toBeGreaterThanOrEqual(2);
    },
  );

  it.each(['key-name-script', 'key-bubble-name'])('%s: its name may be cut out and glued on', (id) => {
    const { build, fields, use, size } = get(id)!;
    const { made } = make(build(complete(fields, { font: 'great-vibes', name: 'Olivia' })), use, size);
    expect(weak(made[1]!.shape, 0.8 * laser.wall)).toEqual([]);
  });

  it('engraves an 8 with its holes', () => {
    const [, words] = render('key-dog-tag', { line1: '986', line2: '986 8689 B' }).layers;
    expect(words!.rings.filter(({ hole }) => hole)).toHaveLength(4 + 4 + 6 + 2);
  });
});
