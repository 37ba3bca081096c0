import { fmt } from '../../cutlib/core/cut2d/format.js';

/** One closed outline. */
export interface SubPath {
  /**
   * Whether the points form a chain of cubic curves: a start point, then two control points and an end point per
   * curve. Otherwise they form a polygon.
   */
  spline: boolean;
  /** x, y, x, y, … */
  pts: Float64Array;
}

/** Converts the outline to a polygon that is at most `tol` away from its curves. */
export function flattenSub({ spline, pts }: SubPath, tol: number): number[] {
  const out = spline ? [pts[0], pts[1]] : [...pts];
  if (spline)
    for (let i = 2; i + 5 < pts.length; i += 6) {
      const [x0, y0, x1, y1, x2, y2, x3, y3] = pts.subarray(i - 2, i + 6);
      const a = Math.hypot(x1 - (2 * x0 + x3) / 3, y1 - (2 * y0 + y3) / 3);
      const b = Math.hypot(x2 - (x0 + 2 * x3) / 3, y2 - (y0 + 2 * y3) / 3);
      const n = Math.min(64, Math.max(1, Math.ceil(Math.sqrt(Math.max(a, b) / tol) * 1.2)));
      for (let k = 1; k <= n; k++) {
        const t = k / n;
        const s = 1 - t;
        const [b0, b1, b2, b3] = [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t];
        out.push(b0 * x0 + b1 * x1 + b2 * x2 + b3 * x3, b0 * y0 + b1 * y1 + b2 * y2 + b3 * y3);
      }
    }
  const n = out.length;
  if (n >= 4 && Math.abs(out[n - 2] - out[0]) <= 1e-9 && Math.abs(out[n - 1] - out[1]) <= 1e-9)
    out.length = n - 2;
  return out;
}

/** The signed area of a closed polyline. */
export function polyArea(points: ArrayLike<number>): number {
  let sum = 0;
  const n = points.length;
  for (let i = 0; i < n; i += 2) sum += points[i] * points[(i + 3) % n] - points[(i + 2) % n] * points[i + 1];
  return sum / 2;
}

export function mapSub(sub: SubPath, f: (x: number, y: number) => readonly [number, number]): SubPath {
  const pts = new Float64Array(sub.pts.length);
  for (let i = 0; i < pts.length; i += 2) pts.set(f(sub.pts[i], sub.pts[i + 1]), i);
  return { spline: sub.spline, pts };
}

export function pathData(subs: readonly SubPath[]): string {
  return subs
    .map(({ spline, pts }) => {
      let numbers = [...pts];
      const n = numbers.length;
      if (spline) numbers = numbers.slice(0, 2 + Math.floor((n - 2) / 6) * 6);
      else if (n >= 4 && numbers[n - 2] === numbers[0] && numbers[n - 1] === numbers[1])
        numbers.length = n - 2;
      const texts = numbers.map((value) => fmt(value));
      let d = `M${texts[0]} ${texts[1]}`;
      const step = spline ? 6 : 2;
      for (let i = 2; i < texts.length; i += step)
        d += (spline ? 'C' : 'L') + texts.slice(i, i + step).join(' ');
      return `${d}Z`;
    })
    .join('');
}
