import type { Part } from './parts.js';

/** Gaps smaller than this share of their design close while they print. "Fix model" says it, too. */
const TIGHT = 0.85;

/** Whose pieces no longer come free of each other: made smaller by hand, they have smaller gaps, too. */
export const stuck = (parts: readonly Part[]): Part[] =>
  parts.filter(
    ({ record: { moves }, matrix: m }) =>
      moves &&
      [0, 1, 2].some((axis) => Number(moves) * Math.hypot(m[axis], m[4 + axis], m[8 + axis]) < TIGHT),
  );

export function triangles({ matrix: m, surface: { places, tris } }: Part): Float32Array {
  const f = new Float32Array(3 * tris.length);
  tris.forEach((point, corner) => {
    const [x, y, z] = [places[3 * point], places[3 * point + 1], places[3 * point + 2]];
    for (let i = 0; i < 3; i++)
      f[3 * corner + i] = m[4 * i] * x + m[4 * i + 1] * y + m[4 * i + 2] * z + m[4 * i + 3];
  });
  return f;
}
