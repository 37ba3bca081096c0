import type { Matrix, Vec } from '../../editor/core/contract.js';

/** The identity matrix. Like all matrices here, it is row-major. */
export const IDENTITY: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/**
 * Whether a matrix has shear, as after making a rotated part wider. The engine keeps only a position, a rotation and a
 * size for each part.
 */
export function hasShear(m: Matrix): boolean {
  const column = (i: number) => [m[i], m[4 + i], m[8 + i]];
  const dot = (a: number[], b: number[]) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
  return [
    [0, 1],
    [1, 2],
    [0, 2],
  ].some(([i, j]) => {
    const [a, b] = [column(i), column(j)];
    return Math.abs(dot(a, b)) > 1e-4 * Math.sqrt(dot(a, a) * dot(b, b));
  });
}

/** Whether a part has the same size and rotation as before. */
export const isOnlyMoved = (before: Matrix, now: Matrix): boolean =>
  now.every((v, i) => i % 4 === 3 || Math.abs(v - before[i]) < 1e-6);

/** Whether a different side of a part faces up than before. */
export function isTipped(before: Matrix, now: Matrix): boolean {
  const [a, b] = [before, now].map((m) => {
    const up = m.slice(8, 11);
    return up.map((v) => v / Math.hypot(...up));
  });
  return a.some((v, i) => Math.abs(v - b[i]) > 1e-4);
}

export interface Box {
  low: Vec;
  high: Vec;
}

export function bounds(places: Float32Array, matrix: Matrix): Box {
  const low = [Infinity, Infinity, Infinity];
  const high = [-Infinity, -Infinity, -Infinity];
  for (let p = 0; p < places.length; p += 3)
    for (let i = 0; i < 3; i++) {
      const r = 4 * i;
      const v =
        matrix[r] * places[p] + matrix[r + 1] * places[p + 1] + matrix[r + 2] * places[p + 2] + matrix[r + 3];
      if (v < low[i]) low[i] = v;
      if (v > high[i]) high[i] = v;
    }
  if (!places.length) return { low: [0, 0, 0], high: [0, 0, 0] };
  return { low: low as unknown as Vec, high: high as unknown as Vec };
}

export function boundsOfAll(boxes: readonly Box[]): Box | null {
  if (!boxes.length) return null;
  const pick = (best: (...all: number[]) => number, side: 'low' | 'high') =>
    [0, 1, 2].map((i) => best(...boxes.map((box) => box[side][i]))) as unknown as Vec;
  return { low: pick(Math.min, 'low'), high: pick(Math.max, 'high') };
}

export const sizeOf = ({ low, high }: Box): Vec => [high[0] - low[0], high[1] - low[1], high[2] - low[2]];
/**
 * The factor that turns `size` into `to`. Something flat stays flat: its factor would be huge, and the engine refuses
 * such numbers.
 */
export const scaleFactor = (size: number, to: number): number => (size < 0.001 ? 1 : to / size);
/** Whether two boxes touch, or nearly do. */
export const touches = (a: Box, b: Box): boolean =>
  a.low.every((low, i) => low < b.high[i] + 0.1 && b.low[i] < a.high[i] + 0.1);
export const middleOf = ({ low, high }: Box): Vec => [
  (low[0] + high[0]) / 2,
  (low[1] + high[1]) / 2,
  (low[2] + high[2]) / 2,
];

/** From the front, a little from the right and above. Flat models are seen from above, so that they can be read. */
export const FRONT = [0.5, -0.34] as const;
export function viewOf(box: Box | null): readonly [number, number] {
  const [x, y, z] = box ? sizeOf(box) : [1, 1, 1];
  return z < 0.25 * Math.max(x, y) && z < 0.6 * Math.min(x, y) ? [0.22, -0.95] : FRONT;
}
