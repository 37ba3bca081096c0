import type { Shape } from './clip.js';
import { arcPts, bez } from './curves.js';
import { bbox, diff, fit, fromRings, offset, rotate, type Point } from './shape.js';

export function circle(cx: number, cy: number, r: number): Shape {
  return r > 0 ? ellipse(cx, cy, r, r) : [];
}

export function ellipse(cx: number, cy: number, rx: number, ry: number, rot = 0): Shape {
  const s = fromRings([arcPts(cx, cy, rx, 0, 360, ry).slice(0, -1)]);
  return rot ? rotate(s, rot, cx, cy) : s;
}

/** The band between two circles. */
export function ringShape(cx: number, cy: number, ro: number, ri: number): Shape {
  return diff(circle(cx, cy, ro), circle(cx, cy, ri));
}

export function rect(x: number, y: number, w: number, h: number, r = 0): Shape {
  if (!(w > 0 && h > 0)) return [];
  const c = Math.min(Math.max(0, r), w / 2, h / 2);
  const [right, bottom] = [x + w, y + h];
  if (c === 0) {
    return poly([
      [x, y],
      [right, y],
      [right, bottom],
      [x, bottom],
    ]);
  }
  return poly([
    ...arcPts(right - c, y + c, c, -90, 0),
    ...arcPts(right - c, bottom - c, c, 0, 90),
    ...arcPts(x + c, bottom - c, c, 90, 180),
    ...arcPts(x + c, y + c, c, 180, 270),
  ]);
}

export function poly(pts: readonly Point[]): Shape {
  return fromRings([pts]);
}

const onCircle = (cx: number, cy: number, r: number, deg: number): Point => {
  const a = (deg * Math.PI) / 180;
  return [cx + r * Math.cos(a), cy + r * Math.sin(a)];
};

export function regular(cx: number, cy: number, r: number, n: number, rot = -90): Shape {
  return poly(Array.from({ length: n }, (_, i) => onCircle(cx, cy, r, rot + (360 * i) / n)));
}

/** Returns a star. `round` is the radius of its tips, in mm. */
export function star(cx: number, cy: number, ro: number, ri: number, n = 5, rot = -90, round = 0): Shape {
  const corner = (_: unknown, i: number): Point => onCircle(cx, cy, i % 2 ? ri : ro, rot + (180 * i) / n);
  const s = poly(Array.from({ length: 2 * n }, corner));
  return round ? offset(offset(s, -round), round) : s;
}

/**
 * Returns a point of a heart for `t` from 0 to 2π, clockwise on screen. The heart is 32 units wide, and the notch at
 * its top is at (0, -5).
 */
export function heartAt(t: number): Point {
  const y = 13 * Math.cos(t) - 5 * Math.cos(2 * t) - 2 * Math.cos(3 * t) - Math.cos(4 * t);
  return [16 * Math.sin(t) ** 3, -y];
}

export function heart(cx: number, cy: number, w: number, { plump = 1 }: { plump?: number } = {}): Shape {
  const s = poly(
    Array.from({ length: 160 }, (_, i): Point => {
      const [x, y] = heartAt((2 * Math.PI * i) / 160);
      return [x * plump, y];
    }),
  );
  const b = bbox(s);
  const h = (w * b.h) / b.w;
  return fit(s, cx - w / 2, cy - h / 2, w, h);
}

/** A teardrop with its point up. */
export function drop(cx: number, cy: number, w: number, h: number): Shape {
  const r = w / 2;
  const [top, round] = [cy - h / 2, cy + h / 2 - r];
  const tip: Point = [cx, top];
  const pts: Point[] = [tip];
  bez(tip, [cx + 0.25 * r, top + 0.25 * h], [cx + r, round - 0.9 * r], [cx + r, round], pts);
  pts.push(...arcPts(cx, round, r, 0, 180).slice(1));
  bez([cx - r, round], [cx - r, round - 0.9 * r], [cx - 0.25 * r, top + 0.25 * h], tip, pts);
  return poly(pts);
}
