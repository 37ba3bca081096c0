import { DoubleSide, Group, Matrix4, Mesh, MeshBasicMaterial, PlaneGeometry, Vector3 } from 'three';
import { LineMaterial } from 'three/examples/jsm/lines/LineMaterial.js';
import { LineSegments2 } from 'three/examples/jsm/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/examples/jsm/lines/LineSegmentsGeometry.js';
import { h } from '../../../base/page/dom.js';
import type { Vec } from '../../../editor/core/contract.js';
import type { Box } from '../../core/geometry.js';
import type { Plane, Section } from '../../core/section.js';
import { directionsAcross } from './gizmo.js';
import type { Stage } from './stage.js';

const NS = 'http://www.w3.org/2000/svg';
const BLUE = '#2f6bd0';

/** The label of one of the two pieces, beside its bracket. */
export interface PieceLabel {
  name: string;
  size: string;
  fits: boolean;
}

interface ShownCut {
  plane: Plane;
  section: Section;
  box: Box;
  /** Only for cuts straight across an axis: the axis, and the labels of the pieces on its low and high side. */
  along?: { axis: 0 | 1 | 2; labels: readonly [PieceLabel, PieceLabel] };
}

/** Shows where the model will be cut: a pane, the line on the surface, and the size of both pieces. */
export class CutPlane {
  private readonly group = new Group();
  private readonly pane = new Mesh(
    new PlaneGeometry(1, 1),
    new MeshBasicMaterial({
      color: BLUE,
      transparent: true,
      opacity: 0.36,
      side: DoubleSide,
      depthWrite: false,
    }),
  );
  private readonly rim = new LineSegments2(
    new LineSegmentsGeometry(),
    new LineMaterial({ color: BLUE, linewidth: 4 }),
  );
  private readonly svg = document.createElementNS(NS, 'svg');
  private readonly bracket = document.createElementNS(NS, 'path');
  private readonly labels = [0, 1].map(() => h('p.cut-label', h('b'), h('span.num')));
  private readonly handle = h('div.cut-handle', { 'aria-hidden': 'true' });
  private shown: ShownCut | null = null;

  /** `moved` is called while the handle is dragged, with the distance in millimeters along the plane's normal. */
  constructor(
    private readonly stage: Stage,
    moved: (mm: number) => void,
  ) {
    this.pane.renderOrder = 5;
    this.rim.renderOrder = 6;
    this.rim.frustumCulled = false;
    this.group.add(this.pane, this.rim);
    this.group.visible = false;
    stage.scene.add(this.group);
    this.svg.classList.add('cut-brackets');
    this.svg.append(this.bracket);
    stage.canvas.parentElement!.append(this.svg, ...this.labels, this.handle);
    this.handle.addEventListener('pointerdown', (event) => this.pull(event, moved));
    stage.whenDrawn(() => this.follow());
    this.show(null);
  }

  show(cut: ShownCut | null): void {
    this.shown = cut;
    this.group.visible = cut !== null;
    for (const part of [this.svg, ...this.labels, this.handle]) part.toggleAttribute('hidden', !cut);
    if (cut) {
      const { at, normal } = cut.plane;
      const n = new Vector3(...normal);
      const [u, v] = directionsAcross(n);
      const spans = [u, v].map((way) => reach(cut.box, way));
      const middle = new Vector3(...at);
      for (const [i, way] of [u, v].entries())
        middle.addScaledVector(way, (spans[i][0] + spans[i][1]) / 2 - middle.dot(way));
      const size = spans.map(([a, b]) => (b - a) * 1.12 + 12);
      this.pane.matrixAutoUpdate = false;
      this.pane.matrix
        .makeBasis(u, v, n)
        .setPosition(middle)
        .multiply(new Matrix4().makeScale(size[0], size[1], 1));
      this.pane.updateMatrixWorld(true);
      this.rim.visible = cut.section.lines.length > 0;
      if (this.rim.visible) {
        this.rim.geometry.dispose();
        this.rim.geometry = new LineSegmentsGeometry();
        this.rim.geometry.setPositions(cut.section.lines);
      }
    }
    this.stage.draw();
  }

