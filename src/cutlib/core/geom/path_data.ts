import type { Shape } from './clip.js';
import { bez, quad, segsFor } from './curves.js';
import { fromRings, type Point } from './shape.js';

const TOKEN = /[MLHVCSQTAZ]|-?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?/gi;
/** How many numbers each command takes at a time. */
const NUMBERS: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, A: 7 };

export interface PathPlacing {
  x?: number;
  y?: number;
  k?: number;
  rot?: number;
  evenodd?: boolean;
}

/** Converts SVG path data to a shape. It is rotated and scaled around the data's origin, and then moved by (x, y). */
export function path(d: string, { x = 0, y = 0, k = 1, rot = 0, evenodd = false }: PathPlacing = {}): Shape {
  const a = (rot * Math.PI) / 180;
  const [cos, sin] = [Math.cos(a), Math.sin(a)];
  const placed = readPath(d).map((pts) =>
    pts.map(([px, py]): Point => [x + (px * cos - py * sin) * k, y + (px * sin + py * cos) * k]),
  );
  return fromRings(placed, evenodd ? 'evenodd' : 'nonzero');
}

const mirrored = (p: Point, about: Point): Point => [2 * about[0] - p[0], 2 * about[1] - p[1]];

function readPath(d: string): Point[][] {
  const tokens = d.match(TOKEN) ?? [];
  const rings: Point[][] = [];
  let ring: Point[] | undefined;
  let at: Point = [0, 0];
  let start: Point = at;
  let cubic: Point | undefined;
  let quadratic: Point | undefined;
  let command = '';

  const finish = (): void => {
    if (ring && ring.length > 2) rings.push(ring);
    ring = undefined;
  };

  for (let i = 0; i < tokens.length;) {
    if (/^[a-z]/i.test(tokens[i])) {
      command = tokens[i++];
      if (/z/i.test(command)) {
        finish();
        at = start;
        cubic = quadratic = undefined;
      }
      continue;
    }
    const kind = command.toUpperCase();
    const count = NUMBERS[kind];
    if (!count) {
      i++;
      continue;
    }
    const n = tokens.slice(i, i + count).map(Number);
    i += count;
    // The data ends in the middle of a command, or the next command comes too early.
    if (n.length < count || n.some(Number.isNaN)) break;

    const from = at;
    const [ox, oy] = command === kind ? [0, 0] : from;
    const point = (j: number): Point => [n[j] + ox, n[j + 1] + oy];
    const [oldCubic, oldQuadratic] = [cubic, quadratic];
    cubic = quadratic = undefined;

    if (kind === 'M') {
      finish();
      at = start = point(0);
      ring = [at];
      command = command === 'm' ? 'l' : 'L';
      continue;
    }
    ring ??= [from];
    switch (kind) {
      case 'H':
        at = [n[0] + ox, from[1]];
        ring.push(at);
        break;
      case 'V':
        at = [from[0], n[0] + oy];
        ring.push(at);
        break;
      case 'C':
      case 'S': {
        const first = kind === 'C' ? point(0) : oldCubic ? mirrored(oldCubic, from) : from;
        cubic = point(count - 4);
        at = point(count - 2);
        bez(from, first, cubic, at, ring);
        break;
      }
      case 'Q':
      case 'T':
        quadratic = kind === 'Q' ? point(0) : oldQuadratic ? mirrored(oldQuadratic, from) : from;
        at = point(count - 2);
        quad(from, quadratic, at, ring);
        break;
      case 'A':
        at = point(5);
        arcTo(ring, from, Math.abs(n[0]), Math.abs(n[1]), n[2], n[3] !== 0, n[4] !== 0, at);
        break;
      default:
        at = point(0);
        ring.push(at);
    }
  }
  finish();
  return rings;
}

/**
 * Appends an elliptical arc. SVG gives its end points and radii; the center is computed as in the SVG 1.1
 * implementation notes.
 */
function arcTo(
  out: Point[],
  from: Point,
  radiusX: number,
  radiusY: number,
  deg: number,
  large: boolean,
  sweep: boolean,
  to: Point,
): void {
  if (from[0] === to[0] && from[1] === to[1]) return;
  if (radiusX === 0 || radiusY === 0) {
    out.push(to);
    return;
  }
  const phi = (deg * Math.PI) / 180;
  const [c, s] = [Math.cos(phi), Math.sin(phi)];
  const [dx, dy] = [(from[0] - to[0]) / 2, (from[1] - to[1]) / 2];
  const x = c * dx + s * dy;
  const y = -s * dx + c * dy;
  const grow = Math.max(1, Math.sqrt((x / radiusX) ** 2 + (y / radiusY) ** 2));
  const [rx, ry] = [radiusX * grow, radiusY * grow];

  const across = (rx * y) ** 2 + (ry * x) ** 2;
  const factor = Math.sqrt(Math.max(0, ((rx * ry) ** 2 - across) / across)) * (large === sweep ? -1 : 1);
  const [cx, cy] = [(factor * rx * y) / ry, (-factor * ry * x) / rx];
  const midX = c * cx - s * cy + (from[0] + to[0]) / 2;
  const midY = s * cx + c * cy + (from[1] + to[1]) / 2;

  const first = Math.atan2((y - cy) / ry, (x - cx) / rx);
  let turn = Math.atan2((-y - cy) / ry, (-x - cx) / rx) - first;
  if (turn > Math.PI) turn -= 2 * Math.PI;
  if (turn <= -Math.PI) turn += 2 * Math.PI;
  if (!sweep && turn > 0) turn -= 2 * Math.PI;
  if (sweep && turn < 0) turn += 2 * Math.PI;

  const n = segsFor(Math.max(rx, ry), turn);
  for (let i = 1; i <= n; i++) {
    const t = first + (turn * i) / n;
    const [ex, ey] = [rx * Math.cos(t), ry * Math.sin(t)];
    out.push([c * ex - s * ey + midX, s * ex + c * ey + midY]);
  }
}
