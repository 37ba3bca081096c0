import type { Size } from '../../models/core/model.js';
import type { TriList } from './mesh.js';
import type { PrintModel, PrintPart, PrintThing } from './print_model.js';
import { around, shadowsOf, type Around, type Flat } from './side_by_side.js';

/** The gap between two things on the plate, in millimeters. It leaves room for a brim around each. */
const GAP = 8;

interface Spot {
  x: number;
  y: number;
  turned: boolean;
}
/** A free rectangle of the plate, from its left front corner to its right back corner. */
type Room = [x0: number, y0: number, x1: number, y1: number];

/**
 * Places things of these sizes on one plate, the largest first, each where it leaves the least room beside it.
 * Returns the left front corner of each, by its index in `sizes`. Things that don't fit are left out. `among` are the
 * indexes to place, if not all.
 */
export function onePlate(
  sizes: readonly Flat[],
  [wide, deep]: Flat,
  among = sizes.map((_, i) => i),
): Map<number, Spot> {
  const spots = new Map<number, Spot>();
  // `rooms` are the free rectangles, which may overlap. Every thing takes its size plus the gap. The plate counts as
  // larger by one gap, because a thing at its edge needs none there.
  let rooms: Room[] = [[0, 0, wide + GAP, deep + GAP]];
  for (const i of among.toSorted((a, b) => Math.max(...sizes[b]) - Math.max(...sizes[a]))) {
    let best: (Spot & { left: number; taken: Room }) | undefined;
    for (const turned of [false, true]) {
      const [w, d] = (turned ? sizes[i].toReversed() : sizes[i]).map((size) => size + GAP);
      for (const [x, y, x1, y1] of rooms) {
        const left = Math.min(x1 - x - w, y1 - y - d);
        if (left >= 0 && !(best && best.left <= left))
          best = { x, y, turned, left, taken: [x, y, x + w, y + d] };
      }
    }
    if (!best) continue;
    spots.set(i, best);
    const [a, b, c, d] = best.taken;
    const cut = rooms.flatMap((room): Room[] => {
      const [x0, y0, x1, y1] = room;
      if (a >= x1 || c <= x0 || b >= y1 || d <= y0) return [room];
      const beside: Room[] = [
        [x0, y0, a, y1],
        [c, y0, x1, y1],
        [x0, y0, x1, b],
        [x0, d, x1, y1],
      ];
      return beside.filter((free) => free[2] - free[0] > GAP && free[3] - free[1] > GAP);
    });
    const contains = (o: Room, r: Room) => o[0] <= r[0] && o[1] <= r[1] && o[2] >= r[2] && o[3] >= r[3];
    rooms = cut.filter(
      (room, k) =>
        !cut.some((other, j) => j !== k && contains(other, room) && (j < k || !contains(room, other))),
    );
  }
  return spots;
}

/** Returns corners (x, y, z) moved to the spot, and turned if it says so. */
export function moved<T extends Float32Array | Float64Array>(
  corners: T,
  { low, size }: Around,
  spot: Spot,
): T {
  const out = corners.slice() as T;
  for (let i = 0; i < out.length; i += 3) {
    const [px, py] = [corners[i] - low[0], corners[i + 1] - low[1]];
    out[i] = spot.x + (spot.turned ? size[1] - py : px);
    out[i + 1] = spot.y + (spot.turned ? px : py);
  }
  return out;
}

/**
 * Lays out a model that reaches beyond the plate, such as a kit or a project of several plates. The model is split
 * into its loose things, and these are moved closer together. If they need several plates, those lie beside each
 * other. With `apart`, loose things become objects of their own even if the model fits.
 */