  /** Moves the handle, brackets and labels to where the plane appears in the view. */
  private follow(): void {
    const { shown: cut, stage } = this;
    if (!cut) return;
    const grip = this.gripAt();
    this.handle.hidden = !grip;
    if (grip) {
      const next = stage.pixel(grip.clone().addScaledVector(new Vector3(...cut.plane.normal), 1));
      const { x, y } = stage.pixel(grip);
      const turn = Math.atan2(next.y - y, next.x - x) + Math.PI / 2;
      this.handle.style.transform = `translate(${x}px, ${y}px) rotate(${turn}rad)`;
    }
    const { along, box, plane } = cut;
    for (const part of [this.svg, ...this.labels]) part.toggleAttribute('hidden', !along);
    if (!along) return;
    const { axis, labels } = along;
    const edge = this.outerEdge(box, axis);
    const point = (mm: number) => {
      const at = edge.slice() as [number, number, number];
      at[axis] = mm;
      return stage.pixel(at);
    };
    const ends = [box.low[axis], plane.at[axis], box.high[axis]].map(point);
    if (axis === 2) {
      const left = Math.min(...ends.map(({ x }) => x));
      for (const end of ends) end.x = left;
    }
    // Upright brackets stand to the left of the model, the others lie below it.
    const out = axis === 2 ? { x: -26, y: 0 } : { x: 0, y: 24 };
    const tick = axis === 2 ? { x: 10, y: 0 } : { x: 0, y: -10 };
    let d = '';
    for (const i of [0, 1] as const) {
      const [a, b] = [ends[i], ends[i + 1]];
      const length = Math.hypot(b.x - a.x, b.y - a.y) || 1;
      const gap = Math.min(4, length / 3);
      const [gx, gy] = [((b.x - a.x) / length) * gap, ((b.y - a.y) / length) * gap];
      const from = { x: a.x + out.x + (i ? gx : 0), y: a.y + out.y + (i ? gy : 0) };
      const to = { x: b.x + out.x - (i ? 0 : gx), y: b.y + out.y - (i ? 0 : gy) };
      d += `M${from.x + tick.x} ${from.y + tick.y}L${from.x} ${from.y}L${to.x} ${to.y}L${to.x + tick.x} ${to.y + tick.y}`;
      const label = this.labels[i];
      const [name, size] = label.children;
      name.textContent = labels[i].name;
      size.textContent = labels[i].size;
      size.classList.toggle('fits', labels[i].fits);
      const [x, y] = [(from.x + to.x) / 2, (from.y + to.y) / 2];
      const { clientWidth, clientHeight } = stage.canvas;
      const { offsetWidth: w, offsetHeight: t } = label;
      const left = axis === 2 ? x - w - 12 : x - w / 2;
      const top = axis === 2 ? y - t / 2 : y + 8;
      label.style.translate = `${Math.max(8, Math.min(clientWidth - w - 8, left))}px ${Math.max(40, Math.min(clientHeight - t - 50, top))}px`;
    }
    this.bracket.setAttribute('d', d);
  }

  /**
   * Finds the edge of the box that the brackets are drawn beside: of those along this axis, the one that is farthest to
   * the left in the view, or the lowest one for a level axis. Returns one of its ends.
   */
  private outerEdge({ low, high }: Box, axis: 0 | 1 | 2): Vec {
    const [a, b] = [0, 1, 2].filter((i) => i !== axis);
    let best: Vec = low;
    let farthest = -Infinity;
    for (const first of [low, high])
      for (const second of [low, high]) {
        const at = low.map((v, i) => (i === a ? first[i] : i === b ? second[i] : v)) as unknown as Vec;
        if (axis !== 2 && at[2] !== low[2]) continue;
        const { x, y } = this.stage.pixel(at);
        const out = axis === 2 ? -x : y;
        if (out > farthest) [best, farthest] = [at, out];
      }
    return best;
  }

  /** The corner of the pane that is closest to the camera. The handle is there. */
  private gripAt(): Vector3 | null {
    const corners = [
      [-0.5, -0.5],
      [0.5, -0.5],
      [0.5, 0.5],
      [-0.5, 0.5],
    ].map(([x, y]) => new Vector3(x * 0.86, y * 0.86, 0).applyMatrix4(this.pane.matrix));
    const { position } = this.stage.rig.camera;
    return corners.reduce((best, corner) =>
      corner.distanceTo(position) < best.distanceTo(position) ? corner : best,
    );
  }

  private pull(event: PointerEvent, moved: (mm: number) => void): void {
    const grip = this.gripAt();
    if (!grip || !this.shown) return;
    event.preventDefault();
    const normal = new Vector3(...this.shown.plane.normal);
    const [a, b] = [grip, grip.clone().addScaledVector(normal, 1)].map((at) => this.stage.pixel(at));
    const perMillimeter = { x: b.x - a.x, y: b.y - a.y };
    const lengthSquared = perMillimeter.x ** 2 + perMillimeter.y ** 2 || 1;
    let last = event;
    const move = (now: PointerEvent) => {
      moved(
        ((now.clientX - last.clientX) * perMillimeter.x + (now.clientY - last.clientY) * perMillimeter.y) /
          lengthSquared,
      );
      last = now;
    };
    const end = () => {
      window.removeEventListener('pointermove', move);
      window.removeEventListener('pointerup', end);
    };
    window.addEventListener('pointermove', move);
    window.addEventListener('pointerup', end);
  }
}

/** The lowest and the highest position of a box along a direction. */
function reach({ low, high }: Box, way: Vector3): [number, number] {
  const distances = Array.from({ length: 8 }, (_, corner) =>
    way.dot(new Vector3(...[0, 1, 2].map((i) => (corner & (1 << i) ? high : low)[i]))),
  );
  return [Math.min(...distances), Math.max(...distances)];
}
