import { isModel, type Matrix, type Vec } from '../../editor/core/contract.js';
import type { Part } from './parts.js';
import { sizeOf, type Box } from './geometry.js';
import type { Surface } from './surface.js';

export interface Plane {
  at: Vec;
  normal: Vec;
}

export interface Section {
  /** Where the plane meets the surface: two points for each line, as x, y and z. */
  lines: number[];
  /** The bounds of what lies on either side. Null if there is nothing. */
  low: Box | null;
  high: Box | null;
}

const dot = (a: Vec, b: Vec) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

/** Finds out where a plane cuts the model, and how large both sides are. */
export function sectionOf(
  parts: readonly { surface: Surface; matrix: Matrix }[],
  { at, normal }: Plane,
): Section {
  const lines: number[] = [];
  const sides = [0, 1].map(() => ({
    low: [Infinity, Infinity, Infinity],
    high: [-Infinity, -Infinity, -Infinity],
  }));
  const take = (side: number, x: number, y: number, z: number) => {
    const { low, high } = sides[side];
    if (x < low[0]) low[0] = x;
    if (y < low[1]) low[1] = y;
    if (z < low[2]) low[2] = z;
    if (x > high[0]) high[0] = x;
    if (y > high[1]) high[1] = y;
    if (z > high[2]) high[2] = z;
  };
  const zero = dot(at, normal);
  for (const { surface, matrix: m } of parts) {
    const { places, tris } = surface;
    const world = new Float32Array(places.length);
    const away = new Float32Array(places.length / 3);
    for (let i = 0, p = 0; p < places.length; i++, p += 3) {
      for (let r = 0; r < 3; r++)
        world[p + r] =
          m[4 * r] * places[p] + m[4 * r + 1] * places[p + 1] + m[4 * r + 2] * places[p + 2] + m[4 * r + 3];
      away[i] = world[p] * normal[0] + world[p + 1] * normal[1] + world[p + 2] * normal[2] - zero;
      take(away[i] > 0 ? 1 : 0, world[p], world[p + 1], world[p + 2]);
    }
    for (let t = 0; t < tris.length; t += 3) {
      const up = away[tris[t]] > 0;
      if (up === away[tris[t + 1]] > 0 && up === away[tris[t + 2]] > 0) continue;
      for (let k = 0; k < 3; k++) {
        const [a, b] = [tris[t + k], tris[t + ((k + 1) % 3)]];
        if (away[a] > 0 === away[b] > 0) continue;
        const part = away[a] / (away[a] - away[b]);
        const [x, y, z] = [0, 1, 2].map(
          (i) => world[3 * a + i] + part * (world[3 * b + i] - world[3 * a + i]),
        );
        lines.push(x, y, z);
        take(0, x, y, z);
        take(1, x, y, z);
      }
    }
  }
  const [low, high] = sides.map((side) => (side.low[0] === Infinity ? null : (side as unknown as Box)));
  return { lines, low, high };
}

const touch = (a: Box, b: Box) =>
  [0, 1, 2].every((i) => a.low[i] <= b.high[i] + 0.01 && b.low[i] <= a.high[i] + 0.01);

/**
 * Groups the parts into the objects that are printed. Parts that touch are one object, but pieces that were cut apart
 * stay separate. The largest part comes first and gives the object its name. Hole blocks, supports and bought screws
 * are left out.
 */
export function printedObjects(parts: readonly Part[]): Part[][] {
  const objects: Part[][] = [];
  for (const part of parts) {
    const { piece } = part.record;
    if (!isModel(part.record)) continue;
    const near = piece
      ? []
      : objects.filter((object) => object.some(({ record }) => !record.piece && touch(record, part.record)));
    for (const object of near) objects.splice(objects.indexOf(object), 1);
    objects.push([...near.flat(), part]);
  }
  const volume = ({ record }: Part) => sizeOf(record).reduce((all, side) => all * side, 1);
  return objects.map((object) => object.sort((a, b) => volume(b) - volume(a)));
}