export function ontoPlates(model: PrintModel, [wide, deep]: Size, apart = false): PrintModel {
  const fits = (parts: readonly PrintPart[]) => isOn([wide, deep], aroundParts(parts));
  const fitting = fits(model.things.flatMap(({ parts }) => parts));
  const things = model.things.flatMap((thing) => (apart || !fits(thing.parts) ? looseOf(thing) : thing));
  if (fitting || things.length < 2) return things.length > model.things.length ? { ...model, things } : model;
  const boxes = things.map(({ parts }) => aroundParts(parts));
  const sizes = boxes.map(({ size }) => size);
  const plates: Map<number, Spot>[] = [];
  for (
    let left = sizes.map((_, i) => i);
    left.length > 0;
    left = left.filter((i) => !plates.at(-1)!.has(i))
  ) {
    const plate = onePlate(sizes, [wide, deep], left);
    // A thing that is larger than the plate gets one of its own.
    plates.push(plate.size > 0 ? plate : new Map([[left[0], { x: 0, y: 0, turned: false }]]));
  }
  const step = [0, 1].map((axis) => Math.max([wide, deep][axis], ...sizes.map((size) => size[axis])) + GAP);
  const across = Math.ceil(Math.sqrt(plates.length));
  plates.forEach((plate, n) => {
    const [x0, y0] = [(n % across) * step[0], -Math.floor(n / across) * step[1]];
    for (const [i, { x, y, turned }] of plate) {
      const spot = { x: x0 + x, y: y0 + y, turned };
      const parts = things[i].parts.map((part) => ({ ...part, verts: moved(part.verts, boxes[i], spot) }));
      things[i] = { ...things[i], parts };
    }
  });
  return { ...model, things, ...(plates.length > 1 && { plates: plates.length }) };
}

/**
 * Whether a model reaches beyond the plate and consists of several loose things. As a single object, it couldn't be
 * printed.
 */
export const isSpread = (f: TriList, [wide, deep]: Size): boolean =>
  !isOn([wide, deep], around([f])) && shadowsOf([f]).count > 1;

/** How far a model may be larger than the plate, in millimeters, because files round their numbers. */
const SLACK = 0.01;
const isOn = ([wide, deep]: Flat, { size }: Around) => size[0] <= wide + SLACK && size[1] <= deep + SLACK;

const aroundParts = (parts: readonly PrintPart[]) => around(parts.map(({ verts }) => verts));

/** Splits a thing into the things in it that don't touch each other. Each gets its own triangles of every part. */
function looseOf({ name, parts }: PrintThing): PrintThing[] {
  const lists = parts.map(({ verts, tri }) => {
    const f = new Float32Array(3 * tri.length);
    for (let i = 0; i < f.length; i++) f[i] = verts[3 * tri[Math.floor(i / 3)] + (i % 3)];
    return f;
  });
  const { count, at } = shadowsOf(lists);
  if (count < 2) return [{ name, parts }];
  const things = Array.from({ length: count }, (): PrintPart[] => []);
  parts.forEach((part, i) => {
    const f = lists[i];
    for (const [k, share] of sharesOf(part, (t) => at(f[9 * t], f[9 * t + 1]))) things[k].push(share);
  });
  return things.filter((own) => own.length > 0).map((own) => ({ parts: own }));
}

/**
 * Splits a part's triangles by the loose thing that they belong to. Loose things never share a corner, so each corner
 * needs only one new number.
 */
function sharesOf(part: PrintPart, thingOf: (triangle: number) => number): [number, PrintPart][] {
  const { verts, tri, paint } = part;
  const shares = new Map<number, Record<'verts' | 'tri' | 'paint', number[]>>();
  const numbers = new Int32Array(verts.length / 3).fill(-1);
  for (let t = 0; t < tri.length / 3; t++) {
    const [a, b, c] = tri.subarray(3 * t, 3 * t + 3);
    // Leave out collapsed triangles: slicers refuse a part that has no others.
    if (a === b || b === c || a === c) continue;
    const thing = thingOf(t);
    const share = shares.get(thing) ?? { verts: [], tri: [], paint: [] };
    shares.set(thing, share);
    for (const corner of [a, b, c]) {
      if (numbers[corner] < 0) {
        numbers[corner] = share.verts.length / 3;
        share.verts.push(verts[3 * corner], verts[3 * corner + 1], verts[3 * corner + 2]);
      }
      share.tri.push(numbers[corner]);
    }
    if (paint) share.paint.push(paint[t]);
  }
  return [...shares].map(([thing, own]) => [
    thing,
    {
      ...part,
      verts: Float64Array.from(own.verts),
      tri: Uint32Array.from(own.tri),
      ...(paint && { paint: Uint8Array.from(own.paint) }),
    },
  ]);
}
