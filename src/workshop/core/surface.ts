import type { EditMesh } from '../../editor/core/contract.js';

/** How one color of a part looks in the view. */
export interface Look {
  /** "#rrggbb" */
  color: string;
  rough?: number;
  metal?: number;
  glow?: boolean;
  /** Opacity, from 0 to 1. */
  alpha?: number;
  /** Whether the picture may have transparent areas. */
  clear?: boolean;
  /** Shown as if a lamp stood behind it. The surface's `light` says how much comes through. */
  lit?: boolean;
  picture?: { type: string; bytes: Uint8Array<ArrayBuffer> };
}

/**
 * The surface of a part, in the part's own coordinates. It is never changed once it is shown: an edit makes a new one,
 * and Undo shows the old one.
 */
export interface Surface {
  /** x, y and z of each point. */
  places: Float32Array;
  /** Three point numbers a triangle. */
  tris: Uint32Array;
  /** The look of each triangle: an index into `looks`. */
  colors: Uint16Array;
  looks: readonly Look[];
  /** Where each triangle corner lies on its picture: two numbers a corner. */
  uv?: Float32Array;
  /** How much light comes through at each point, from 0 to 1. */
  light?: Float32Array;
  /** Only set while the part's faces are being edited. */
  faces?: Faces;
}

/** The faces as the engine numbers them. A face may have any number of corners. */
export interface Faces {
  mesh: EditMesh;
  /** For each triangle, the number of its face. */
  of: Uint32Array;
  /** For each face, where its corners begin in `mesh.corners`. */
  starts: Uint32Array;
}

export function fromMesh(mesh: EditMesh, looks: readonly Look[]): Surface {
  const { places, corners, sizes, colors, triangles } = mesh;
  const starts = new Uint32Array(sizes.length + 1);
  let count = 0;
  sizes.forEach((size, face) => {
    starts[face + 1] = starts[face] + size;
    count += Math.max(0, size - 2);
  });
  const tris = new Uint32Array(3 * count);
  const of = new Uint32Array(count);
  const triColors = new Uint16Array(count);
  let at = 0;
  const add = (face: number, a: number, b: number, c: number) => {
    of[at] = face;
    triColors[at] = Math.min(colors[face], looks.length - 1);
    tris.set([a, b, c], 3 * at++);
  };
  let large = 0;
  sizes.forEach((size, face) => {
    const first = starts[face];
    if (size > 4) {
      for (let i = 2; i < size; i++, large += 3)
        add(face, triangles[large], triangles[large + 1], triangles[large + 2]);
      return;
    }
    for (let i = 2; i < size; i++) add(face, corners[first], corners[first + i - 1], corners[first + i]);
  });
  return { places, tris, colors: triColors, looks, faces: { mesh, of, starts } };
}

/** Which triangle corners meet at each point: those of point p are `list[starts[p]]` up to `list[starts[p + 1]]`. */
export interface Around {
  starts: Uint32Array;
  list: Uint32Array;
}

function cornersAround(tris: Uint32Array, points: number): Around {
  const starts = new Uint32Array(points + 1);
  for (const point of tris) starts[point + 1]++;
  for (let i = 0; i < points; i++) starts[i + 1] += starts[i];
  const next = starts.slice();
  const list = new Uint32Array(tris.length);
  for (let corner = 0; corner < tris.length; corner++) list[next[tris[corner]]++] = corner;
  return { starts, list };
}

/**
 * What the graphics card draws. A point has several vertices where a hard edge or a picture's border runs through it.
 */
export interface Shaded {
  /** For each drawn vertex, the number of its point on the surface. */
  points: Uint32Array;
  /** For each triangle corner, the number of its drawn vertex. */
  vertices: Uint32Array;
  normals: Float32Array;
  uv?: Float32Array;
  /** The hard edges, as pairs of point numbers. */
  edges: Uint32Array;
  around: Around;
}

/** Faces that meet at less than about 35° are shaded as one round surface. */
const ROUND = Math.cos((35 * Math.PI) / 180);

