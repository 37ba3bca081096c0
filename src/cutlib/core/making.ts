import type { Use } from './catalog.js';
import {
  area,
  bbox,
  diff,
  inter,
  offset,
  pieces,
  rect,
  scale,
  union,
  K,
  type Box,
  type Shape,
} from './geom.js';

/** The smallest details that can be cut or engraved, in mm at the final size. */
export interface Limits {
  /** The narrowest line. Narrower ones tear, burn away or can't be cut. */
  wall: number;
  /** The narrowest gap that must stay open, inside a letter or next to one. */
  gap: number;
  /** The smallest piece or hole, in mm². Smaller ones are left out. */
  speck: number;
  /** The smallest height of a text, and of one in a script font. */
  words: readonly [plain: number, script: number];
  /** Diameter of the smallest hole that a jump ring fits through. Smaller round holes are widened. */
  ring?: number;
}

const BLADE: Limits = { wall: 0.45, gap: 0.4, speck: 0.3, words: [3.5, 5] };
const LASER: Limits = { wall: 0.9, gap: 0.3, speck: 0.3, words: [2, 2] };
const ENGRAVING: Limits = { wall: 0.25, gap: 0.2, speck: 0.03, words: [2, 2] };

/**
 * Returns the limits for a layer. A laser cuts out the bottom layer (0), which may hang on a ring, and engraves the
 * others on it. Layers with `cut` may be cut out as well.
 */
export function limitsOf(use: Use, layer: number, cut = false): Limits {
  if (use !== 'laser') return BLADE;
  if (layer === 0) return { ...LASER, ring: 1.1 };
  return cut ? LASER : ENGRAVING;
}

export interface Widened {
  shape: Shape;
  /** Whether a line is still too thin somewhere, because there was no room to widen it. */
  thin: boolean;
}

/** Widens the parts of a shape that would tear or burn away, just enough. The shape is in mm at its final size. */
export function widenThinParts(shape: Shape, limits: Limits): Widened {
  // Start with the smallest pieces, such as the dot of an i. If the letters around it were widened first, it would
  // have no room to grow, and be lost.
  const allPieces = pieces(limits.ring ? withRingHoles(shape, limits.ring) : shape).toSorted(
    (a, b) => area(a) - area(b),
  );
  let [changed, thin] = [false, false];
  for (const [i, piece] of allPieces.entries()) {
    let parts = thinParts(piece, limits.wall);
    if (parts.length === 0) continue;
    changed = true;
    const box = bbox(piece);
    // Use the neighbors' current shapes, because some may already have grown toward this piece.
    const near = allPieces.filter(
      (other) => other !== piece && areClose(bbox(other), box, limits.gap + limits.wall),
    );
    const keepOpen = union(...near.map((other) => offset(other, limits.gap)), ...holes(piece, limits));
    // Work only on the area around the thin parts. All of a long text would take much longer.
    const margin = 3 * limits.wall;
    const places = parts.map((part) => {
      const { x, y, w, h } = bbox(part);
      return rect(x - margin, y - margin, w + 2 * margin, h + 2 * margin);
    });
    const boxes = places.map(bbox);
    const inside = (part: Shape): boolean => boxes.some((place) => within(bbox(part), place, limits.wall));
    let grown = inter(piece, union(...places));
    for (let i = 0; i < ROUNDS && parts.length > 0; i++) {
      grown = union(grown, diff(widened(grown, parts.flat(), limits.wall), keepOpen));
      parts = thinParts(grown, 0.95 * limits.wall).filter(inside);
    }
    thin ||= parts.length > 0 && thinParts(grown, 0.8 * limits.wall).some(inside);
    allPieces[i] = union(piece, grown);
  }
  return { shape: changed || limits.ring ? union(...allPieces) : shape, thin };
}

/** A wall next to a hole only grows away from it, so one round isn't enough. */
const ROUNDS = 3;
const LEVELS = [0.25, 0.5, 0.75, 1];

/** Returns the thin parts of a piece, widened. The thinner a part is, the more it grows. */
function widened(piece: Shape, parts: Shape, wall: number): Shape {
  const levels = LEVELS.map((level) => {
    if (level === 1) return offset(parts, wall / 8);
    // Ignore corners, which every line has.
    const corner = 0.12 * (level * wall) ** 2;
    const thinner = pieces(diff(parts, opened(piece, level * wall))).filter((part) => area(part) > corner);
    return offset(thinner.flat(), ((1.25 - level) * wall) / 2);
  });
  return union(...levels);
}

