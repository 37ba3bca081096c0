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

/** What still comes out when a layer is made, in mm at its final size. */
export interface Least {
  /** Narrower lines tear, burn away or can't be followed. */
  wall: number;
  /** Room that stays open inside a letter and beside one. */
  gap: number;
  /** Smaller pieces and holes, in mm², are lost. */
  speck: number;
  /** How tall words must be, and those in a script. */
  words: readonly [plain: number, script: number];
  /** A smaller hole takes no ring. */
  ring?: number;
}

const BLADE: Least = { wall: 0.45, gap: 0.4, speck: 0.3, words: [3.5, 5] };
const LASER: Least = { wall: 0.9, gap: 0.3, speck: 0.3, words: [2, 2] };
const ENGRAVING: Least = { wall: 0.25, gap: 0.2, speck: 0.03, words: [2, 2] };

/** A laser cuts the lowest layer out, which then hangs on a ring, and engraves the others on it unless they are `cut`. */
export function leastOf(use: Use, layer: number, cut = false): Least {
  if (use !== 'laser') return BLADE;
  if (layer === 0) return { ...LASER, ring: 1.1 };
  return cut ? LASER : ENGRAVING;
}

export interface Held {
  shape: Shape;
  /** Somewhere there was no room to make it wide enough. */
  thin: boolean;
}

/** `shape`, in mm at its final size, with whatever would tear or burn away made just wide enough. */
export function hold(shape: Shape, least: Least): Held {
  // The dot of an i first: once letters have taken the room around it, it stays too small and is lost.
  const all = pieces(least.ring ? ringed(shape, least.ring) : shape).toSorted((a, b) => area(a) - area(b));
  let [changed, thin] = [false, false];
  for (const [i, piece] of all.entries()) {
    let parts = weak(piece, least.wall);
    if (parts.length === 0) continue;
    changed = true;
    const box = bbox(piece);
    // Its neighbours as they are by now: those before it may have grown towards it.
    const near = all.filter((other) => other !== piece && meet(bbox(other), box, least.gap + least.wall));
    const open = union(...near.map((other) => offset(other, least.gap)), ...holes(piece, least));
    // Only the places around the thin parts are worked on: the rest of a long word would take far longer.
    const room = 3 * least.wall;
    const places = parts.map((part) => {
      const { x, y, w, h } = bbox(part);
      return rect(x - room, y - room, w + 2 * room, h + 2 * room);
    });
    const boxes = places.map(bbox);
    const inside = (part: Shape): boolean => boxes.some((place) => within(bbox(part), place, least.wall));
    let out = inter(piece, union(...places));
    for (let i = 0; i < ROUNDS && parts.length > 0; i++) {
      out = union(out, diff(grown(out, parts.flat(), least.wall), open));
      parts = weak(out, 0.95 * least.wall).filter(inside);
    }
    thin ||= parts.length > 0 && weak(out, 0.8 * least.wall).some(inside);
    all[i] = union(piece, out);
  }
  return { shape: changed || least.ring ? union(...all) : shape, thin };
}

/** Beside a hole a wall only grows away from it, so that once isn't enough. */
const ROUNDS = 3;
const LEVELS = [0.25, 0.5, 0.75, 1];

/** Thin parts of a piece, the wider the thinner they are. */
function grown(piece: Shape, parts: Shape, wall: number): Shape {
  const levels = LEVELS.map((level) => {
    if (level === 1) return offset(parts, wall / 8);
    // Corners are left out: every line has some.
    const corner = 0.12 * (level * wall) ** 2;
    const thinner = pieces(diff(parts, opened(piece, level * wall))).filter((part) => area(part) > corner);
    return offset(thinner.flat(), ((1.25 - level) * wall) / 2);
  });
  return union(...levels);
}

/** Where a disc as wide as `wall` finds room, and a hair more: a flattened curve isn't quite round. */
const opened = (piece: Shape, wall: number): Shape => offset(offset(piece, -wall / 2), 0.53 * wall);

/** The parts of a piece that are too thin: long lines and bridges, but no corner and no point. */
export function weak(piece: Shape, wall: number): Shape[] {
  const firm = opened(piece, wall);
  const [edge, ground] = [piece, firm].map((shape) => new Set(shape.flat().map(key)));
  return pieces(diff(piece, firm)).filter((part) => {
    const [size, length] = [area(part), part.reduce((sum, path) => sum + outline(path), 0)];
    if (size < 0.03 * wall * wall) return false;
    // A flattened curve leaves slivers along its edge.
    if (length > 12 * wall) return size > 0.04 * wall * length;
    const stands = standing(part, edge!, ground!);
    // What ends in a point stands on firm ground once. Most parts are such corners, and need no closer look.
    if (stands < 2) return stands === 0;
    return pieces(inter(inter(offset(part, 0.09 * wall), firm), piece)).length > 1;
  });
}

/**
 * On how many sides a part may stand on firm ground, told by its corners: they lie on the piece's edge, on the
 * ground's, or where the two cross.
 */
function standing(part: Shape, edge: ReadonlySet<number>, ground: ReadonlySet<number>): number {
  const corners = part.flat().map(key);
  const crossed = corners.filter((corner) => !edge.has(corner) && !ground.has(corner)).length;
  const grounded = corners
    .filter((corner) => edge.has(corner) || ground.has(corner))
    .map((c) => !edge.has(c));
  const sides = grounded.filter((on, i) => on && !grounded.at(i - 1)).length;
  return Math.max(sides, Math.ceil(crossed / 2), grounded.every(Boolean) ? 1 : 0);
}

const key = ({ X, Y }: Shape[number][number]): number => X * 2 ** 26 + Y;

const meet = (a: Box, b: Box, gap: number): boolean =>
  a.x < b.x1 + gap && b.x < a.x1 + gap && a.y < b.y1 + gap && b.y < a.y1 + gap;

/** Whether a box lies in a place, away from its edge. */
const within = (box: Box, place: Box, edge: number): boolean =>
  box.x > place.x + edge && box.y > place.y + edge && box.x1 < place.x1 - edge && box.y1 < place.y1 - edge;

/** The part of each hole that a thicker wall must leave open. */
function holes([, ...inner]: Shape, { gap, ring = 0 }: Least): Shape[] {
  return inner.map((path) => {
    const hole = [path.toReversed()];
    const { w, h } = bbox(hole);
    const spare = Math.max(w, h) < 2 * ring ? 0 : (area(hole) / outline(path) - gap / 2) * 0.9;
    return spare > 0 ? offset(hole, -spare) : hole;
  });
}

/** The length of an outline in mm. */
const outline = (path: Shape[number]): number =>
  path.reduce((sum, { X, Y }, i) => {
    const next = path[(i + 1) % path.length]!;
    return sum + Math.hypot(next.X - X, next.Y - Y) / K;
  }, 0);

/** Holes for a ring as wide as the ring needs. */
function ringed(shape: Shape, ring: number): Shape {
  const small = pieces(shape).flatMap(([, ...inner]) =>
    inner.flatMap((path) => {
      const hole = [path.toReversed()];
      const { w, h, cx, cy } = bbox(hole);
      const wide = Math.max(w, h);
      const round = area(hole) > 0.7 * wide * wide;
      return round && wide < ring ? [scale(hole, ring / wide, cx, cy)] : [];
    }),
  );
  return small.length > 0 ? diff(shape, ...small) : shape;
}
