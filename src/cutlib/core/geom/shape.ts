import {
  K,
  nest,
  offsetPaths,
  run,
  signedArea,
  strokePath,
  type Cap,
  type IntPoint,
  type Join,
  type Nested,
  type Path,
  type Shape,
} from './clip.js';

/** A point in mm. */
export type Point = readonly [x: number, y: number];
type Maybe<T> = T | null | undefined;

/** Adding 0 turns -0 into 0. */
const toInt = (mm: number): number => Math.round(mm * K) + 0;

/** Converts points to an outline, without repeated points. */
export function ring(pts: readonly Point[]): Path {
  const out: Path = [];
  const same = (a: IntPoint, b: IntPoint): boolean => a.X === b.X && a.Y === b.Y;
  for (const [x, y] of pts) {
    const p = { X: toInt(x), Y: toInt(y) };
    if (out.length === 0 || !same(p, out[out.length - 1])) out.push(p);
  }
  if (out.length > 1 && same(out[0], out[out.length - 1])) out.pop();
  return out;
}

export function fromRings(
  rings: readonly (readonly Point[])[],
  fill: 'nonzero' | 'evenodd' = 'nonzero',
): Shape {
  return run('union', rings.map(ring), [], fill === 'evenodd');
}

/** Converts rings to a shape, in which a ring inside another one is a hole, whichever way it runs. */
export function evenOdd(rings: readonly (readonly Point[])[]): Shape {
  return fromRings(rings, 'evenodd');
}

const joinPaths = (shapes: readonly Maybe<Shape>[]): Shape => shapes.flatMap((s) => s ?? []);

export function union(...shapes: Maybe<Shape>[]): Shape {
  return run('union', joinPaths(shapes));
}

export function diff(a: Shape, ...cut: Maybe<Shape>[]): Shape {
  return run('diff', a, joinPaths(cut));
}

export function inter(a: Shape, b: Shape): Shape {
  return run('inter', a, b);
}

export function xor(a: Shape, b: Shape): Shape {
  return run('xor', a, b);
}

const copy = (s: Shape): Shape => s.map((path) => path.map(({ X, Y }) => ({ X, Y })));

/** Grows the shape by `d` mm all round, or shrinks it when `d` is negative. */
export function offset(s: Shape, d: number, join: Join = 'round'): Shape {
  return isEmpty(s) || d === 0 ? copy(s) : offsetPaths(s, d * K, join);
}

export interface Pen {
  cap?: Cap;
  join?: Join;
  closed?: boolean;
}

/** Returns the line that a pen `w` mm wide draws along the points. */
export function stroke(pts: readonly Point[], w: number, pen: Pen = {}): Shape {
  const line = ring(pts);
  if (line.length < 2) return [];
  return strokePath(line, w * K, pen.join ?? 'round', pen.closed ? 'closed' : (pen.cap ?? 'round'));
}

export interface Box {
  x: number;
  y: number;
  x1: number;
  y1: number;
  w: number;
  h: number;
  cx: number;
  cy: number;
  empty?: true;
}

export function bbox(s: Shape): Box {
  let [x, y, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const path of s) {
    for (const { X, Y } of path) {
      if (X < x) x = X;
      if (X > x1) x1 = X;
      if (Y < y) y = Y;
      if (Y > y1) y1 = Y;
    }
  }
  if (x === Infinity) return { x: 0, y: 0, x1: 0, y1: 0, w: 0, h: 0, cx: 0, cy: 0, empty: true };
  return {
    x: x / K,
    y: y / K,
    x1: x1 / K,
    y1: y1 / K,
    w: (x1 - x) / K,
    h: (y1 - y) / K,
    cx: (x + x1) / 2 / K,
    cy: (y + y1) / 2 / K,
  };
}

/** Returns the area in mm², not counting holes. */
export function area(s: Shape): number {
  return Math.abs(s.reduce((sum, path) => sum + signedArea(path), 0)) / (K * K);
}

