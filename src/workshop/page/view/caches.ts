import { BufferAttribute, BufferGeometry, Sphere, type Vector3 } from 'three';
import { CENTER, INTERSECTED, MeshBVH, NOT_INTERSECTED } from 'three-mesh-bvh';
import type { Matrix } from '../../../editor/core/contract.js';
import { bounds, type Box } from '../../core/geometry.js';
import { isSheet } from '../../core/sheet.js';
import { coarser, shade, type Shaded, type Surface } from '../../core/surface.js';

/** Caches for what is computed from a surface. They are kept as long as the surface is. */
const shadings = new WeakMap<Surface, Shaded>();
const trees = new WeakMap<Surface, MeshBVH>();
const roughTrees = new WeakMap<Surface, MeshBVH>();
/** Simplified triangles, by their number of grid cells. */
const simplified = new WeakMap<Surface, Map<number, ReturnType<typeof coarser>>>();

/** With this many grid cells, a simplified surface looks the same as the original in a full window. */
export const ROUGH = 256;

export function shadingOf(surface: Surface): Shaded {
  let found = shadings.get(surface);
  if (!found) shadings.set(surface, (found = shade(surface)));
  return found;
}

export function coarserOf(surface: Surface, cells: number): ReturnType<typeof coarser> {
  const known = simplified.get(surface) ?? new Map<number, ReturnType<typeof coarser>>();
  simplified.set(surface, known);
  let found = known.get(cells);
  if (!found) known.set(cells, (found = coarser(surface, shadingOf(surface), cells)));
  return found;
}

function buildTree(places: Float32Array, tris: Uint32Array): MeshBVH {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(places, 3));
  geometry.setIndex(new BufferAttribute(tris, 1));
  // "indirect" keeps the triangles in their order, because everything else refers to them by number.
  return new MeshBVH(geometry, { strategy: CENTER, indirect: true });
}

/** The search tree that finds the triangle under the pointer. */
export function treeOf(surface: Surface): MeshBVH {
  let found = trees.get(surface);
  if (!found) trees.set(surface, (found = buildTree(surface.places, surface.tris)));
  return found;
}

/** For a surface with more triangles, building the exact search tree would freeze the pointer for a moment. */
const MANY_TRIANGLES = 250_000;

/**
 * Finds the point under the pointer almost exactly, and quickly on any surface. The triangle numbers that it finds are
 * meaningless, though.
 */
export function roughTreeOf(surface: Surface): MeshBVH {
  // Editing separate faces needs the exact tree anyway.
  if (surface.colors.length <= MANY_TRIANGLES || surface.faces || trees.has(surface)) return treeOf(surface);
  let found = roughTrees.get(surface);
  if (!found) {
    const { points } = shadingOf(surface);
    const tris = coarserOf(surface, ROUGH).vertices.map((vertex) => points[vertex]);
    roughTrees.set(surface, (found = buildTree(surface.places, tris)));
  }
  return found;
}

/** Updates the search tree after points have moved. With `at` and `radius`, only in that area. */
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

/** After a brush stroke, moves the caches of the old surface to the new one. The stroke has kept them up to date. */
export function passCachesOn(from: Surface, to: Surface): void {
  roughTrees.delete(from);
  shareCaches(from, to);
  const coarse = simplified.get(to);
  dropCaches(from);
  // This simplified version is shown at rest, where the places that the brush has pulled out would look jagged. The
  // others are only shown during movement, so they can stay.
  coarse?.delete(ROUGH);
}

/** Shares the caches of one surface with another one that only has other colors. */
export function shareCaches(from: Surface, to: Surface): void {
  for (const cache of [shadings, trees, roughTrees, simplified] as WeakMap<Surface, unknown>[]) {
    const known = cache.get(from);
    if (known) cache.set(to, known);
  }
}

export function dropCaches(surface: Surface): void {
  shadings.delete(surface);
  trees.delete(surface);
  simplified.delete(surface);
  roughTrees.delete(surface);
}

/** Frees the search trees. The next click builds them again. */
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
/** The surface's bounds. They are only remembered for the last matrix. */
export function boundsOf(surface: Surface, matrix: Matrix): Box {
  const known = boxes.get(surface);
  if (known?.matrix === matrix) return known.box;
  const box = bounds(surface.places, matrix);
  boxes.set(surface, { matrix, box });
  return box;
}
