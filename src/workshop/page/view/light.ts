import {
  BackSide,
  BoxGeometry,
  DirectionalLight,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  PMREMGenerator,
  Scene,
  type WebGLRenderer,
} from 'three';
import type { Vec } from '../../../editor/core/contract.js';
import type { Box } from '../../core/geometry.js';

/** The direction from the model to the lamp. */
const ASIDE: Vec = [-0.9, -1.35, 1.6];
export const LAMP = ASIDE.map((way) => way / Math.hypot(...ASIDE));

/** One warm lamp high on the left, and the reflection of a room with soft boxes. Needs a graphics card. */
export class Light {
  readonly lamp = new DirectionalLight('#fff1da', 1.55);
  readonly sky = new HemisphereLight('#fffaf0', '#cfc2a8', 0.35);

  constructor(private readonly scene: Scene) {
    this.lamp.castShadow = true;
    this.lamp.shadow.mapSize.set(2048, 2048);
    this.lamp.shadow.radius = 6;
    this.lamp.shadow.bias = -0.0004;
    this.lamp.shadow.intensity = 0.75;
    scene.add(this.lamp, this.lamp.target, this.sky);
  }

  /** Draws the reflection. This has to be done again after the WebGL context was lost. */
  bake(renderer: WebGLRenderer): void {
    const room = new Scene();
    const wall = new Mesh(
      new BoxGeometry(20, 20, 12),
      new MeshBasicMaterial({ color: '#b3a68e', side: BackSide }),
    );
    room.add(wall);
    for (const [x, y, z, w, d, h, strength] of [
      [-4, -3, 5.8, 8, 7, 0.1, 9],
      [9.8, -2, 1, 0.1, 8, 5, 3],
      [-2, 9.8, 2, 9, 0.1, 5, 2.2],
    ]) {
      const lamp = new Mesh(new BoxGeometry(w, d, h), new MeshBasicMaterial({ color: '#fff4e2' }));
      lamp.material.color.multiplyScalar(strength);
      lamp.position.set(x, y, z);
      room.add(lamp);
    }
    const maker = new PMREMGenerator(renderer);
    this.scene.environment?.dispose();
    this.scene.environment = maker.fromScene(room, 0.03).texture;
    this.scene.environmentIntensity = 0.6;
    maker.dispose();
  }

  /** Aims the lamp so that its shadow map covers just the model. */
  over(box: Box | null): void {
    const { low, high } = box ?? { low: [-50, -50, 0], high: [50, 50, 50] };
    const reach = Math.hypot(high[0] - low[0], high[1] - low[1], high[2] - low[2]) * 0.75 + 10;
    const { lamp } = this;
    lamp.target.position.set((low[0] + high[0]) / 2, (low[1] + high[1]) / 2, (low[2] + high[2]) / 2);
    lamp.position.copy(lamp.target.position);
    lamp.position.x += reach * ASIDE[0];
    lamp.position.y += reach * ASIDE[1];
    lamp.position.z += reach * ASIDE[2];
    const { camera } = lamp.shadow;
    [camera.left, camera.right, camera.bottom, camera.top] = [-reach, reach, -reach, reach];
    [camera.near, camera.far] = [0.1, reach * 5];
    camera.updateProjectionMatrix();
    lamp.target.updateMatrixWorld();
    lamp.updateMatrixWorld();
  }
}
