import type { Faces } from './surface.js';

/** What is selected of a surface: always the points, and also the faces or edges if those were clicked. */
export interface Elements {
  points: ReadonlySet<number>;
  faces: ReadonlySet<number>;
  /** Keys from `edgeKey`. */
  edges: ReadonlySet<number>;
}

export const NOTHING_SELECTED: Elements = { points: new Set(), faces: new Set(), edges: new Set() };

/** One number for an edge, whichever end comes first. Exact for up to 67 million points. */
export const edgeKey = (a: number, b: number) => (a < b ? a * 2 ** 26 + b : b * 2 ** 26 + a);
export const edgeEnds = (key: number): [number, number] => [Math.floor(key / 2 ** 26), key % 2 ** 26];

export function cornersOf({ mesh, starts }: Faces, face: number): Int32Array {
  return mesh.corners.subarray(starts[face], starts[face + 1]);
}

/** Every edge once, as two point numbers. */
export function allEdges(faces: Faces): Uint32Array {
  const seen = new Set<number>();
  for (let face = 0; face < faces.mesh.sizes.length; face++) {
    const corners = cornersOf(faces, face);
    for (let i = 0; i < corners.length; i++) seen.add(edgeKey(corners[i], corners[(i + 1) % corners.length]));
  }
  const ends = new Uint32Array(2 * seen.size);
  let at = 0;
  for (const key of seen) {
    const [a, b] = edgeEnds(key);
    ends[at++] = a;
    ends[at++] = b;
  }
  return ends;
}

export const ofPoints = (points: Iterable<number>): Elements => ({
  ...NOTHING_SELECTED,
  points: new Set(points),
});

export function ofFaces(faces: Faces, chosen: Iterable<number>): Elements {
  const set = new Set(chosen);
  return {
    ...NOTHING_SELECTED,
    faces: set,
    points: new Set([...set].flatMap((face) => [...cornersOf(faces, face)])),
  };
}

export function ofEdges(chosen: Iterable<number>): Elements {
  const set = new Set(chosen);
  return { ...NOTHING_SELECTED, edges: set, points: new Set([...set].flatMap(edgeEnds)) };
}

/** All points that are connected to the given ones by edges. */
export function connected(faces: Faces, from: ReadonlySet<number>): Set<number> {
  const group = Int32Array.from({ length: faces.mesh.places.length / 3 }, (_, i) => i);
  const root = (point: number): number => {
    let at = point;
    while (group[at] !== at) at = group[at] = group[group[at]];
    return at;
  };
  for (let face = 0; face < faces.mesh.sizes.length; face++) {
    const [first, ...others] = cornersOf(faces, face);
    for (const other of others) group[root(other)] = root(first);
  }
  const roots = new Set([...from].map(root));
  return new Set(Array.from(group.keys()).filter((point) => roots.has(root(point))));
}
