import { PerspectiveCamera, Quaternion, Vector3 } from 'three';
import type { Box } from '../../core/place.js';

const UP = new Vector3(0, 0, 1);
const STEEPEST = (88 * Math.PI) / 180;
const EASE_MS = 180;
/** How much of the picture a model fills. */
const FILLS = 0.74;

/** The camera always stays upright, and everything turns and zooms about the point under the pointer. */
export class Rig {
  readonly camera = new PerspectiveCamera(30, 1, 1, 5000);
  private yaw = 0.5;
  private pitch = -0.36;
  private easing: { from: Vector3; to: Vector3; yaw: number[]; pitch: number[]; began: number } | null = null;

  get looking(): Vector3 {
    const flat = Math.cos(this.pitch);
    return new Vector3(-Math.sin(this.yaw) * flat, Math.cos(this.yaw) * flat, Math.sin(this.pitch));
  }
  private get right(): Vector3 {
    return new Vector3(Math.cos(this.yaw), Math.sin(this.yaw), 0);
  }
  get moving(): boolean {
    return this.easing !== null;
  }

  turn(about: Vector3, yaw: number, pitch: number): void {
    this.easing = null;
    const steeper = Math.min(STEEPEST, Math.max(-STEEPEST, this.pitch + pitch)) - this.pitch;
    const { position } = this.camera;
    position
      .sub(about)
      .applyQuaternion(new Quaternion().setFromAxisAngle(this.right, steeper))
      .applyQuaternion(new Quaternion().setFromAxisAngle(UP, yaw))
      .add(about);
    this.yaw += yaw;
    this.pitch += steeper;
    this.aim();
  }

  /** `dx`, `dy` in pixels of a view `height` high; the point stays under the pointer. */
  slide(point: Vector3, dx: number, dy: number, height: number): void {
    this.easing = null;
    const { position, fov } = this.camera;
    const deep = Math.max(1, point.clone().sub(position).dot(this.looking));
    const pixel = (2 * deep * Math.tan((fov * Math.PI) / 360)) / height;
    const up = this.right.cross(this.looking);
    position.addScaledVector(this.right, -dx * pixel).addScaledVector(up, dy * pixel);
    this.aim();
  }

  zoom(point: Vector3, factor: number): void {
    this.easing = null;
    const away = this.camera.position.clone().sub(point);
    const long = away.length() * factor;
    if (long < 2 || long > 20_000) return;
    this.camera.position.copy(point).add(away.multiplyScalar(factor));
    this.aim();
  }

  /** Shows the whole box. `view` turns the camera too: yaw and pitch in radians. `allRound`: however it spins. */
  fit(
    box: Box,
    {
      view,
      ease = true,
      allRound = false,
    }: { view?: readonly [number, number]; ease?: boolean; allRound?: boolean } = {},
  ): void {
    const before = { at: this.camera.position.clone(), yaw: this.yaw, pitch: this.pitch };
    if (view) [this.yaw, this.pitch] = view;
    const ahead = this.looking;
    const { right } = this;
    const up = right.clone().cross(ahead);
    const low = new Vector3(...box.low);
    const high = new Vector3(...box.high);
    const corners = allRound ? rims(low, high) : cornersOf(low, high);
    const tall = Math.tan((this.camera.fov * Math.PI) / 360);
    const to = low.clone().add(high).multiplyScalar(0.5);
    to.addScaledVector(ahead, -3 * low.distanceTo(high) - 5);
    // What is nearer looks larger, so the middle of the picture isn't the middle of the box: a few steps find it.
    for (let i = 0; i < 8; i++) {
      const seen = corners.map((corner) => {
        const way = corner.clone().sub(to);
        const deep = way.dot(ahead);
        return { x: way.dot(right) / deep / tall / this.camera.aspect, y: way.dot(up) / deep / tall, deep };
      });
      const deep = seen.reduce((sum, one) => sum + one.deep, 0) / seen.length;
      const [x, y] = (['x', 'y'] as const).map((side) => {
        const all = seen.map((one) => one[side]);
        return {
          middle: (Math.max(...all) + Math.min(...all)) / 2,
          half: (Math.max(...all) - Math.min(...all)) / 2,
        };
      });
      to.addScaledVector(right, x.middle * deep * tall * this.camera.aspect);
      to.addScaledVector(up, y.middle * deep * tall);
      const nearest = Math.min(...seen.map((one) => one.deep));
      to.addScaledVector(ahead, Math.min(nearest * 0.6, deep * (1 - Math.max(x.half, y.half) / FILLS)));
    }
    if (ease && !matchMedia('(prefers-reduced-motion: reduce)').matches) {
      this.easing = {
        from: before.at,
        to,
        yaw: [before.yaw, this.yaw],
        pitch: [before.pitch, this.pitch],
        began: performance.now(),
      };
      [this.yaw, this.pitch] = [before.yaw, before.pitch];
    } else {
      this.easing = null;
      this.camera.position.copy(to);
    }
    this.aim();
  }

  /** One picture further on the way that `fit` began. */
  step(): void {
    const way = this.easing;
    if (!way) return;
    const t = Math.min(1, (performance.now() - way.began) / EASE_MS);
    const eased = 1 - (1 - t) ** 3;
    this.camera.position.lerpVectors(way.from, way.to, eased);
    this.yaw = way.yaw[0] + (way.yaw[1] - way.yaw[0]) * eased;
    this.pitch = way.pitch[0] + (way.pitch[1] - way.pitch[0]) * eased;
    if (t === 1) this.easing = null;
    this.aim();
  }

  private aim(): void {
    const { camera } = this;
    camera.up.copy(UP);
    camera.lookAt(camera.position.clone().add(this.looking));
    camera.updateMatrixWorld();
  }
}

function cornersOf(low: Vector3, high: Vector3): Vector3[] {
  return [0, 1, 2, 3, 4, 5, 6, 7].map(
    (corner) =>
      new Vector3((corner & 1 ? high : low).x, (corner & 2 ? high : low).y, (corner & 4 ? high : low).z),
  );
}

/** The upper and lower edge of all the room that a spinning box takes. */
function rims(low: Vector3, high: Vector3): Vector3[] {
  const reach = Math.hypot(high.x - low.x, high.y - low.y) / 2;
  return Array.from({ length: 32 }, (_, i) => {
    const angle = (i * Math.PI) / 8;
    return new Vector3(
      (low.x + high.x) / 2 + reach * Math.cos(angle),
      (low.y + high.y) / 2 + reach * Math.sin(angle),
      (i < 16 ? low : high).z,
    );
  });
}
