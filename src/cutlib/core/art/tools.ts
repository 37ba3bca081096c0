import type { Shape } from '../geom/clip.js';
import { heart, star } from '../geom/figures.js';
import { diff, move, offset, scale, type Point } from '../geom/shape.js';

/** Returns the point at distance `r` from a center, in the direction `deg`: 0 is right, 90 is down. */
export function pol(cx: number, cy: number, r: number, deg: number): Point {
  const a = (deg * Math.PI) / 180;
  return [cx + r * Math.cos(a), cy + r * Math.sin(a)];
}

/** Returns a symmetric outline. `half` is its right half, from top to bottom. */
export function sym(half: readonly Point[]): Point[] {
  return [...half, ...half.toReversed().map(([x, y]): Point => [-x + 0, y])];
}

/** Multiplies points by `u`. */
export function times(u: number, pts: readonly Point[]): Point[] {
  return pts.map(([x, y]): Point => [x * u, y * u]);
}

export function place(s: Shape, cx: number, cy: number, k = 1): Shape {
  return move(k === 1 ? s : scale(s, k), cx, cy);
}

/** Moves a motif's named parts together. */
export function placeParts<T extends Record<string, Shape>>(parts: T, cx: number, cy: number): T {
  const moved = Object.entries(parts).map(([name, s]) => [name, move(s, cx, cy)]);
  return Object.fromEntries(moved) as T;
}

/** Rounds the corners that point outward, and removes what is thinner than 2 × d. */
export function opened(s: Shape, d: number): Shape {
  return offset(offset(s, -d), d);
}

/** Rounds the corners that point inward, and fills notches narrower than 2 × d. */
export function closed(s: Shape, d: number): Shape {
  return offset(offset(s, d), -d);
}

/** Returns a line `t` mm thick along the inside of every edge. */
export function outline(s: Shape, t: number): Shape {
  return diff(s, offset(s, -t));
}

export function star5(cx: number, cy: number, r: number, round = 0.05): Shape {
  return star(cx, cy, r, 0.45 * r, 5, -90, round * r);
}

export function heartLine(cx: number, cy: number, w: number, t: number): Shape {
  return outline(heart(cx, cy, w), t);
}
