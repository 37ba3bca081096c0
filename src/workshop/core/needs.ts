import type { Part } from './parts.js';

/**
 * If the gaps in a joint are smaller than this share of their designed size, they close while printing. "Fix model" has
 * the same limit, in fix_model.py.
 */
const TIGHT = 0.85;

/** The parts whose joints will print stuck. Scaling a part down makes the gaps in its joints smaller too. */
export const stuckJoints = (parts: readonly Part[]): Part[] =>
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
