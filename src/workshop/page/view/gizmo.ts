import { Matrix4, Plane, Vector3 } from 'three';
import { scaleFactor, sizeOf, type Box } from '../../core/geometry.js';
import type { Stage } from './stage.js';

export type Handles = 'move' | 'rotate' | 'scale';

/** What the gizmo moves. The gizmo itself changes nothing: it calls these functions. */
export interface GizmoTarget {
  handles: Handles;
  /** The bounds of the selection. */
  box: Box;
  snap: boolean;
  /** Called during a drag, with the whole change since it began. */
  preview(change: Matrix4): void;
  /** Called once at the end of a drag. */
  done(change: Matrix4): void;
  /** Called when a drag is canceled or has changed nothing, to put everything back. */
  cancel(): void;
}

type Handle = 'x' | 'y' | 'z' | 'all';
const AXES = { x: new Vector3(1, 0, 0), y: new Vector3(0, 1, 0), z: new Vector3(0, 0, 1) };
const LONG = 86;
const NS = 'http://www.w3.org/2000/svg';

/**
 * Arrows, rings or cubes around the selection, to move, turn or resize it. They are an SVG over the view. That way they
 * have the same size at any distance, are always on top, and look sharp without a graphics card.
 */
export class Gizmo {
  readonly svg = document.createElementNS(NS, 'svg');
  readonly number = document.createElement('output');
  private grip: GizmoTarget | null = null;
  private drag: { handle: Handle; start: Vector3; change: Matrix4 } | null = null;
  private readonly parts = new Map<Handle, Record<'back' | 'line' | 'tip' | 'reach', SVGPathElement>>();

  constructor(private readonly stage: Stage) {
    this.svg.classList.add('gizmo');
    this.number.className = 'gizmo-number';
    this.number.hidden = true;
    for (const handle of ['x', 'y', 'z', 'all'] as const) {
      const group = document.createElementNS(NS, 'g');
      group.dataset.handle = handle;
      const path = (name: string) => {
        const element = document.createElementNS(NS, 'path');
        element.classList.add(name);
        group.append(element);
        return element;
      };
      this.parts.set(handle, {
        back: path('back'),
        line: path('line'),
        tip: path('tip'),
        reach: path('reach'),
      });
      group.addEventListener('pointerdown', (event) => this.press(event, handle));
      this.svg.append(group);
    }
    stage.whenDrawn(() => this.update());
  }

  get dragging(): boolean {
    return this.drag !== null;
  }

  show(grip: GizmoTarget | null): void {
    if (this.drag) return;
    this.grip = grip;
    this.update();
  }

  /** Cancels the drag. Returns false if there was none. */
  cancel(): boolean {
    if (!this.drag) return false;
    this.drag = null;
    this.number.hidden = true;
    this.svg.removeAttribute('data-active');
    this.grip?.cancel();
    return true;
  }

  private get middle(): Vector3 {
    const { low, high } = this.grip!.box;
    return new Vector3(...low).add(new Vector3(...high)).multiplyScalar(0.5);
  }

  /** Millimeters per pixel, at the gizmo's distance from the camera. */
  private get pixel(): number {
    const { camera } = this.stage.rig;
    const depth = Math.max(1, this.middle.sub(camera.position).dot(this.stage.rig.looking));
    return (2 * depth * Math.tan((camera.fov * Math.PI) / 360)) / this.stage.canvas.clientHeight;
  }

  private update(): void {
    const { grip } = this;
    this.svg.toggleAttribute('hidden', !grip);
    if (!grip) return;
    this.svg.dataset.handles = grip.handles;
    const middle = this.middle;
    if (this.drag && grip.handles === 'move') middle.applyMatrix4(this.drag.change);
    const reach = LONG * this.pixel;
    const zero = this.stage.pixel(middle);
    for (const [handle, part] of this.parts) {
      if (handle === 'all') {
        const d = `M${zero.x - 6} ${zero.y - 6}h12v12h-12z`;
        part.tip.setAttribute('d', grip.handles === 'rotate' ? '' : d);
        part.reach.setAttribute('d', grip.handles === 'rotate' ? '' : d);
      } else if (grip.handles === 'rotate') this.ring(AXES[handle], middle, reach, part);
      else {
        const end = this.stage.pixel(middle.clone().addScaledVector(AXES[handle], reach));
        this.arrow(zero, end, part, grip.handles === 'scale');
      }
    }
  }

