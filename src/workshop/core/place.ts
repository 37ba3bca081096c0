import type { Matrix, Vec } from '../../editor/core/contract.js';

/** Places and turns of parts: 4 by 4, row after row. */
export const NO_CHANGE: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/**
 * Whether it slants what was upright, as pulling a turned part wider does. The engine keeps a place, a turn and a size
 * for each part, and no slant.
 */
export function slants(m: Matrix): boolean {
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

/** Whether a part is as large as before and turned the same way. */
export const shifted = (before: Matrix, now: Matrix): boolean =>
  now.every((v, i) => i % 4 === 3 || Math.abs(v - before[i]) < 1e-6);

/** Whether another side of a part looks up than before. */
export function tipped(before: Matrix, now: Matrix): boolean {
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

export function together(boxes: readonly Box[]): Box | null {
  if (!boxes.length) return null;
  const pick = (best: (...all: number[]) => number, side: 'low' | 'high') =>
    [0, 1, 2].map((i) => best(...boxes.map((box) => box[side][i]))) as unknown as Vec;
  return { low: pick(Math.min, 'low'), high: pick(Math.max, 'high') };
}

export const sizeOf = ({ low, high }: Box): Vec => [high[0] - low[0], high[1] - low[1], high[2] - low[2]];
/** How many times as large it gets. What is flat stays so: after some tries the engine would refuse the numbers. */
export const growth = (size: number, to: number): number => (size < 0.001 ? 1 : to / size);
/** Whether they touch, or nearly do. */
export const meet = (a: Box, b: Box): boolean =>
  a.low.every((low, i) => low < b.high[i] + 0.1 && b.low[i] < a.high[i] + 0.1);
export const middleOf = ({ low, high }: Box): Vec => [
  (low[0] + high[0]) / 2,
  (low[1] + high[1]) / 2,
  (low[2] + high[2]) / 2,
];

/** From the front, a little from the right and above; what lies flat is read from above. */
export const FRONT = [0.5, -0.34] as const;
export function viewOf(box: Box | null): readonly [number, number] {
  const [x, y, z] = box ? sizeOf(box) : [1, 1, 1];
  return z < 0.25 * Math.max(x, y) && z < 0.6 * Math.min(x, y) ? [0.22, -0.95] : FRONT;
}
