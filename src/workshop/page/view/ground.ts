import {
  CanvasTexture,
  Color,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  NoToneMapping,
  PlaneGeometry,
  ShaderMaterial,
  SRGBColorSpace,
  Vector2,
  Vector3,
  type Camera,
  type Object3D,
  type Scene,
  type WebGLRenderer,
} from 'three';
import type { Box } from '../../core/geometry.js';
import { LAMP } from './light.js';
import { PlateShadow } from './plate_shadow.js';

/** How far the lamp shifts a shadow in x and y, for each millimeter of height. */
const SHADOW_SHIFT = [-LAMP[0] / LAMP[2], -LAMP[1] / LAMP[2]];

/** Width and height in pixels of the robot helper, which covers the lower left corner of the view. */
const HELPER = [180, 85];

/** The build plate with its 10 mm grid, and the model's soft shadows on it. */
export class Ground extends Group {
  private readonly plate: Mesh<PlaneGeometry, ShaderMaterial>;
  /** The shadow right below the model, dark where the model touches the plate. */
  private readonly contact = new PlateShadow('#3d2f14', 0.5, {
    uniforms: { reach: { value: 50 } },
    vertexShader: `varying float up;
      void main() {
        vec4 world = modelMatrix * vec4(position, 1.);
        up = world.z;
        gl_Position = projectionMatrix * viewMatrix * world;
      }`,
    fragmentShader: `varying float up; uniform float reach;
      void main() { gl_FragColor = vec4(0., 0., 0., pow(clamp(1. - up / reach, 0., 1.), 2.)); }`,
  });
  /** The shadow that the lamp casts to the side. */
  private readonly cast = new PlateShadow('#4a3a1c', 0.2, {
    vertexShader: `void main() {
        vec4 world = modelMatrix * vec4(position, 1.);
        world.xy += max(0., world.z) * vec2(${SHADOW_SHIFT.map((way) => way.toFixed(4)).join()});
        gl_Position = projectionMatrix * viewMatrix * world;
      }`,
    fragmentShader: 'void main() { gl_FragColor = vec4(0., 0., 0., 1.); }',
  });
  private labels: { mesh: Mesh; near: Vector3; far: Vector3 }[] = [];

  constructor() {
    super();
    this.plate = new Mesh(
      new PlaneGeometry(1, 1),
      new ShaderMaterial({
        transparent: true,
        depthWrite: false,
        side: DoubleSide,
        uniforms: { size: { value: new Vector2(220, 220) }, ink: { value: new Color('#8a7650') } },
        vertexShader: `varying vec2 mm; uniform vec2 size;
          void main() { mm = position.xy * size; gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.); }`,
        // Lines one pixel wide at any distance, without antialiasing.
        fragmentShader: `varying vec2 mm; uniform vec2 size; uniform vec3 ink;
          float line(vec2 p, float step) {
            vec2 w = fwidth(p / step);
            vec2 d = abs(fract(p / step - .5) - .5) / max(w, 1e-5);
            float near = 1. - min(min(d.x, d.y), 1.);
            return near * clamp(.6 / max(w.x, w.y) * .25, 0., 1.);
          }
          void main() {
            vec2 edge = (size * .5 - abs(mm)) / max(fwidth(mm), vec2(1e-5));
            float border = 1. - clamp(min(edge.x, edge.y) - 1., 0., 1.);
            float a = max(border * .75, max(line(mm, 10.) * .28, line(mm, 50.) * .42));
            gl_FragColor = vec4(ink, max(a, .035));
            #include <colorspace_fragment>
          }`,
      }),
    );
    [this.plate, this.cast, this.contact].forEach((mesh, i) => (mesh.renderOrder = i - 10));
    this.add(this.plate, this.cast, this.contact);
    this.setPlate(220, 220);
  }

  /** Sets the size of the printer's plate, and writes it along two edges. Returns false if nothing has changed. */
  setPlate(width: number, depth: number): boolean {
    const { scale } = this.plate;
    if (scale.x === width && scale.y === depth) return false;
    this.remove(...this.labels.map(({ mesh }) => mesh));
    const [across, along] = [label(`${width} mm`), label(`${depth} mm`)];
    along.rotation.z = Math.PI / 2;
    const beside = (mesh: Mesh, x: number, y: number) => ({
      mesh,
      near: new Vector3(x, y, 0),
      far: new Vector3(-x, -y, 0),
    });
    this.labels = [beside(across, 0, -depth / 2 - 8), beside(along, width / 2 + 8, 0)];
    this.add(across, along);
    this.plate.scale.set(width, depth, 1);
    this.plate.material.uniforms.size.value.set(width, depth);
    return true;
  }

  /** If a size can't be read at its edge of the plate, it moves to the opposite one. */
  placeLabels(camera: Camera, wide: number, high: number): void {
    camera.updateMatrixWorld();
    for (const { mesh, near, far } of this.labels) {
      const at = near.clone().project(camera);
      const [x, y] = [((at.x + 1) / 2) * wide, ((1 - at.y) / 2) * high];
      const covered = x < HELPER[0] && y > high - HELPER[1];
      mesh.position.copy(covered || x < 0 || x > wide || y > high ? far : near);
    }
  }

  /** Draws the shadows again. Only needed after the model has changed. */
  bake(renderer: WebGLRenderer, scene: Scene, bodies: readonly Object3D[], box: Box | null): void {
    this.contact.visible = this.cast.visible = box !== null;
    if (!box) return;
    const { low, high } = box;
    const [w, d, h] = [0, 1, 2].map((i) => high[i] - low[i]);
    const top = Math.max(0, high[2]);
    const [x, y] = SHADOW_SHIFT.map((way) => way * top);

    const { toneMapping, shadowMap } = renderer;
    const shadows = shadowMap.enabled;
    const lines = bodies.flatMap((body) => body.children.slice(1));
    const hidden = [...scene.children.filter((child) => !bodies.includes(child)), ...lines].filter(
      (object) => object.visible,
    );
    for (const object of hidden) object.visible = false;
    renderer.toneMapping = NoToneMapping;
    shadowMap.enabled = false;
    this.contact.darkness.uniforms.reach.value = Math.max(6, 0.3 * Math.max(w, d, h));
    this.contact.bake(renderer, scene, low, high);
    this.cast.bake(
      renderer,
      scene,
      [low[0] + Math.min(0, x), low[1] + Math.min(0, y), low[2]],
      [high[0] + Math.max(0, x), high[1] + Math.max(0, y), high[2]],
    );
    renderer.setRenderTarget(null);
    shadowMap.enabled = shadows;
    renderer.toneMapping = toneMapping;
    for (const object of hidden) object.visible = true;
  }
}

function label(text: string): Mesh {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [256, 64];
  const pen = canvas.getContext('2d')!;
  pen.font = '600 44px "Figtree Variable", system-ui, sans-serif';
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillStyle = '#8a7650';
  pen.fillText(text, 128, 34);
  const map = new CanvasTexture(canvas);
  map.colorSpace = SRGBColorSpace;
  map.anisotropy = 8;
  const mesh = new Mesh(
    new PlaneGeometry(32, 8),
    new MeshBasicMaterial({ map, transparent: true, depthWrite: false, toneMapped: false }),
  );
  mesh.renderOrder = -9;
  return mesh;
}
