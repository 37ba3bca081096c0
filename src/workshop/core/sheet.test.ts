import { expect, test } from 'vitest';
import { isSheet, hasOpenEdges } from './sheet.js';

const N = 24;
/** A surface of N by N squares. */
function net(at: (u: number, v: number) => [number, number, number]) {
  const places: number[] = [];
  const tris: number[] = [];
  for (let i = 0; i <= N; i++) for (let j = 0; j <= N; j++) places.push(...at(i / N, j / N));
  for (let i = 0; i < N; i++)
    for (let j = 0; j < N; j++) {
      const a = i * (N + 1) + j;
      tris.push(a, a + N + 1, a + 1, a + 1, a + N + 1, a + N + 2);
    }
  return { places: Float32Array.from(places), tris: Uint32Array.from(tris) };
}
const cube = {
  places: Float32Array.from([0, 0, 0, 9, 0, 0, 9, 9, 0, 0, 9, 0, 0, 0, 9, 9, 0, 9, 9, 9, 9, 0, 9, 9]),
  tris: Uint32Array.from([
    0, 3, 2, 0, 2, 1, 4, 5, 6, 4, 6, 7, 0, 1, 5, 0, 5, 4, 1, 2, 6, 1, 6, 5, 2, 3, 7, 2, 7, 6, 3, 0, 4, 3, 4,
    7,
  ]),
};

test.each([
  ['a flat sheet', true, net((u, v) => [50 * u, 50 * v, 0])],
  ['a waving flag', true, net((u, v) => [50 * u, 8 * Math.sin(7 * u), 30 * v])],
  ['a gutter', true, net((u, v) => [20 * Math.cos(Math.PI * u), 60 * v, 20 * Math.sin(Math.PI * u)])],
  ['a box', false, cube],
  ['a box without its lid', false, { ...cube, tris: cube.tris.filter((_, i) => i < 6 || i > 11) }],
])('%s is a sheet: %s', (_, sheet, surface) => {
  expect(isSheet(surface)).toBe(sheet);
});

test('a box without its lid has open edges, and a whole box has none', () => {
  expect(hasOpenEdges(cube)).toBe(false);
  expect(hasOpenEdges({ ...cube, tris: cube.tris.slice(3) })).toBe(true);
});