/**
 * Returns the parts of a piece that are at least `wall` wide. They are enlarged slightly (0.53 instead of 0.5),
 * because curves are only approximated.
 */
const opened = (piece: Shape, wall: number): Shape => offset(offset(piece, -wall / 2), 0.53 * wall);

/** Returns the parts of a piece that are thinner than `wall`: long lines and bridges, but not corners or tips. */
export function thinParts(piece: Shape, wall: number): Shape[] {
  const wide = opened(piece, wall);
  const [edge, wideEdge] = [piece, wide].map((shape) => new Set(shape.flat().map(key)));
  return pieces(diff(piece, wide)).filter((part) => {
    const [size, length] = [area(part), part.reduce((sum, path) => sum + outlineLength(path), 0)];
    if (size < 0.03 * wall * wall) return false;
    // Approximated curves leave slivers along their edges, which don't count.
    if (length > 12 * wall) return size > 0.04 * wall * length;
    const sides = connections(part, edge!, wideEdge!);
    // A part that is connected to wide parts on one side only is a corner or a tip. Most are, so the slower check
    // below is rarely needed.
    if (sides < 2) return sides === 0;
    return pieces(inter(inter(offset(part, 0.09 * wall), wide), piece)).length > 1;
  });
}

/**
 * Returns on how many sides, at most, a thin part is connected to the wide parts. Its corner points tell: each lies
 * on the edge of the piece, on the edge of the wide parts, or where the two cross.
 */
function connections(part: Shape, edge: ReadonlySet<number>, wideEdge: ReadonlySet<number>): number {
  const corners = part.flat().map(key);
  const crossed = corners.filter((corner) => !edge.has(corner) && !wideEdge.has(corner)).length;
  const grounded = corners
    .filter((corner) => edge.has(corner) || wideEdge.has(corner))
    .map((c) => !edge.has(c));
  const sides = grounded.filter((on, i) => on && !grounded.at(i - 1)).length;
  return Math.max(sides, Math.ceil(crossed / 2), grounded.every(Boolean) ? 1 : 0);
}

const key = ({ X, Y }: Shape[number][number]): number => X * 2 ** 26 + Y;

const areClose = (a: Box, b: Box, gap: number): boolean =>
  a.x < b.x1 + gap && b.x < a.x1 + gap && a.y < b.y1 + gap && b.y < a.y1 + gap;

/** Whether a box lies inside another one, farther than `edge` from its border. */
const within = (box: Box, place: Box, edge: number): boolean =>
  box.x > place.x + edge && box.y > place.y + edge && box.x1 < place.x1 - edge && box.y1 < place.y1 - edge;

/** Returns the part of each hole that must stay open when the walls around it grow. */
function holes([, ...inner]: Shape, { gap, ring = 0 }: Limits): Shape[] {
  return inner.map((path) => {
    const hole = [path.toReversed()];
    const { w, h } = bbox(hole);
    const spare = Math.max(w, h) < 2 * ring ? 0 : (area(hole) / outlineLength(path) - gap / 2) * 0.9;
    return spare > 0 ? offset(hole, -spare) : hole;
  });
}

const outlineLength = (path: Shape[number]): number =>
  path.reduce((sum, { X, Y }, i) => {
    const next = path[(i + 1) % path.length]!;
    return sum + Math.hypot(next.X - X, next.Y - Y) / K;
  }, 0);

/** Widens the round holes that are too small for a ring. */
function withRingHoles(shape: Shape, ring: number): Shape {
  const small = pieces(shape).flatMap(([, ...inner]) =>
    inner.flatMap((path) => {
      const hole = [path.toReversed()];
      const { w, h, cx, cy } = bbox(hole);
      const diameter = Math.max(w, h);
      const round = area(hole) > 0.7 * diameter * diameter;
      return round && diameter < ring ? [scale(hole, ring / diameter, cx, cy)] : [];
    }),
  );
  return small.length > 0 ? diff(shape, ...small) : shape;
}
