/*
 * Draws a part's edges and points over its surface, with the chosen points, edges and faces
 * highlighted. Each `show` call takes the coordinates, either the surface's own or a shifted copy
 * from `movedPlaces`, and rebuilds the selection from them. Four of the drawn objects share one
 * position attribute, and an index picks what three of them draw. The chosen edges get their own
 * geometry, because wide lines store their ends differently.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Group,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  Points,
  PointsMaterial,
} from 'three';
import { LineMaterial } from 'three/examples/jsm/lines/LineMaterial.js';
import { LineSegments2 } from 'three/examples/jsm/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/examples/jsm/lines/LineSegmentsGeometry.js';
import { allEdges, edgeEnds, type Elements } from '../../core/elements.js';
import type { Surface } from '../../core/surface.js';

const CHOSEN = '#f39c12';

/** Shows the points, edges and selected faces of a part. */
export class Wire extends Group {
  private readonly lines = new LineSegments(
    new BufferGeometry(),
    new LineBasicMaterial({ color: '#1f2747', transparent: true, opacity: 0.45 }),
  );
  private readonly dots = new Points(
    new BufferGeometry(),
    new PointsMaterial({ color: '#1f2747', size: 5, sizeAttenuation: false }),
  );
  private readonly chosenDots = new Points(
    new BufferGeometry(),
    new PointsMaterial({
      color: CHOSEN,
      size: 9,
      sizeAttenuation: false,
      depthTest: false,
      transparent: true,
    }),
  );
  private readonly chosenLines = new LineSegments2(
    undefined,
    new LineMaterial({ color: CHOSEN, linewidth: 4, depthTest: false, transparent: true }),
  );
  /**
   * Lies exactly on the surface, so the polygon offset pulls it slightly towards the camera to
   * prevent flickering.
   */
  private readonly chosenFaces = new Mesh(
    new BufferGeometry(),
    new MeshBasicMaterial({
      color: CHOSEN,
      transparent: true,
      opacity: 0.55,
      depthWrite: false,
      side: 2,
      polygonOffset: true,
      polygonOffsetFactor: -1,
      polygonOffsetUnits: -1,
    }),
  );
  /**
   * The surface whose edges are in the index of `lines`. It is compared by identity, so edges
   * changed in place wouldn't show.
   */
  private surface: Surface | null = null;

  constructor() {
    super();
    // `show` writes the matrix directly. Automatic updates would overwrite it from position,
    // rotation and scale.
    this.matrixAutoUpdate = false;
    this.add(this.lines, this.dots, this.chosenFaces, this.chosenLines, this.chosenDots);
    this.children.forEach((child, i) => {
      child.renderOrder = 10 + i;
      // Bounds computed for earlier positions could hide a part that has since moved into sight.
      child.frustumCulled = false;
    });
  }

  /** `change` shows the selected points in another position, without changing the part. */
  show(surface: Surface, matrix: Matrix4, chosen: Elements, dots: boolean, change?: Matrix4): void {
    this.matrix.copy(matrix);
    this.updateMatrixWorld(true);
    const faces = surface.faces!;
    const places = change ? movedPlaces(surface.places, chosen.points, change) : surface.places;
    if (surface !== this.surface) {
      this.surface = surface;
      const edges = allEdges(faces);
      // The index has two entries per edge: 10,000 edges give 4000 / 20,000 = 0.2.
      this.lines.geometry.setIndex(new BufferAttribute(edges, 1));
      // Many edges get fainter lines. Otherwise they would black out the surface.
      this.lines.material.opacity = Math.min(0.45, Math.max(0.08, 4000 / edges.length));
    }
    const attribute = new BufferAttribute(places, 3);
    for (const drawn of [this.lines, this.dots, this.chosenFaces, this.chosenDots])
      drawn.geometry.setAttribute('position', attribute);
    this.dots.visible = dots;
    // Triangle `t` has its corners at `3 * t` onwards: triangle 4 uses entries 12 to 14.
    const tris: number[] = [];
    if (chosen.faces.size)
      faces.of.forEach(
        (face, t) => chosen.faces.has(face) && tris.push(...surface.tris.subarray(3 * t, 3 * t + 3)),
      );
    this.chosenFaces.geometry.setIndex(tris);
    this.chosenLines.visible = chosen.edges.size > 0;
    if (chosen.edges.size) {
      const ends = [...chosen.edges].flatMap(edgeEnds);
      this.chosenLines.geometry.dispose();
      this.chosenLines.geometry = new LineSegmentsGeometry();
      this.chosenLines.geometry.setPositions(ends.flatMap((p) => [...places.subarray(3 * p, 3 * p + 3)]));
    }
    // An empty index draws nothing, whereas no index would draw every point.
    this.chosenDots.geometry.setIndex(dots ? [...chosen.points] : []);
  }
}

/**
 * Returns a copy, leaving `places` untouched. The matrix is stored by columns, with the shift in
 * entries 12 to 14.
 */
export function movedPlaces(places: Float32Array, points: Iterable<number>, change: Matrix4): Float32Array {
  const out = places.slice();
  const m = change.elements;
  for (const point of points) {
    const p = 3 * point;
    // Reading from `places`, not `out`, keeps a repeated point from moving twice.
    const [x, y, z] = [places[p], places[p + 1], places[p + 2]];
    for (let i = 0; i < 3; i++) out[p + i] = m[i] * x + m[4 + i] * y + m[8 + i] * z + m[12 + i];
  }
  return out;
}
