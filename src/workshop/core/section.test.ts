import { expect, test } from 'vitest';
import type { ScenePart, Vec } from '../../editor/core/contract.js';
import type { Part } from './parts.js';
import { fitOn } from './printers.js';
import { sectionOf, things } from './section.js';

/** A box of triangles with its lowest corner at `at`. */
function box(id: string, at: Vec, size: Vec, more: Partial<ScenePart> = {}): Part {
  const places = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((c) => size.map((s, i) => (c & (1 << i) ? s : 0)));
  const quads = [0, 1, 3, 2, 4, 6, 7, 5, 0, 4, 5, 1, 2, 3, 7, 6, 0, 2, 6, 4, 1, 5, 7, 3];
  const tris = [0, 4, 8, 12, 16, 20].flatMap((q) => [0, 1, 2, 0, 2, 3].map((i) => quads[q + i]));
  const high = at.map((v, i) => v + size[i]) as unknown as Vec;
  return {
    id,
    matrix: [1, 0, 0, at[0], 0, 1, 0, at[1], 0, 0, 1, at[2], 0, 0, 0, 1],
    surface: {
      places: new Float32Array(places),
      tris: new Uint32Array(tris),
      colors: new Uint16Array(12),
      looks: [{ color: '#ffffff' }],
    },
    record: { id, name: id, kind: 'mesh', faces: 6, points: 8, low: at, high, colors: ['#ffffff'], ...more },
  };
}

test('a cut shows its line on the surface and how large both pieces get', () => {
  const { lines, low, high } = sectionOf([box('a', [5, 0, 0], [20, 10, 30])], {
    at: [0, 0, 12],
    normal: [0, 0, 1],
  });
  expect(low).toEqual({ low: [5, 0, 0], high: [25, 10, 12] });
  expect(high).toEqual({ low: [5, 0, 12], high: [25, 10, 30] });
  let long = 0;
  for (let i = 0; i < lines.length; i += 6)
    long += Math.hypot(...[0, 1, 2].map((k) => lines[i + k] - lines[i + 3 + k]));
  expect(long).toBeCloseTo(60);
});

test('what touches is printed as one thing; pieces and hole blocks are not taken in again', () => {
  const parts = [
    box('roof', [0, 0, 30], [10, 10, 5]),
    box('tower', [0, 0, 0], [10, 10, 30]),
    box('hole', [0, 0, 0], [5, 5, 5], { kind: 'hole' }),
    box('far', [50, 0, 0], [10, 10, 10]),
    box('half 1', [80, 0, 0], [10, 10, 10], { piece: true }),
    box('half 2', [80, 0, 10], [10, 10, 10], { piece: true }),
  ];
  expect(things(parts).map((thing) => thing.map(({ id }) => id))).toEqual([
    ['tower', 'roof'],
    ['far'],
    ['half 1'],
    ['half 2'],
  ]);
});

test.each<[string, Vec, Vec, object]>([
  ['44 mm too tall', [215, 172, 300], [256, 256, 256], { pieces: 2, over: { side: 2, mm: 44 } }],
  ['fits when it is turned', [200, 240, 20], [250, 210, 220], { pieces: 1, bed: [210, 250, 220] }],
  ['pegs take room too', [510, 10, 10], [256, 256, 256], { pieces: 3 }],
])('%s', (_what, size, bed, fit) => {
  expect(fitOn(bed, [{ low: [0, 0, 0], high: size }])).toMatchObject(fit);
});
