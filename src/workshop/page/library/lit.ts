import { BackSide, Ray, Vector3 } from 'three';
import type { Part } from '../../core/parts.js';
import type { Surface } from '../../core/surface.js';
import { shadingOf, treeOf } from '../view/caches.js';
import { partOf } from './stock.js';

/**
 * A photo that is printed as a relief only shows its picture with a light behind it. So the view shows it that way:
 * bright where the wall is thin.
 */
function litPart(part: Part): Part {
  const { design } = part.record;
  if (!design || !partOf(design.part)?.params.some(({ type }) => type === 'photo')) return part;
  let surface = litSurfaces.get(part.surface);
  if (!surface) litSurfaces.set(part.surface, (surface = litFromBehind(part.surface)));
  return surface === part.surface ? part : { ...part, surface };
}

const litSurfaces = new WeakMap<Surface, Surface>();

/** The relief of a photo is never thicker than this, in millimeters. */
const DEEPEST = 6;

function litFromBehind(surface: Surface): Surface {
  const { colors, looks, places } = surface;
  // The color with the most triangles belongs to the picture. A frame or a foot has far fewer, and stays as it is.
  const counts = looks.map(() => 0);
  for (const look of colors) counts[look]++;
  const pictureLook = counts.indexOf(Math.max(...counts));
  if (counts[pictureLook] < 5000) return surface;

  const { points, normals, vertices } = shadingOf(surface);
  const inPicture = new Uint8Array(points.length);
  vertices.forEach((vertex, corner) => {
    if (colors[Math.floor(corner / 3)] === pictureLook) inPicture[vertex] = 1;
  });
  const tree = treeOf(surface);
  const ray = new Ray();
  const thickness = new Float32Array(places.length / 3).fill(-1);
  const point = new Vector3();
  for (let vertex = 0; vertex < points.length; vertex++) {
    const at = points[vertex];
    if (!inPicture[vertex] || thickness[at] >= 0) continue;
    ray.direction.fromArray(normals, 3 * vertex).negate();
    ray.origin.copy(point.fromArray(places, 3 * at)).addScaledVector(ray.direction, 0.02);
    thickness[at] = tree.raycastFirst(ray, BackSide, 0, DEEPEST)?.distance ?? DEEPEST;
  }
  const even = averaged(thickness, surface.tris);
  const sorted = even.filter((mm) => mm >= 0 && mm < DEEPEST).sort();
  const [thin, thick] = [0.03, 0.97].map((part) => sorted[Math.floor(part * sorted.length)]);
  // A wall of even thickness has no picture in it.
  if (!(thick - thin > 0.4)) return surface;
  const light = even.map((mm) => (1 - Math.min(1, Math.max(0, (mm - thin) / (thick - thin)))) ** 1.25);
  return {
    ...surface,
    light,
    looks: looks.map((look, i) => (i === pictureLook ? { ...look, lit: true } : look)),
  };
}

/**
 * Averages each point's thickness with its neighbors, because single points are unreliable at the steep edges of a
 * relief.
 */
function averaged(deep: Float32Array, tris: Uint32Array): Float32Array {
  const sum = deep.slice();
  const count = new Uint16Array(deep.length).fill(1);
  for (let i = 0; i < tris.length; i++) {
    const [a, b] = [tris[i], tris[i % 3 === 2 ? i - 2 : i + 1]];
    if (deep[a] < 0 || deep[b] < 0) continue;
    sum[a] += deep[b];
    sum[b] += deep[a];
    count[a]++;
    count[b]++;
  }
  return sum.map((mm, i) => mm / count[i]);
}

let last: { parts: readonly Part[]; lit: readonly Part[] } = { parts: [], lit: [] };
/**
 * Returns the parts as `litPart` shows them. If none has changed, it returns the same array as last time, because the
 * view redraws the model for a new one.
 */
export function litParts(parts: readonly Part[]): readonly Part[] {
  const now = parts.map(litPart);
  if (parts !== last.parts || now.some((part, i) => part.surface !== last.lit[i].surface))
    last = { parts, lit: now.every((part, i) => part === parts[i]) ? parts : now };
  return last.lit;
}
