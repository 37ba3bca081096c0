import type { Point3 } from './mesh.js';

/**
 * Faces with more corners than this are split as a fan, because the time for ear clipping grows with the cube of their
 * number.
 */
const EAR_MAX = 256;

/** How many more clipping steps a file may take. After that, its faces are split as fans, which is fast. */
interface EarBudget {
  left: number;
}
export const earBudget = (): EarBudget => ({ left: 6e7 });

type Corners = [number, number, number];

/**
 * Splits a face into triangles by ear clipping, which cuts off one corner after the other. The triangles keep the
 * face's concave corners and its winding order.
 */
export function earClip(points: readonly Point3[], budget: EarBudget = earBudget()): Corners[] {
  const all = points.map((_, i) => i);
  if (points.length <= 3 || points.length > EAR_MAX || budget.left <= 0) return fan(all);

  const turn = turnOn(points);
  const triangles: Corners[] = [];
  let rest = all;
  clipping: while (rest.length > 3) {
    for (let i = 0; i < rest.length; i++) {
      const a = rest[(i + rest.length - 1) % rest.length];
      const b = rest[i];
      const c = rest[(i + 1) % rest.length];
      if (turn(a, b, c) <= 0) continue;
      budget.left -= rest.length;
      if (budget.left <= 0) return [...triangles, ...fan([...rest.slice(i), ...rest.slice(0, i)])];
      const covered = rest.some(
        (q) =>
          q !== a && q !== b && q !== c && turn(a, b, q) >= 0 && turn(b, c, q) >= 0 && turn(c, a, q) >= 0,
      );
      if (covered) continue;
      triangles.push([a, b, c]);
      rest = rest.filter((corner) => corner !== b);
      continue clipping;
    }
    // No corner can be clipped, because the face is twisted.
    return [...triangles, ...fan(rest)];
  }
  return [...triangles, ...fan(rest)];
}

function fan(corners: readonly number[]): Corners[] {
  return corners.slice(1, -1).map((corner, i) => [corners[0], corner, corners[i + 2]]);
}

/**
 * Returns a function that tells which way three corners turn: it is positive if they turn the same way as the whole
 * face. It looks along the axis that is closest to the face's normal.
 */
function turnOn(points: readonly Point3[]): (a: number, b: number, c: number) => number {
  const normal: Point3 = [0, 0, 0];
  points.forEach((a, i) => {
    const b = points[(i + 1) % points.length];
    normal[0] += (a[1] - b[1]) * (a[2] + b[2]);
    normal[1] += (a[2] - b[2]) * (a[0] + b[0]);
    normal[2] += (a[0] - b[0]) * (a[1] + b[1]);
  });
  const [nx, ny, nz] = normal.map(Math.abs);
  const [u, v, up] = nz >= nx && nz >= ny ? [0, 1, 2] : nx >= ny ? [1, 2, 0] : [2, 0, 1];
  const sign = normal[up] >= 0 ? 1 : -1;
  return (a, b, c) => {
    const [p, q, r] = [points[a], points[b], points[c]];
    return ((q[u] - p[u]) * (r[v] - p[v]) - (q[v] - p[v]) * (r[u] - p[u])) * sign;
  };
}
