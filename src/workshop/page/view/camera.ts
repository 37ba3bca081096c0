import { PerspectiveCamera, Quaternion, Vector3 } from 'three';
import type { Box } from '../../core/geometry.js';

const UP = new Vector3(0, 0, 1);
const STEEPEST = (88 * Math.PI) / 180;
const EASE_MS = 180;
/** The share of the view that a fitted model fills. */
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

  /** `dx` and `dy` are pixels in a view that is `height` pixels high. The point stays under the pointer. */
  slide(point: Vector3, dx: number, dy: number, height: number): void {
    this.easing = null;
    const { position, fov } = this.camera;
    const depth = Math.max(1, point.clone().sub(position).dot(this.looking));
    const pixel = (2 * depth * Math.tan((fov * Math.PI) / 360)) / height;
    const up = this.right.cross(this.looking);
    position.addScaledVector(this.right, -dx * pixel).addScaledVector(up, dy * pixel);
    this.aim();
  }

  zoom(point: Vector3, factor: number): void {
    this.easing = null;
    const away = this.camera.position.clone().sub(point);
    const distance = away.length() * factor;
    if (distance < 2 || distance > 20_000) return;
    this.camera.position.copy(point).add(away.multiplyScalar(factor));
    this.aim();
  }

  /**
   * Shows the whole box. `view` also turns the camera: yaw and pitch in radians. With `allRound`, the box stays in view
   * while it spins.
   */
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
    // Near things look larger, so the middle of the picture isn't the middle of the box. A few iterations find it.
    for (let i = 0; i < 8; i++) {
      const seen = corners.map((corner) => {
        const toCorner = corner.clone().sub(to);
        const deep = toCorner.dot(ahead);
        return {
          x: toCorner.dot(right) / deep / tall / this.camera.aspect,
          y: toCorner.dot(up) / deep / tall,
          deep,
        };
      });
      const averageDepth = seen.reduce((sum, corner) => sum + corner.deep, 0) / seen.length;
      const [x, y] = (['x', 'y'] as const).map((side) => {
        const all = seen.map((corner) => corner[side]);
        return {
          middle: (Math.max(...all) + Math.min(...all)) / 2,
          half: (Math.max(...all) - Math.min(...all)) / 2,
        };
      });
      to.addScaledVector(right, x.middle * averageDepth * tall * this.camera.aspect);
      to.addScaledVector(up, y.middle * averageDepth * tall);
      const nearest = Math.min(...seen.map((corner) => corner.deep));
      to.addScaledVector(
        ahead,
        Math.min(nearest * 0.6, averageDepth * (1 - Math.max(x.half, y.half) / FILLS)),
      );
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

  /** Moves the camera on by one frame, in the animation that `fit` has started. */
  step(): void {
    const easing = this.easing;
    if (!easing) return;
    const t = Math.min(1, (performance.now() - easing.began) / EASE_MS);
    const eased = 1 - (1 - t) ** 3;
    this.camera.position.lerpVectors(easing.from, easing.to, eased);
    this.yaw = easing.yaw[0] + (easing.yaw[1] - easing.yaw[0]) * eased;
    this.pitch = easing.pitch[0] + (easing.pitch[1] - easing.pitch[0]) * eased;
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

/** Points on the top and bottom edge of the cylinder that a spinning box takes up. */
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
