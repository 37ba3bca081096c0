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
  type Camera,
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
  draw(renderer: WebGLRenderer, scene: Scene, camera: Camera, groups: readonly (readonly Body[])[]): void {
    if (groups.every((bodies) => !bodies.length)) return;
    const size = renderer.getDrawingBufferSize(new Vector2());
    this.target.setSize(size.x, size.y);
    const scale = renderer.getPixelRatio();
    this.border.material.uniforms.pixel.value.set(scale / size.x, scale / size.y);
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
    renderer.render(this.border, camera);
    renderer.toneMapping = toneMapping;
  }
}