export function shade({ places, tris, uv }: Surface): Shaded {
  const around = cornersAround(tris, places.length / 3);
  const flat = triangleNormals(places, tris);
  const vertices = new Uint32Array(tris.length);
  const points: number[] = [];
  const uvs: number[] = [];
  // Unit direction of each triangle, for comparing.
  const unit = flat.slice();
  for (let i = 0; i < unit.length; i += 3) {
    const length = Math.hypot(unit[i], unit[i + 1], unit[i + 2]) || 1;
    unit[i] /= length;
    unit[i + 1] /= length;
    unit[i + 2] /= length;
  }
  const { starts, list } = around;
  for (let point = 0; point + 1 < starts.length; point++) {
    const first = points.length;
    const leaders: number[] = [];
    for (let i = starts[point]; i < starts[point + 1]; i++) {
      const corner = list[i];
      const t = 3 * Math.floor(corner / 3);
      let vertex = 0;
      for (; vertex < leaders.length; vertex++) {
        const o = 3 * Math.floor(leaders[vertex] / 3);
        const alike = unit[t] * unit[o] + unit[t + 1] * unit[o + 1] + unit[t + 2] * unit[o + 2];
        if (alike >= ROUND && (!uv || sameUv(uv, corner, leaders[vertex]))) break;
      }
      if (vertex === leaders.length) {
        leaders.push(corner);
        points.push(point);
        if (uv) uvs.push(uv[2 * corner], uv[2 * corner + 1]);
      }
      vertices[corner] = first + vertex;
    }
  }
  const normals = new Float32Array(3 * points.length);
  const weights = tris.length / 3 < MOST_WEIGHTED ? planeAreas(places, tris, flat, unit) : null;
  for (let corner = 0; corner < tris.length; corner++) {
    const t = 3 * Math.floor(corner / 3);
    const v = 3 * vertices[corner];
    const directions = weights ? unit : flat;
    const weight = weights ? weights[t / 3] : 1;
    normals[v] += weight * directions[t];
    normals[v + 1] += weight * directions[t + 1];
    normals[v + 2] += weight * directions[t + 2];
  }
  const edges = hardEdges(tris, unit, around);
  return {
    points: Uint32Array.from(points),
    vertices,
    normals: toUnit(normals),
    uv: uv && Float32Array.from(uvs),
    edges,
    around,
  };
}

/**
 * In a surface with more triangles than this, normals aren't weighted by plane. Its triangles are small, and it would
 * take too long.
 */
const MOST_WEIGHTED = 100_000;

/**
 * The total area of the plane that each triangle lies in. It is the weight of the triangle's normal, so that a flat
 * side stays evenly lit up to its rounded edges. Weighted by their own area, the long thin triangles of such a side
 * would show as streaks.
 */
function planeAreas(places: Float32Array, tris: Uint32Array, flat: Float32Array, unit: Float32Array) {
  const count = tris.length / 3;
  const [directions, offsets, area] = [new Int32Array(count), new Int32Array(count), new Float32Array(count)];
  // Finds the first triangle of each plane by a hash of the plane's numbers. A Map would take many times as long.
  const mask = 2 ** Math.ceil(Math.log2(2 * count + 2)) - 1;
  const table = new Int32Array(mask + 1).fill(-1);
  const first = new Int32Array(count);
  // Most planes lie at round numbers, where a tiny error could round two equal planes to different steps. The odd
  // offset prevents that.
  const roundOff = (value: number, fine: number) => Math.round(value * fine + 0.137);
  for (let i = 0, t = 0; i < count; i++, t += 3) {
    const [x, y, z, p] = [unit[t], unit[t + 1], unit[t + 2], 3 * tris[t]];
    const direction =
      ((roundOff(x, 500) + 501) << 20) | ((roundOff(y, 500) + 501) << 10) | (roundOff(z, 500) + 501);
    const offset = roundOff(x * places[p] + y * places[p + 1] + z * places[p + 2], 20);
    directions[i] = direction;
    offsets[i] = offset;
    let slot = (Math.imul(direction ^ (direction >>> 15), 0x2c1b3c6d) ^ Math.imul(offset, 0x297a2d39)) >>> 0;
    for (slot = (slot ^ (slot >>> 13)) & mask; table[slot] >= 0; slot = (slot + 1) & mask)
      if (directions[table[slot]] === direction && offsets[table[slot]] === offset) break;
    if (table[slot] < 0) table[slot] = i;
    first[i] = table[slot];
    area[first[i]] += Math.hypot(flat[t], flat[t + 1], flat[t + 2]);
  }
  return Float32Array.from(first, (triangle) => area[triangle]);
}

const sameUv = (uv: Float32Array, a: number, b: number) =>
  Math.abs(uv[2 * a] - uv[2 * b]) < 1e-6 && Math.abs(uv[2 * a + 1] - uv[2 * b + 1]) < 1e-6;

function toUnit(normals: Float32Array): Float32Array {
  for (let i = 0; i < normals.length; i += 3) {
    const length = Math.hypot(normals[i], normals[i + 1], normals[i + 2]) || 1;
    normals[i] /= length;
    normals[i + 1] /= length;
    normals[i + 2] /= length;
  }
  return normals;
}

/**
 * The length of each normal depends on the size of its triangle, so that large triangles count more where several meet.
 */
