import type { TriList } from './mesh.js';

/** In millimeters. A wider model isn't split, because its raster would need too many cells. */
const MAX_WIDTH = 3000;

export type Flat = readonly [wide: number, deep: number];

/** The rectangle that a mesh covers on the plate. */
export interface Around {
  low: Flat;
  size: Flat;
}

export function around(lists: readonly (Float32Array | Float64Array)[]): Around {
  const low: [number, number] = [Infinity, Infinity];
  const high = [-Infinity, -Infinity];
  for (const verts of lists)
    for (let i = 0; i < verts.length; i += 3)
      for (let axis = 0; axis < 2; axis++) {
        low[axis] = Math.min(low[axis], verts[i + axis]);
        high[axis] = Math.max(high[axis], verts[i + axis]);
      }
  return { low, size: [Math.max(0, high[0] - low[0]), Math.max(0, high[1] - low[1])] };
}

/**
 * Finds the things in a model that don't touch each other. Draws the shadows of all triangles on the plate into a
 * raster of 1 mm cells: groups of cells that don't touch are different things. Things that are 2 mm apart are always
 * told apart. `count` is how many there are, and `at` returns the number of the thing at a corner's position, from 0.
 */
export function shadowsOf(lists: readonly TriList[]): {
  count: number;
  at: (x: number, y: number) => number;
} {
  const { low, size } = around(lists);
  if (!(Math.max(...size) < MAX_WIDTH)) return { count: 1, at: () => 0 };
  // Leave an empty cell all around, so that `numberGroups` needn't check for the raster's edge.
  const place = (value: number, axis: number) => value - low[axis] + 1;
  const [wide, deep] = size.map((mm) => Math.floor(mm + 1) + 2);
  const cells = new Int32Array(wide * deep);
  for (const f of lists) for (let i = 0; i < f.length; i += 9) shade(f, i, place, cells, wide);
  const count = numberGroups(cells, wide);
  return { count, at: (x, y) => cells[Math.floor(place(y, 1)) * wide + Math.floor(place(x, 0))] - 1 };
}

/** Splits a model into the things in it that don't touch each other. */
export function sideBySide(f: TriList): TriList[] {
  const { count, at } = shadowsOf([f]);
  if (count < 2) return [f];
  const sizes = new Uint32Array(count);
  for (let i = 0; i < f.length; i += 9) sizes[at(f[i], f[i + 1])] += 9;
  const things = [...sizes].map((size) => new Float32Array(size));
  const ends = new Uint32Array(count);
  for (let i = 0; i < f.length; i += 9) {
    const k = at(f[i], f[i + 1]);
    things[k].set(f.subarray(i, i + 9), ends[k]);
    ends[k] += 9;
  }
  return things;
}

/** Marks the cells below a triangle with -1. */
function shade(
  f: Float32Array,
  i: number,
  place: (value: number, axis: number) => number,
  cells: Int32Array,
  wide: number,
): void {
  const first = Math.floor(place(Math.min(f[i + 1], f[i + 4], f[i + 7]), 1));
  const last = Math.floor(place(Math.max(f[i + 1], f[i + 4], f[i + 7]), 1));
  for (let row = first; row <= last; row++) {
    let [from, to] = [Infinity, -Infinity];
    for (let k = 0; k < 9; k += 3) {
      const next = i + ((k + 3) % 9);
      const [xa, ya] = [place(f[i + k], 0), place(f[i + k + 1], 1)];
      const [xb, yb] = [place(f[next], 0), place(f[next + 1], 1)];
      if (Math.max(ya, yb) < row || Math.min(ya, yb) > row + 1) continue;
      for (let y = row; y <= row + 1; y++) {
        const x = ya === yb ? xa : xa + Math.min(1, Math.max(0, (y - ya) / (yb - ya))) * (xb - xa);
        from = Math.min(from, x);
        to = Math.max(to, x);
      }
    }
    cells.fill(-1, row * wide + Math.floor(from), row * wide + Math.floor(to) + 1);
  }
}

/**
 * Numbers the groups of marked cells from 1. Cells that touch, even at a corner, are one group. Returns how many
 * groups there are.
 */
function numberGroups(cells: Int32Array, wide: number): number {
  let count = 0;
  for (let start = 0; start < cells.length; start++) {
    if (cells[start] !== -1) continue;
    cells[start] = ++count;
    for (const open = [start]; open.length;) {
      const cell = open.pop()!;
      for (const row of [cell - wide, cell, cell + wide])
        for (let near = row - 1; near <= row + 1; near++)
          if (cells[near] === -1) {
            cells[near] = count;
            open.push(near);
          }
    }
  }
  return count;
}
