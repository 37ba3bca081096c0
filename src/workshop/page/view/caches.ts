import { BufferAttribute, BufferGeometry, Sphere, type Vector3 } from 'three';
import { CENTER, INTERSECTED, MeshBVH, NOT_INTERSECTED } from 'three-mesh-bvh';
import type { Matrix } from '../../../editor/core/contract.js';
import { bounds, type Box } from '../../core/place.js';
import { isSheet } from '../../core/sheet.js';
import { coarser, shade, type Shaded, type Surface } from '../../core/surface.js';

/** What is worked out from a surface, once, as long as somebody holds the surface. */
const shadings = new WeakMap<Surface, Shaded>();
const trees = new WeakMap<Surface, MeshBVH>();
const roughTrees = new WeakMap<Surface, MeshBVH>();
/** By how many cells they come from. */
const fewer = new WeakMap<Surface, Map<number, ReturnType<typeof coarser>>>();

/** Cells across a surface that nobody can tell from the whole one in a full window. */
export const ROUGH = 256;

export function shadingOf(surface: Surface): Shaded {
  let found = shadings.get(surface);
  if (!found) shadings.set(surface, (found = shade(surface)));
  return found;
}

export function coarserOf(surface: Surface, cells: number): ReturnType<typeof coarser> {
  const known = fewer.get(surface) ?? new Map<number, ReturnType<typeof coarser>>();
  fewer.set(surface, known);
  let found = known.get(cells);
  if (!found) known.set(cells, (found = coarser(surface, shadingOf(surface), cells)));
  return found;
}

function grow(places: Float32Array, tris: Uint32Array): MeshBVH {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(places, 3));
  geometry.setIndex(new BufferAttribute(tris, 1));
  // "indirect" leaves the triangles in their order, by which everything else counts them.
  return new MeshBVH(geometry, { strategy: CENTER, indirect: true });
}

/** The search tree that finds the triangle under the pointer. */
export function treeOf(surface: Surface): MeshBVH {
  let found = trees.get(surface);
  if (!found) trees.set(surface, (found = grow(surface.places, surface.tris)));
  return found;
}

/** A tree for all triangles of a surface this large would stop the pointer for a moment. */
const MANY_TRIANGLES = 250_000;

/** Finds the place under the pointer to a hair, but not always the triangle: its numbers mean nothing. */
export function roughTreeOf(surface: Surface): MeshBVH {
  // Who edits its faces needs the whole tree anyway.
  if (surface.colors.length <= MANY_TRIANGLES || surface.faces || trees.has(surface)) return treeOf(surface);
  let found = roughTrees.get(surface);
  if (!found) {
    const { points } = shadingOf(surface);
    const tris = coarserOf(surface, ROUGH).vertices.map((vertex) => points[vertex]);
    roughTrees.set(surface, (found = grow(surface.places, tris)));
  }
  return found;
}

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
  roughTrees.delete(from);
  share(from, to);
  const coarse = fewer.get(to);
  forget(from);
  // While things move the old cells will do, but at rest a pulled-out place would show them.
  coarse?.delete(ROUGH);
}

/** Only colors differ. */
export function share(from: Surface, to: Surface): void {
  for (const cache of [shadings, trees, roughTrees, fewer] as WeakMap<Surface, unknown>[]) {
    const known = cache.get(from);
    if (known) cache.set(to, known);
  }
}

export function forget(surface: Surface): void {
  shadings.delete(surface);
  trees.delete(surface);
  fewer.delete(surface);
  roughTrees.delete(surface);
}

/** They grow again with the next click. */
export function dropTrees(surface: Surface): void {
  trees.delete(surface);
  roughTrees.delete(surface);
}

const sheets = new WeakMap<Surface, boolean>();
export function isThin(surface: Surface): boolean {
  let known = sheets.get(surface);
  if (known === undefined) sheets.set(surface, (known = isSheet(surface)));
  return known;
}

const boxes = new WeakMap<Surface, { matrix: Matrix; box: Box }>();
/** Around it where it last stood. */
export function boundsOf(surface: Surface, matrix: Matrix): Box {
  const known = boxes.get(surface);
  if (known?.matrix === matrix) return known.box;
  const box = bounds(surface.places, matrix);
  boxes.set(surface, { matrix, box });
  return box;
}
