import { BackSide, Ray, Vector3 } from 'three';
import type { Part } from '../../core/parts.js';
import type { Surface } from '../../core/surface.js';
import { shadingOf, treeOf } from '../view/caches.js';
import { partOf } from './stock.js';

/**
 * A photo's relief is nothing but a white lump until a light stands behind it. So it's shown as if one did: where the wall
 * is thin, it shines through.
 */
function lit(part: Part): Part {
  const { design } = part.record;
  if (!design || !partOf(design.part)?.params.some(({ type }) => type === 'photo')) return part;
  let surface = made.get(part.surface);
  if (!surface) made.set(part.surface, (surface = shining(part.surface)));
  return surface === part.surface ? part : { ...part, surface };
}

const made = new WeakMap<Surface, Surface>();

/** No picture is thicker than this, in millimetres. */
const DEEPEST = 6;

function shining(surface: Surface): Surface {
  const { colors, looks, places } = surface;
  // The picture takes by far the most triangles; a frame or a foot stays as it is.
  const counts = looks.map(() => 0);
  for (const look of colors) counts[look]++;
  const most = counts.indexOf(Math.max(...counts));
  if (counts[most] < 5000) return surface;

  const { points, normals, vertices } = shadingOf(surface);
  const inPicture = new Uint8Array(points.length);
  vertices.forEach((vertex, corner) => {
    if (colors[Math.floor(corner / 3)] === most) inPicture[vertex] = 1;
  });
  const tree = treeOf(surface);
  const ray = new Ray();
  const deep = new Float32Array(places.length / 3).fill(-1);
  const point = new Vector3();
  for (let vertex = 0; vertex < points.length; vertex++) {
    const at = points[vertex];
    if (!inPicture[vertex] || deep[at] >= 0) continue;
    ray.direction.fromArray(normals, 3 * vertex).negate();
    ray.origin.copy(point.fromArray(places, 3 * at)).addScaledVector(ray.direction, 0.02);
    deep[at] = tree.raycastFirst(ray, BackSide, 0, DEEPEST)?.distance ?? DEEPEST;
  }
  const even = soft(deep, surface.tris);
  const all = even.filter((mm) => mm >= 0 && mm < DEEPEST).sort();
  const [thin, thick] = [0.03, 0.97].map((part) => all[Math.floor(part * all.length)]);
  // A smooth wall has no picture in it.
  if (!(thick - thin > 0.4)) return surface;
  const light = even.map((mm) => (1 - Math.min(1, Math.max(0, (mm - thin) / (thick - thin)))) ** 1.25);
  return { ...surface, light, looks: looks.map((look, i) => (i === most ? { ...look, lit: true } : look)) };
}

/** At the steep edges of a relief a single point tells little: each takes in its neighbors. */
function soft(deep: Float32Array, tris: Uint32Array): Float32Array {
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
/** The same list again for the same parts, so that nobody takes it for a change. */
export function litParts(parts: readonly Part[]): readonly Part[] {
  const now = parts.map(lit);
  if (parts !== last.parts || now.some((part, i) => part.surface !== last.lit[i].surface))
    last = { parts, lit: now.every((part, i) => part === parts[i]) ? parts : now };
  return last.lit;
}