  private arrow(
    from: { x: number; y: number },
    to: { x: number; y: number },
    { back, line, tip, reach }: Record<'back' | 'line' | 'tip' | 'reach', SVGPathElement>,
    cube: boolean,
  ): void {
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const length = Math.hypot(dx, dy) || 1;
    const [x, y] = [dx / length, dy / length];
    const at = (along: number, aside: number) =>
      `${from.x + x * along - y * aside} ${from.y + y * along + x * aside}`;
    // An arrow that points towards the camera can't be dragged, so it isn't shown.
    const seen = length > 20;
    for (const path of [back, line]) path.setAttribute('d', seen ? `M${at(11, 0)}L${at(length - 8, 0)}` : '');
    const shape = cube
      ? `M${at(length - 9, -7)}L${at(length + 5, -7)}L${at(length + 5, 7)}L${at(length - 9, 7)}Z`
      : `M${at(length - 10, -8)}L${at(length + 8, 0)}L${at(length - 10, 8)}Z`;
    tip.setAttribute('d', seen ? shape : '');
    reach.setAttribute('d', seen ? `M${at(12, 0)}L${at(length + 10, 0)}` : '');
  }

  private ring(
    axis: Vector3,
    middle: Vector3,
    radius: number,
    part: Record<'back' | 'line' | 'reach' | 'tip', SVGPathElement>,
  ): void {
    const [u, v] = directionsAcross(axis);
    const toEye = this.stage.rig.camera.position.clone().sub(middle);
    let [front, back, pen] = ['', '', ''];
    for (let i = 0; i <= 72; i++) {
      const a = (i * Math.PI) / 36;
      const away = u
        .clone()
        .multiplyScalar(Math.cos(a) * radius)
        .addScaledVector(v, Math.sin(a) * radius);
      const near = away.dot(toEye) > -0.02 * radius * toEye.length();
      const { x, y } = this.stage.pixel(away.add(middle));
      const here = `${x.toFixed(1)} ${y.toFixed(1)}`;
      if (near) front += `${pen === 'near' ? 'L' : 'M'}${here}`;
      else back += `${pen === 'far' ? 'L' : 'M'}${here}`;
      pen = near ? 'near' : 'far';
    }
    part.back.setAttribute('d', back);
    part.line.setAttribute('d', front);
    part.reach.setAttribute('d', front);
    part.tip.setAttribute('d', '');
  }

  /** The point under the pointer, on the line or plane along which the handle moves. */
  private under({ clientX, clientY }: PointerEvent, handle: Handle): Vector3 | null {
    const { grip, stage } = this;
    const corner = stage.canvas.getBoundingClientRect();
    const { ray } = stage.ray(clientX - corner.left, clientY - corner.top);
    const middle = this.middle;
    if (grip!.handles === 'rotate' || (handle === 'all' && grip!.handles === 'move')) {
      const flat = handle === 'all' ? AXES.z : AXES[handle];
      return ray.intersectPlane(new Plane().setFromNormalAndCoplanarPoint(flat, middle), new Vector3());
    }
    if (handle === 'all') {
      const facing = new Plane().setFromNormalAndCoplanarPoint(stage.rig.looking, middle);
      return ray.intersectPlane(facing, new Vector3());
    }
    const axis = AXES[handle];
    const between = middle.clone().sub(ray.origin);
    const along = axis.dot(ray.direction);
    const t = (along * ray.direction.dot(between) - axis.dot(between)) / (1 - along * along || 1e-6);
    return middle.addScaledVector(axis, t);
  }

  private press(event: PointerEvent, handle: Handle): void {
    if (event.button !== 0 || !this.grip) return;
    event.preventDefault();
    event.stopPropagation();
    const start = this.under(event, handle);
    if (!start) return;
    this.drag = { handle, start, change: new Matrix4() };
    this.svg.dataset.active = handle;
    const move = (e: PointerEvent) => this.move(e);
    const end = () => {
      window.removeEventListener('pointermove', move);
      window.removeEventListener('pointerup', end);
      const { drag, grip } = this;
      if (!drag) return;
      this.drag = null;
      this.number.hidden = true;
      this.svg.removeAttribute('data-active');
      if (drag.change.equals(new Matrix4())) grip!.cancel();
      else grip!.done(drag.change);
    };
    window.addEventListener('pointermove', move);
    window.addEventListener('pointerup', end);
  }

