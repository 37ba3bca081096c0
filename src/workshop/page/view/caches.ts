import { BufferAttribute, BufferGeometry, Sphere, type Vector3 } from 'three';
import { CENTER, INTERSECTED, MeshBVH, NOT_INTERSECTED } from 'three-mesh-bvh';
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

/** The tree goes by these places from now on; only what a brush touched is looked at again. */
export function reshapeTree(surface: Surface, places: Float32Array, at?: Vector3, radius = 0): void {
  const tree = treeOf(surface);
  if (tree.geometry.attributes.position.array !== places)
    tree.geometry.setAttribute('position', new BufferAttribute(places, 3));
  if (!at) return tree.refit();
  const nodes = new Set<number>();
  const ball = new Sphere(at, radius * 1.2);
  tree.shapecast({
    intersectsBounds(box, _isLeaf, _score, _depth, node) {
      if (!ball.intersectsBox(box)) return NOT_INTERSECTED;
      nodes.add(node);
      return INTERSECTED;
    },
    intersectsRange: () => false,
  });
  tree.refit(nodes);
}

/** A stroke has kept these up to date in place: they now belong to the new surface. */
export function handOn(from: Surface, to: Surface): void {
  share(from, to);
  forget(from);
}

/** Only colors differ. */
export function share(from: Surface, to: Surface): void {
  const [shading, tree] = [shadings.get(from), trees.get(from)];
  if (shading) shadings.set(to, shading);
  if (tree) trees.set(to, tree);
}

export function forget(surface: Surface): void {
  shadings.delete(surface);
  trees.delete(surface);
}
