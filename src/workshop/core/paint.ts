import type { Vec } from '../../editor/core/contract.js';
import { triangleNormals, type Around, type Faces, type Look, type Surface } from './surface.js';

/** A surface whose faces can be colored one by one. */
export type Paintable = Surface & { faces: Faces };

/**
 * The face size that this brush needs. Null if the faces are small enough, or can't get smaller. `side` is the longest
 * side of the face under the brush, `longest` that of the whole part.
 */
export function finerFor(brush: number, side: number, longest: number): number | null {
  const finest = longest / 150;
  // The extra 1% allows for rounded points.
  return side > Math.max(brush, 1.01 * finest) ? Math.max(brush / 4, finest) : null;
}

export function faceMiddles({ places, faces: { mesh, starts } }: Paintable): Float32Array {
  const middles = new Float32Array(3 * mesh.sizes.length);
  mesh.sizes.forEach((size, face) => {
    for (let c = starts[face]; c < starts[face + 1]; c++)
      for (let i = 0; i < 3; i++) middles[3 * face + i] += places[3 * mesh.corners[c] + i] / size;
  });
  return middles;
}

/** Faces whose middle lies under a round brush, and not on the far side of a wall. */
export function facesUnder(
  surface: Paintable,
  middles: Float32Array,
  at: Vec,
  normal: Vec,
  radius: number,
): number[] {
  const { faces, places, tris } = surface;
  const found: number[] = [];
  const near = new Set<number>();
  for (let f = 0; f < middles.length; f += 3) {
    const distance =
      (middles[f] - at[0]) ** 2 + (middles[f + 1] - at[1]) ** 2 + (middles[f + 2] - at[2]) ** 2;
    if (distance < radius * radius) near.add(f / 3);
  }
  if (!near.size) return found;
  const seen = new Set<number>();
  const flat = new Float32Array(3);
  for (let t = 0; t < faces.of.length; t++) {
    const face = faces.of[t];
    if (!near.has(face) || seen.has(face)) continue;
    seen.add(face);
    triangleNormals(places, tris.subarray(3 * t, 3 * t + 3), flat);
    if (flat[0] * normal[0] + flat[1] * normal[1] + flat[2] * normal[2] >= 0) found.push(face);
  }
  return found;
}

const SAME_SIDE = Math.cos((32 * Math.PI) / 180);

/** The area around a face, up to hard edges and other colors. */
export function areaAround(surface: Paintable, { starts, list }: Around, face: number): number[] {
  const { faces, places, tris, colors } = surface;
  const flat = triangleNormals(places, tris);
  const first = faces.of.indexOf(face);
  const color = colors[first];
  const seen = new Uint8Array(faces.of.length);
  const todo = [first];
  seen[first] = 1;
  const found = new Set<number>();
  const faceSameWay = (a: number, b: number) => {
    const [p, q] = [flat.subarray(3 * a, 3 * a + 3), flat.subarray(3 * b, 3 * b + 3)];
    const lengths = Math.hypot(p[0], p[1], p[2]) * Math.hypot(q[0], q[1], q[2]);
    return p[0] * q[0] + p[1] * q[1] + p[2] * q[2] >= SAME_SIDE * lengths;
  };
  while (todo.length) {
    const t = todo.pop()!;
    found.add(faces.of[t]);
    for (let side = 0; side < 3; side++) {
      const a = tris[3 * t + side];
      const b = tris[3 * t + ((side + 1) % 3)];
      for (let i = starts[a]; i < starts[a + 1]; i++) {
        const o = Math.floor(list[i] / 3);
        if (seen[o] || colors[o] !== color) continue;
        if (tris[3 * o] !== b && tris[3 * o + 1] !== b && tris[3 * o + 2] !== b) continue;
        if (faces.of[o] !== faces.of[t] && !faceSameWay(o, t)) continue;
        seen[o] = 1;
        todo.push(o);
      }
    }
  }
  return [...found];
}

/**
 * The surface with new colors for its faces. Colors that no face has anymore are removed from its list, as in the
 * engine. With `tidy` off, as during a stroke, they may stay.
 */
export function painted(
  surface: Paintable,
  faceColors: Uint16Array,
  looks: readonly Look[],
  tidy = true,
): Paintable {
  let [newColors, newLooks] = [faceColors, looks];
  if (tidy) {
    const used = [...new Set(faceColors)].sort((a, b) => a - b);
    if (used.length < looks.length) {
      const to = new Uint16Array(looks.length);
      used.forEach((color, i) => (to[color] = i));
      newColors = faceColors.map((color) => to[color]);
      newLooks = used.map((color) => looks[color]);
    }
  }
  const { faces } = surface;
  const colors = new Uint16Array(faces.of.length);
  for (let t = 0; t < colors.length; t++) colors[t] = newColors[faces.of[t]];
  return {
    ...surface,
    uv: undefined,
    colors,
    looks: newLooks,
    faces: { ...faces, mesh: { ...faces.mesh, colors: newColors } },
  };
}