  private move(event: PointerEvent): void {
    const { drag, grip } = this;
    if (!drag || !grip) return;
    const now = this.under(event, drag.handle);
    if (!now) return;
    const snap = grip.snap !== event.altKey;
    const { change, words } =
      grip.handles === 'move'
        ? moveBy(now.sub(drag.start), snap)
        : grip.handles === 'rotate'
          ? this.turnTo(now, drag.start, drag.handle as 'x' | 'y' | 'z', snap)
          : this.sizeTo(now, drag.start, drag.handle, snap);
    drag.change = change;
    this.number.textContent = words;
    this.number.hidden = false;
    const corner = this.stage.canvas.getBoundingClientRect();
    this.number.style.translate = `${event.clientX - corner.left + 18}px ${event.clientY - corner.top - 14}px`;
    grip.preview(change);
  }

  private turnTo(now: Vector3, start: Vector3, handle: 'x' | 'y' | 'z', snap: boolean) {
    const middle = this.middle;
    const axis = AXES[handle];
    const [from, to] = [start.clone().sub(middle), now.sub(middle)];
    let angle = (Math.atan2(from.clone().cross(to).dot(axis), from.dot(to)) * 180) / Math.PI;
    angle = snap ? Math.round(angle / 15) * 15 : Math.round(angle * 10) / 10;
    return {
      change: aroundPoint(middle, new Matrix4().makeRotationAxis(axis, (angle * Math.PI) / 180)),
      words: `${angle}°`,
    };
  }

  private sizeTo(now: Vector3, start: Vector3, handle: Handle, snap: boolean) {
    const { box } = this.grip!;
    const size = sizeOf(box);
    const middle = this.middle;
    const i = handle === 'all' ? size.indexOf(Math.max(...size)) : 'xyz'.indexOf(handle);
    const before = size[i];
    let grown: number;
    if (handle === 'all') {
      const out = (p: Vector3) =>
        p
          .clone()
          .sub(start)
          .dot(new Vector3(0, 0, 1)) + p.clone().sub(start).dot(this.right());
      grown = before + out(now) * 1.2;
    } else grown = before + (i === 2 ? 1 : 2) * now.sub(start).getComponent(i);
    const after = Math.max(0.5, snap ? Math.round(grown) : Math.round(grown * 10) / 10);
    const factor = scaleFactor(before, after);
    const factors =
      handle === 'all' ? [factor, factor, factor] : [0, 1, 2].map((k) => (k === i ? factor : 1));
    // Resizes from the bottom up, so that a part on the plate still stands on it.
    middle.z = box.low[2];
    return {
      change: aroundPoint(middle, new Matrix4().makeScale(factors[0], factors[1], factors[2])),
      words: `${after} mm`,
    };
  }

  private right(): Vector3 {
    return new Vector3(1, 0, 0).applyQuaternion(this.stage.rig.camera.quaternion);
  }
}

function moveBy(way: Vector3, snap: boolean) {
  for (const axis of ['x', 'y', 'z'] as const)
    way[axis] = snap ? Math.round(way[axis]) : Math.round(way[axis] * 10) / 10;
  const parts = [way.x, way.y, way.z].filter((v) => v !== 0);
  const words = `${(parts.length ? parts : [0]).map((v) => +v.toFixed(1)).join(', ')} mm`;
  return { change: new Matrix4().makeTranslation(way), words };
}

export function aroundPoint(middle: Vector3, change: Matrix4): Matrix4 {
  const back = middle.clone().negate();
  return new Matrix4().makeTranslation(middle).multiply(change).multiply(new Matrix4().makeTranslation(back));
}

/** Two directions that span the plane perpendicular to an axis. */
export function directionsAcross(axis: Vector3): [Vector3, Vector3] {
  const u = Math.abs(axis.z) > 0.9 ? new Vector3(1, 0, 0) : new Vector3(0, 0, 1);
  u.cross(axis).normalize();
  return [u, axis.clone().cross(u)];
}
