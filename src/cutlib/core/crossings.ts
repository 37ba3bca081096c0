import type { Point } from './geom/shape.js';

export interface Crossing {
  kind: 'cross' | 'overlap';
  /** A point near the crossing, in mm. */
  at: Point;
}

interface Edge {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
  ring: number;
  place: number;
  count: number;
}

/**
 * Finds edges that cross or overlap each other. Edges that only touch in a point are allowed. All coordinates are
 * whole numbers on the cut files' 0.01 mm grid, so no tolerance is needed.
 */
export function crossings(rings: readonly (readonly Point[])[], limit = 5): Crossing[] {
  const edges = rings.flatMap((pts, ring) => {
    const grid = pts.map(([x, y]) => [Math.round(x * 100), Math.round(y * 100)]);
    return grid.map(([x0, y0], place): Edge => {
      const [x1, y1] = grid[(place + 1) % grid.length];
      return { x0, y0, x1, y1, ring, place, count: grid.length };
    });
  });
  const found: Crossing[] = [];
  if (edges.length === 0) return found;

  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x0, y0 } of edges) {
    left = Math.min(left, x0);
    right = Math.max(right, x0);
    top = Math.min(top, y0);
    bottom = Math.max(bottom, y0);
  }
  const cellSize = Math.max(
    50,
    Math.ceil(Math.max(right - left, bottom - top) / Math.max(8, 2 * Math.sqrt(edges.length))),
  );
  const cells = new Map<number, Edge[]>();
  for (const e of edges) {
    const seen = new Set<Edge>();
    const cell = (v: number, from: number): number => Math.floor((v - from) / cellSize);
    const lastX = cell(Math.max(e.x0, e.x1), left);
    const lastY = cell(Math.max(e.y0, e.y1), top);
    for (let gx = cell(Math.min(e.x0, e.x1), left); gx <= lastX; gx++) {
      for (let gy = cell(Math.min(e.y0, e.y1), top); gy <= lastY; gy++) {
        const key = gx * 100003 + gy;
        const stored = cells.get(key);
        for (const other of stored ?? []) {
          if (seen.has(other) || areNeighbors(other, e)) continue;
          seen.add(other);
          const kind = crossingKind(other, e);
          if (!kind) continue;
          found.push({ kind, at: [e.x0 / 100, e.y0 / 100] });
          if (found.length >= limit) return found;
        }
        if (stored) stored.push(e);
        else cells.set(key, [e]);
      }
    }
  }
  return found;
}

function areNeighbors(a: Edge, b: Edge): boolean {
  const apart = Math.abs(a.place - b.place);
  return a.ring === b.ring && (apart === 1 || apart === a.count - 1);
}

/** Returns 1 or -1 for a point on either side of the line through `e`, and 0 for one on the line. */
function side(e: Edge, x: number, y: number): number {
  return Math.sign((e.x1 - e.x0) * (y - e.y0) - (e.y1 - e.y0) * (x - e.x0));
}

function crossingKind(a: Edge, b: Edge): Crossing['kind'] | undefined {
  const [a0, a1] = [side(b, a.x0, a.y0), side(b, a.x1, a.y1)];
  if (a0 === 0 && a1 === 0) {
    const along = sharedLength(a.x0, a.x1, b.x0, b.x1);
    const down = sharedLength(a.y0, a.y1, b.y0, b.y1);
    return along >= 0 && down >= 0 && along + down > 0 ? 'overlap' : undefined;
  }
  const [b0, b1] = [side(a, b.x0, b.y0), side(a, b.x1, b.y1)];
  return a0 * a1 < 0 && b0 * b1 < 0 ? 'cross' : undefined;
}

/** Returns the length that two ranges on the same axis have in common. Negative if they are apart. */
function sharedLength(a0: number, a1: number, b0: number, b1: number): number {
  return Math.min(Math.max(a0, a1), Math.max(b0, b1)) - Math.max(Math.min(a0, a1), Math.min(b0, b1));
}
