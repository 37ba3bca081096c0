import {
  Color,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  NoToneMapping,
  PlaneGeometry,
  ShaderMaterial,
  Vector2,
  Vector4,
  WebGLRenderTarget,
  type PerspectiveCamera,
  type Scene,
  type WebGLRenderer,
} from 'three';
import type { Body } from './body.js';

/**
 * Selected parts are blue, the part under the pointer is pale blue, and parts that an agent has just added are yellow.
 */
const TINTS = [
  { color: new Color('#2463d1'), strength: 1 },
  { color: new Color('#2463d1'), strength: 0.45 },
  { color: new Color('#f3a01c'), strength: 1 },
];

/** Draws an even line around parts of any shape: first the parts as a mask, then the border of that mask. */
export class Outline {
  /** The parts in the red, green and blue channel of the mask. */
  private inMask: readonly (readonly Body[])[] = [];
  private readonly target = new WebGLRenderTarget(1, 1);
  private readonly masks: MeshBasicMaterial[];
  private readonly border = new Mesh(
    new PlaneGeometry(2, 2),
    new ShaderMaterial({
      transparent: true,
      depthTest: false,
      depthWrite: false,
      uniforms: {
        mask: { value: this.target.texture },
        pixel: { value: new Vector2() },
        fine: { value: true },
        tints: { value: TINTS.map(() => new Vector4()) },
      },
      vertexShader: 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0., 1.); }',
      fragmentShader: `varying vec2 at; uniform sampler2D mask; uniform vec2 pixel; uniform vec4 tints[3]; uniform bool fine;
        void main() {
          vec3 here = texture2D(mask, at).rgb;
          vec3 most = vec3(0.);
          vec2 slant = pixel * 1.56;
          most = max(most, texture2D(mask, at + slant).rgb);
          most = max(most, texture2D(mask, at - slant).rgb);
          most = max(most, texture2D(mask, at + vec2(slant.x, -slant.y)).rgb);
          most = max(most, texture2D(mask, at + vec2(-slant.x, slant.y)).rgb);
          if (fine) {
            vec2 far = pixel * 2.2;
            most = max(most, texture2D(mask, at + vec2(far.x, 0.)).rgb);
            most = max(most, texture2D(mask, at - vec2(far.x, 0.)).rgb);
            most = max(most, texture2D(mask, at + vec2(0., far.y)).rgb);
            most = max(most, texture2D(mask, at - vec2(0., far.y)).rgb);
          }
          vec3 line = most * (1. - here);
          gl_FragColor = vec4(0.);
          for (int i = 0; i < 3; i++)
            if (line[i] * tints[i].a > gl_FragColor.a) gl_FragColor = vec4(tints[i].rgb, line[i] * tints[i].a);
          #include <colorspace_fragment>
        }`,
    }),
  );

  constructor() {
    this.border.frustumCulled = false;
    this.masks = ['#ff0000', '#00ff00', '#0000ff'].map(
      (color) => new MeshBasicMaterial({ color, side: DoubleSide, toneMapped: false }),
    );
  }

  /**
   * The `groups` get the colors of TINTS, in the same order. `still`: nothing has moved since the last frame. `quick`:
   * something is moving, so speed matters more than looks.
   */
  draw(
    renderer: WebGLRenderer,
    scene: Scene,
    camera: PerspectiveCamera,
    groups: readonly (readonly Body[])[],
    { still, quick }: { still: boolean; quick: boolean },
  ): void {
    const seen = new Set<Body>();
    const eachOnce = groups.map((bodies) => bodies.filter((body) => !seen.has(body) && seen.add(body)));
    if (!seen.size) return;
    const size = renderer.getDrawingBufferSize(new Vector2());
    const scale = renderer.getPixelRatio();
    // The mask can often be reused. A click on the part under the pointer, for example, only changes the line's color.
    if (!still || !eachOnce.every((bodies) => !bodies.length || this.channel(bodies) >= 0)) {
      this.mask(renderer, scene, camera, eachOnce, size, quick ? 0.5 : 1);
      this.inMask = eachOnce;
    }
    const { pixel, tints, fine } = this.border.material.uniforms;
    fine.value = !quick;
    pixel.value.set(scale / size.x, scale / size.y);
    for (const tint of tints.value as Vector4[]) tint.set(0, 0, 0, 0);
    eachOnce.forEach((bodies, i) => {
      const { color, strength } = TINTS[i];
      if (bodies.length) tints.value[this.channel(bodies)].set(color.r, color.g, color.b, strength);
    });
    // Only draws the area around the parts, because every pixel takes time.
    const [x, y, width, height] = around([...seen], camera, size).map(Math.round);
    renderer.setScissor(x / scale, y / scale, width / scale, height / scale);
    renderer.setScissorTest(true);
    renderer.render(this.border, camera);
    renderer.setScissorTest(false);
  }

  private channel(bodies: readonly Body[]): number {
    return this.inMask.findIndex(
      (known) => known.length === bodies.length && known.every((body, i) => body === bodies[i]),
    );
  }

  private mask(
    renderer: WebGLRenderer,
    scene: Scene,
    camera: PerspectiveCamera,
    groups: readonly (readonly Body[])[],
    size: Vector2,
    share: number,
  ): void {
    this.target.setSize(Math.round(size.x * share), Math.round(size.y * share));
    const visible = scene.children.map((child) => child.visible);
    const { toneMapping } = renderer;
    renderer.toneMapping = NoToneMapping;
    renderer.setRenderTarget(this.target);
    renderer.clear();
    groups.forEach((bodies, i) => {
      if (!bodies.length) return;
      for (const child of scene.children) child.visible = (bodies as unknown[]).includes(child);
      const lines = bodies.map((body) => body.lines.visible);
      for (const body of bodies) body.lines.visible = false;
      scene.overrideMaterial = this.masks[i];
      renderer.clearDepth();
      renderer.render(scene, camera);
      bodies.forEach((body, k) => (body.lines.visible = lines[k]));
    });
    scene.overrideMaterial = null;
    scene.children.forEach((child, i) => (child.visible = visible[i]));
    renderer.setRenderTarget(null);
    renderer.toneMapping = toneMapping;
  }
}

/** The area of the picture that these parts can be in: left, bottom, width and height in pixels. */
function around(
  bodies: readonly Body[],
  camera: PerspectiveCamera,
  { x: width, y: height }: Vector2,
): [number, number, number, number] {
  const [low, high] = [new Vector2(Infinity, Infinity), new Vector2(-Infinity, -Infinity)];
  for (const { boundingSphere: sphere } of bodies) {
    const middle = sphere.center.applyMatrix4(camera.matrixWorldInverse);
    const near = -middle.z - sphere.radius;
    if (near < camera.near) return [0, 0, width, height];
    const reach = ((sphere.radius / near) * height) / 2 / Math.tan((camera.fov * Math.PI) / 360) + 8;
    const at = middle.applyMatrix4(camera.projectionMatrix);
    const pixel = new Vector2(((at.x + 1) * width) / 2, ((at.y + 1) * height) / 2);
    low.min(pixel.clone().subScalar(reach));
    high.max(pixel.addScalar(reach));
  }
  low.clampScalar(0, Infinity);
  high.min(new Vector2(width, height));
  return [low.x, low.y, Math.max(1, high.x - low.x), Math.max(1, high.y - low.y)];
}
