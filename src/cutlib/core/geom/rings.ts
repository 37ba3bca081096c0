import { crossings } from '../crossings.js';
import { K, nest, offsetPaths, run, signedArea, simplify, type Nested, type Shape } from './clip.js';
import type { Point } from './shape.js';

/** One closed outline of a cut file, on its 0.01 mm grid. The first point is not repeated. */
export interface CutRing {
  hole: boolean;
  pts: Point[];
}

const PER_MM = 100;
/** Widths, in micrometres, of the hairline gaps and bridges that are given up, one after the other. */
const HAIRLINES = [0, 10, 20, 30];
const UNIONS = 4;

/**
 * The outlines that a cutter gets: the shape scaled by `k` about the origin, moved by (dx, dy) mm, and
 * without pieces and holes smaller than `minArea` mm². Each outline is followed by what lies in it.
 */
export function toRings(s: Shape, minArea = 0.3, k = 1, dx = 0, dy = 0): CutRing[] {
  let rings: CutRing[] = [];
  for (const hairline of HAIRLINES) {
    const whole = hairline ? withoutHairlines(s, hairline / k) : s;
    let paths = simplify(snap(whole, k, dx, dy), 0.6);
    // One union can leave edges that run along each other where two of them are a grid step apart.
    for (let i = 0; i < UNIONS; i++) {
      rings = nest(paths, true).flatMap((outline) => cut(outline, minArea * PER_MM * PER_MM));
      if (
        crossings(
          rings.map((ring) => ring.pts),
          1,
        ).length === 0
      )
        return rings;
      paths = run('union', paths);
    }
  }
  return rings;
}

function snap(s: Shape, k: number, dx: number, dy: number): Shape {
  const to = (v: number, shift: number): number => Math.round((v * k + shift * K) * 0.1) + 0;
  return s.map((path) => path.map(({ X, Y }) => ({ X: to(X, dx), Y: to(Y, dy) })));
}

function cut({ path, hole, inside }: Nested, smallest: number): CutRing[] {
  if (path.length < 3 || Math.abs(signedArea(path)) < smallest) return [];
  const pts = path.map(({ X, Y }): Point => [X / PER_MM, Y / PER_MM]);
  return [{ hole, pts }, ...inside.flatMap((outline) => cut(outline, smallest))];
}

function withoutHairlines(s: Shape, units: number): Shape {
  return [-units, 2 * units, -units].reduce((shape, by) => offsetPaths(shape, by, 'round'), s);
}
