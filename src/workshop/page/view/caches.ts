import { BufferAttribute, BufferGeometry } from 'three';
import { CENTER, MeshBVH } from 'three-mesh-bvh';
import { shade, type Shaded, type Surface } from '../../core/surface.js';

/** What is worked out from a surface, once, as long as somebody holds the surface. */
const shadings = new WeakMap<Surface, Shaded>();
const trees = new WeakMap<Surface, MeshBVH>();

export function shadingOf(surface: Surface): Shaded {
  let found = shadings.get(surface);
  if (!found) shadings.set(surface, (found = shade(surface)));
  return found;
}

/** The search tree that finds the triangle under the pointer. */
export function treeOf(surface: Surface): MeshBVH {
  let found = trees.get(surface);
  if (!found) {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new BufferAttribute(surface.places, 3));
    geometry.setIndex(new BufferAttribute(surface.tris, 1));
    // "indirect" leaves the triangles in their order, by which everything else counts them.
    trees.set(surface, (found = new MeshBVH(geometry, { strategy: CENTER, indirect: true })));
  }
  return found;
}

export const hasTree = (surface: Surface) => trees.has(surface);

/** A stroke has kept these up to date in place: they now belong to the new surface. */
export function handOn(from: Surface, to: Surface): void {
  const [shading, tree] = [shadings.get(from), trees.get(from)];
  if (shading) shadings.set(to, shading);
  if (tree) trees.set(to, tree);
  shadings.delete(from);
  trees.delete(from);
}
