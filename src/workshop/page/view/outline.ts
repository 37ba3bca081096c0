import {
  Color,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  NoToneMapping,
  PlaneGeometry,
  ShaderMaterial,
  Vector2,
  WebGLRenderTarget,
  type PerspectiveCamera,
  type Plane,
  type Scene,
  type WebGLRenderer,
} from 'three';
import type { Body } from './body.js';

/** An even line around chosen parts, whatever their shape: their picture as a mask, then its border. */
export class Outline {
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
        chosen: { value: new Color('#2463d1') },
        fresh: { value: new Color('#f3a01c') },
      },
      vertexShader: 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0., 1.); }',
      fragmentShader: `varying vec2 at; uniform sampler2D mask; uniform vec2 pixel; uniform vec3 chosen; uniform vec3 fresh;
        void main() {
          vec3 here = texture2D(mask, at).rgb;
          vec3 most = vec3(0.);
          vec2 far = pixel * 2.2;
          vec2 slant = pixel * 1.56;
          most = max(most, texture2D(mask, at + vec2(far.x, 0.)).rgb);
          most = max(most, texture2D(mask, at - vec2(far.x, 0.)).rgb);
          most = max(most, texture2D(mask, at + vec2(0., far.y)).rgb);
          most = max(most, texture2D(mask, at - vec2(0., far.y)).rgb);
          most = max(most, texture2D(mask, at + slant).rgb);
          most = max(most, texture2D(mask, at - slant).rgb);
          most = max(most, texture2D(mask, at + vec2(slant.x, -slant.y)).rgb);
          most = max(most, texture2D(mask, at + vec2(-slant.x, slant.y)).rgb);
          vec3 line = most * (1. - here);
          if (line.r > .02) gl_FragColor = vec4(chosen, line.r);
          else if (line.b > .02) gl_FragColor = vec4(fresh, line.b);
          else gl_FragColor = vec4(chosen, line.g * .45);
          #include <colorspace_fragment>
        }`,
    }),
  );

  constructor(cuts: Plane[]) {
    this.border.frustumCulled = false;
    this.masks = ['#ff0000', '#00ff00', '#0000ff'].map(
      (color) => new MeshBasicMaterial({ color, side: DoubleSide, toneMapped: false, clippingPlanes: cuts }),
    );
  }

  /** Chosen parts in blue, what a click would take in pale blue, what has just come in yellow. */
  draw(
    renderer: WebGLRenderer,
    scene: Scene,
    camera: PerspectiveCamera,
    groups: readonly (readonly Body[])[],
  ): void {
    if (groups.every((bodies) => !bodies.length)) return;
    const size = renderer.getDrawingBufferSize(new Vector2());
    this.target.setSize(size.x, size.y);
    const scale = renderer.getPixelRatio();
    this.border.material.uniforms.pixel.value.set(scale / size.x, scale / size.y);
    // Most of the picture has no line to draw, and every pixel costs.
    const [x, y, width, height] = around(groups.flat(), camera, size).map(Math.round);
    const visible = scene.children.map((child) => child.visible);
    const { toneMapping } = renderer;
    renderer.toneMapping = NoToneMapping;
    renderer.setRenderTarget(this.target);
    renderer.clear();
    const seen = new Set<unknown>();
    groups.forEach((bodies, i) => {
      const mine = bodies.filter((body) => !seen.has(body));
      if (!mine.length) return;
      mine.forEach((body) => seen.add(body));
      for (const child of scene.children) child.visible = (mine as unknown[]).includes(child);
      for (const body of mine) body.lines.visible = false;
      scene.overrideMaterial = this.masks[i];
      renderer.clearDepth();
      renderer.render(scene, camera);
      for (const body of mine) body.lines.visible = true;
    });
    scene.overrideMaterial = null;
    scene.children.forEach((child, i) => (child.visible = visible[i]));
    renderer.setRenderTarget(null);
    renderer.setScissor(x / scale, y / scale, width / scale, height / scale);
    renderer.setScissorTest(true);
    renderer.render(this.border, camera);
    renderer.setScissorTest(false);
    renderer.toneMapping = toneMapping;
  }
}

/** The part of a picture that these bodies can be in: left, bottom, width and height in pixels. */
function around(
  bodies: readonly Body[],
  camera: PerspectiveCamera,
  { x: width, y: height }: Vector2,
): [number, number, number, number] {
  const [low, high] = [new Vector2(Infinity, Infinity), new Vector2(-Infinity, -Infinity)];
  for (const { ball } of bodies) {
    const middle = ball.center.applyMatrix4(camera.matrixWorldInverse);
    const near = -middle.z - ball.radius;
    if (near < camera.near) return [0, 0, width, height];
    const reach = ((ball.radius / near) * height) / 2 / Math.tan((camera.fov * Math.PI) / 360) + 8;
    const at = middle.applyMatrix4(camera.projectionMatrix);
    const pixel = new Vector2(((at.x + 1) * width) / 2, ((at.y + 1) * height) / 2);
    low.min(pixel.clone().subScalar(reach));
    high.max(pixel.addScalar(reach));
  }
  low.clampScalar(0, Infinity);
  high.min(new Vector2(width, height));
  return [low.x, low.y, Math.max(1, high.x - low.x), Math.max(1, high.y - low.y)];
}
