import { TOL } from './clip.js';
import type { Point } from './shape.js';

/** Returns how many straight pieces an arc needs. `sweep` is in radians. */
export function segsFor(r: number, sweep = 2 * Math.PI): number {
  const step = 2 * Math.acos(Math.max(-1, 1 - TOL / Math.max(r, TOL)));
  return Math.max(8, Math.ceil(Math.abs(sweep) / step));
}

/** Returns points along an arc, including both ends. Angles are in degrees: 0 points right, 90 down. */
export function arcPts(cx: number, cy: number, r: number, a0: number, a1: number, ry = r): Point[] {
  const [from, sweep] = [(a0 * Math.PI) / 180, ((a1 - a0) * Math.PI) / 180];
  const n = segsFor(Math.max(r, ry), sweep);
  return Array.from({ length: n + 1 }, (_, i): Point => {
    const a = from + (sweep * i) / n;
    return [cx + r * Math.cos(a), cy + ry * Math.sin(a)];
  });
}

const steps = (n: number): number => Math.min(200, Math.max(1, Math.ceil(n)));

/** Appends the points of a cubic Bézier curve to `out`, except the first one. */
export function bez(p0: Point, p1: Point, p2: Point, p3: Point, out: Point[] = [p0], tol = TOL): Point[] {
  const d = Math.max(
    Math.hypot(p0[0] - 2 * p1[0] + p2[0], p0[1] - 2 * p1[1] + p2[1]),
    Math.hypot(p1[0] - 2 * p2[0] + p3[0], p1[1] - 2 * p2[1] + p3[1]),
  );
  const n = steps(Math.sqrt((3 * d) / (4 * tol)));
  for (let i = 1; i <= n; i++) {
    const t = i / n;
    const u = 1 - t;
    const [a, b, c, e] = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t];
    out.push([a * p0[0] + b * p1[0] + c * p2[0] + e * p3[0], a * p0[1] + b * p1[1] + c * p2[1] + e * p3[1]]);
  }
  return out;
}

/** Appends the points of a quadratic Bézier curve to `out`, except the first one. */
export function quad(p0: Point, p1: Point, p2: Point, out: Point[] = [p0], tol = TOL): Point[] {
  const d = Math.hypot(p0[0] - 2 * p1[0] + p2[0], p0[1] - 2 * p1[1] + p2[1]);
  const n = steps(Math.sqrt(d / (2 * tol)));
  for (let i = 1; i <= n; i++) {
    const t = i / n;
    const u = 1 - t;
    out.push([
      u * u * p0[0] + 2 * u * t * p1[0] + t * t * p2[0],
      u * u * p0[1] + 2 * u * t * p1[1] + t * t * p2[1],
    ]);
  }
  return out;
}

/** Returns a smooth curve through the points. */
export function smoothPts(pts: readonly Point[], closed = true, tension = 1): Point[] {
  const n = pts.length;
  const at = (i: number): Point => pts[closed ? (i + n) % n : Math.min(n - 1, Math.max(0, i))];
  const t = tension / 6;
  const out: Point[] = [pts[0]];
  for (let i = 0; i < (closed ? n : n - 1); i++) {
    const [p0, p1, p2, p3] = [at(i - 1), at(i), at(i + 1), at(i + 2)];
    const c1: Point = [p1[0] + (p2[0] - p0[0]) * t, p1[1] + (p2[1] - p0[1]) * t];
    const c2: Point = [p2[0] - (p3[0] - p1[0]) * t, p2[1] - (p3[1] - p1[1]) * t];
    bez(p1, c1, c2, p2, out);
  }
  if (closed) out.pop();
  return out;
}
