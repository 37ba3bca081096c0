import { crossings } from '../crossings.js';
import { K, nest, offsetPaths, run, signedArea, simplify, type Nested, type Shape } from './clip.js';
import type { Point } from './shape.js';

/** One closed outline of a cut file, on its 0.01 mm grid. The last point doesn't repeat the first. */
export interface CutRing {
  hole: boolean;
  pts: Point[];
}

const PER_MM = 100;
/**
 * Widths, in micrometers, of the hairline gaps and bridges that are removed. Each one is tried only if the edges
 * still cross after the one before.
 */
const HAIRLINES = [0, 10, 20, 30];
const UNIONS = 4;

/**
 * Returns the outlines for the cutter. The shape is scaled by `k` about the origin and moved by (dx, dy) mm. Pieces
 * and holes smaller than `minArea` mm² are left out. Each outline comes before those inside it.
 */
export function toRings(s: Shape, minArea = 0.3, k = 1, dx = 0, dy = 0): CutRing[] {
  let rings: CutRing[] = [];
  for (const hairline of HAIRLINES) {
    const whole = hairline ? withoutHairlines(s, hairline / k) : s;
    let paths = simplify(snap(whole, k, dx, dy), 0.6);
    // A single union can leave overlapping edges, where two edges are only one grid step apart.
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
  const inner = inside.flatMap((outline) => cut(outline, smallest));
  // The union can list the dots of an "ü" inside a tiny hole of another letter. Leave out only the hole.
  if (path.length < 3 || Math.abs(signedArea(path)) < smallest) return inner;
  const pts = path.map(({ X, Y }): Point => [X / PER_MM, Y / PER_MM]);
  return [{ hole, pts }, ...inner];
}

function withoutHairlines(s: Shape, units: number): Shape {
  return [-units, 2 * units, -units].reduce((shape, by) => offsetPaths(shape, by, 'round'), s);
}