export function triangleNormals(
  places: Float32Array,
  tris: Uint32Array,
  out = new Float32Array(tris.length),
) {
  for (let t = 0; t < tris.length; t += 3) normalOf(places, tris, t, out);
  return out;
}

export function normalOf(places: Float32Array, tris: Uint32Array, t: number, out: Float32Array): void {
  const [a, b, c] = [3 * tris[t], 3 * tris[t + 1], 3 * tris[t + 2]];
  const ux = places[b] - places[a];
  const uy = places[b + 1] - places[a + 1];
  const uz = places[b + 2] - places[a + 2];
  const vx = places[c] - places[a];
  const vy = places[c + 1] - places[a + 1];
  const vz = places[c + 2] - places[a + 2];
  out[t] = uy * vz - uz * vy;
  out[t + 1] = uz * vx - ux * vz;
  out[t + 2] = ux * vy - uy * vx;
}

function hardEdges(tris: Uint32Array, unit: Float32Array, { starts, list }: Around): Uint32Array {
  const edges: number[] = [];
  for (let corner = 0; corner < tris.length; corner++) {
    const t = corner - (corner % 3);
    const a = tris[corner];
    const b = tris[t + ((corner + 1) % 3)];
    let other = -1;
    for (let i = starts[a]; i < starts[a + 1]; i++) {
      const o = list[i] - (list[i] % 3);
      if (o !== t && (tris[o] === b || tris[o + 1] === b || tris[o + 2] === b)) {
        other = o;
        break;
      }
    }
    if (other >= 0 && other < t) continue;
    const alike =
      other < 0 ? -1 : unit[t] * unit[other] + unit[t + 1] * unit[other + 1] + unit[t + 2] * unit[other + 2];
    if (alike < ROUND) edges.push(a, b);
  }
  return Uint32Array.from(edges);
}

/**
 * The same surface with far fewer triangles. All vertices in one cell of a grid are merged into the first one, so thin
 * details may vanish. `cells` is the number of cells along the longest side. The vertices are shared with the original,
 * and `triangles` lists the triangles that are left.
 */
export function coarser({ places, colors }: Surface, { points, vertices }: Shaded, cells: number) {
  const low = [Infinity, Infinity, Infinity];
  const high = [-Infinity, -Infinity, -Infinity];
  for (let p = 0; p < places.length; p += 3)
    for (let i = 0; i < 3; i++) {
      if (places[p + i] < low[i]) low[i] = places[p + i];
      if (places[p + i] > high[i]) high[i] = places[p + i];
    }
  const size = Math.max(high[0] - low[0], high[1] - low[1], high[2] - low[2], 1e-6);
  const scale = (cells - 1) / size;
  const [x, y, z] = low;
  const layers = Math.floor((high[2] - z) * scale) + 1;
  const first = new Int32Array(cells * cells * layers).fill(-1);
  const to = new Uint32Array(points.length);
  for (let vertex = 0; vertex < points.length; vertex++) {
    const p = 3 * points[vertex];
    const row = Math.floor((places[p + 1] - y) * scale) + cells * Math.floor((places[p + 2] - z) * scale);
    const at = Math.floor((places[p] - x) * scale) + cells * row;
    if (first[at] < 0) first[at] = vertex;
    to[vertex] = first[at];
  }
  const kept = new Uint32Array(vertices.length);
  const triangles = new Uint32Array(colors.length);
  let count = 0;
  for (let t = 0; t < colors.length; t++) {
    const [a, b, c] = [to[vertices[3 * t]], to[vertices[3 * t + 1]], to[vertices[3 * t + 2]]];
    if (a === b || b === c || a === c) continue;
    kept[3 * count] = a;
    kept[3 * count + 1] = b;
    kept[3 * count + 2] = c;
    triangles[count++] = t;
  }
  return { vertices: kept.slice(0, 3 * count), triangles: triangles.slice(0, count) };
}

/** Sorts the triangles by look, so that each look takes only one draw call. */
export function byColor(colors: Uint16Array, vertices: Uint32Array, looks: number) {
  const counts = new Uint32Array(looks);
  for (const color of colors) counts[color]++;
  const next = new Uint32Array(looks);
  for (let i = 1; i < looks; i++) next[i] = next[i - 1] + counts[i - 1];
  const groups = Array.from(counts, (count, look) => ({ look, start: 3 * next[look], count: 3 * count }));
  const index = new Uint32Array(vertices.length);
  for (let t = 0; t < colors.length; t++) {
    const at = 3 * next[colors[t]]++;
    index[at] = vertices[3 * t];
    index[at + 1] = vertices[3 * t + 1];
    index[at + 2] = vertices[3 * t + 2];
  }
  return { index, groups: groups.filter(({ count }) => count > 0) };
}
