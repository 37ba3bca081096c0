import {
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  OrthographicCamera,
  PlaneGeometry,
  ShaderMaterial,
  Vector2,
  WebGLRenderTarget,
  type Scene,
  type ShaderMaterialParameters,
  type WebGLRenderer,
} from 'three';
import type { Vec } from '../../../editor/core/contract.js';

const PIXELS = 256;

/** Blurs a picture in one direction. */
const blur = new Mesh(
  new PlaneGeometry(2, 2),
  new ShaderMaterial({
    depthTest: false,
    uniforms: { picture: { value: null }, way: { value: new Vector2() } },
    vertexShader: 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0., 1.); }',
    fragmentShader: `varying vec2 at; uniform sampler2D picture; uniform vec2 way;
      void main() {
        float sum = 0., weight = 0.;
        for (float i = -9.; i <= 9.; i++) {
          float w = exp(-i * i / 36.);
          sum += w * texture2D(picture, at + i * way).a;
          weight += w;
        }
        gl_FragColor = vec4(0., 0., 0., sum / weight);
      }`,
  }),
);
// This plane fills the whole picture, wherever the camera is.
blur.frustumCulled = false;

/**
 * A soft shadow on the plate. It is a picture of the model from below, drawn in a material that says how dark each spot
 * is.
 */
export class PlateShadow extends Mesh<PlaneGeometry, MeshBasicMaterial> {
  readonly darkness: ShaderMaterial;
  private readonly below = new OrthographicCamera(-0.5, 0.5, 0.5, -0.5, 0, 1);
  private readonly targets = [0, 1].map(() => new WebGLRenderTarget(PIXELS, PIXELS));

  constructor(color: string, opacity: number, darkness: ShaderMaterialParameters) {
    super(
      new PlaneGeometry(1, 1),
      new MeshBasicMaterial({
        color,
        opacity,
        transparent: true,
        side: DoubleSide,
        depthWrite: false,
        toneMapped: false,
      }),
    );
    this.material.map = this.targets[0].texture;
    this.darkness = new ShaderMaterial({ side: DoubleSide, ...darkness });
  }

  /** Draws the shadow again. Everything but the model has to be hidden in the scene. */
  bake(renderer: WebGLRenderer, scene: Scene, low: Vec, high: Vec): void {
    const size = Math.max(high[0] - low[0], high[1] - low[1]) * 1.5 + 10;
    const [x, y] = [0, 1].map((i) => (low[i] + high[i]) / 2);
    this.position.set(x, y, Math.min(0.02, size / 3000));
    this.scale.set(size, -size, 1);
    const { below } = this;
    [below.left, below.right, below.bottom, below.top] = [-size / 2, size / 2, -size / 2, size / 2];
    below.position.set(x, y, -1);
    below.up.set(0, 1, 0);
    // Looking up from under the plate mirrors left and right; this turns the picture back.
    below.rotation.set(Math.PI, 0, 0);
    below.far = Math.max(0, high[2]) + high[2] - low[2] + 10;
    below.updateProjectionMatrix();
    below.updateMatrixWorld();
    scene.overrideMaterial = this.darkness;
    renderer.setRenderTarget(this.targets[0]);
    renderer.clear();
    renderer.render(scene, below);
    scene.overrideMaterial = null;
    const { uniforms } = blur.material;
    const reach = 1.1 / PIXELS;
    for (const [from, to, way] of [
      [0, 1, [reach, 0]],
      [1, 0, [0, reach]],
    ] as const) {
      uniforms.picture.value = this.targets[from].texture;
      uniforms.way.value.set(...way);
      renderer.setRenderTarget(this.targets[to]);
      renderer.clear();
      renderer.render(blur, below);
    }
  }
}