export function isEmpty(s: Maybe<Shape>): boolean {
  return !s || s.length === 0;
}

export function move(s: Shape, dx: number, dy: number): Shape {
  const [ax, ay] = [toInt(dx), toInt(dy)];
  return s.map((path) => path.map(({ X, Y }) => ({ X: X + ax, Y: Y + ay })));
}

function map(s: Shape, to: (x: number, y: number) => Point): Shape {
  return s.map((path) =>
    path.map(({ X, Y }) => {
      const [x, y] = to(X / K, Y / K);
      return { X: toInt(x), Y: toInt(y) };
    }),
  );
}

/** Reverses the outlines of a mirrored shape, which would otherwise run the wrong way. */
const turnedOver = (s: Shape): Shape =>
  run(
    'union',
    s.map((path) => path.toReversed()),
  );

export function scale(s: Shape, kx: number, cx = 0, cy = 0, ky = kx): Shape {
  const out = map(s, (x, y) => [cx + (x - cx) * kx, cy + (y - cy) * ky]);
  return kx * ky < 0 ? turnedOver(out) : out;
}

/** `deg` is in degrees, clockwise on screen. */
export function rotate(s: Shape, deg: number, cx = 0, cy = 0): Shape {
  const a = (deg * Math.PI) / 180;
  const [cos, sin] = [Math.cos(a), Math.sin(a)];
  return map(s, (x, y) => [cx + (x - cx) * cos - (y - cy) * sin, cy + (x - cx) * sin + (y - cy) * cos]);
}

export function mirror(s: Shape, cx = 0): Shape {
  return turnedOver(map(s, (x, y) => [2 * cx - x, y]));
}

export function mirrorY(s: Shape, cy = 0): Shape {
  return turnedOver(map(s, (x, y) => [x, 2 * cy - y]));
}

export interface Placing {
  /** Where the shape lies if there is space left: 0 is left or top, 1 is right or bottom. */
  ax?: number;
  ay?: number;
}

/**
 * Returns the shape as large as the box allows, with its proportions kept. With `grow: false`, it is never enlarged.
 */
export function fit(
  s: Shape,
  x: number,
  y: number,
  w: number,
  h: number,
  { ax = 0.5, ay = 0.5, grow = true }: Placing & { grow?: boolean } = {},
): Shape {
  const b = bbox(s);
  if (b.w === 0 || b.h === 0) return copy(s);
  const most = Math.min(w / b.w, h / b.h);
  const k = grow ? most : Math.min(1, most);
  return move(scale(move(s, -b.x, -b.y), k), x + (w - b.w * k) * ax, y + (h - b.h * k) * ay);
}

export function centerAt(s: Shape, cx: number, cy: number): Shape {
  const b = bbox(s);
  return b.empty ? s : move(s, cx - b.cx, cy - b.cy);
}

/** Returns `n` copies of a shape, rotated evenly around a center. */
export function radial(s: Shape, n: number, cx: number, cy: number, start = 0): Shape {
  return union(...Array.from({ length: n }, (_, i) => rotate(s, start + (360 * i) / n, cx, cy)));
}

/**
 * Returns the separate pieces, each with its outer edge first and then its holes. A piece that lies in a hole comes
 * before the piece around it.
 */
export function pieces(s: Shape): Shape[] {
  const walk = (outer: Nested): Shape[] => [
    ...outer.inside.flatMap((hole) => hole.inside.flatMap(walk)),
    [outer.path, ...outer.inside.map((hole) => hole.path)],
  ];
  return nest(s).flatMap(walk);
}

/** Removes the pieces and holes smaller than `minArea` mm², with everything inside them. */
export function despeck(s: Shape, minArea: number): Shape {
  const walk = (outline: Nested): Shape =>
    Math.abs(signedArea(outline.path)) < minArea * K * K
      ? []
      : [outline.path, ...outline.inside.flatMap(walk)];
  return run('union', nest(s).flatMap(walk));
}
