import {
  CanvasTexture,
  Color,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  NoToneMapping,
  OrthographicCamera,
  PlaneGeometry,
  ShaderMaterial,
  ShadowMaterial,
  SRGBColorSpace,
  Vector2,
  WebGLRenderTarget,
  type Object3D,
  type Scene,
  type WebGLRenderer,
} from 'three';
import type { Box } from '../../core/place.js';

const ACROSS = 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0., 1.); }';
const PIXELS = 256;

/** The build plate with its 10 mm grid, and the soft shadow that makes things stand on it. */
export class Ground extends Group {
  private readonly plate: Mesh<PlaneGeometry, ShaderMaterial>;
  private readonly shade: Mesh<PlaneGeometry, MeshBasicMaterial>;
  private readonly sun = new Mesh(
    new PlaneGeometry(1, 1),
    new ShadowMaterial({ color: '#4a3a1c', opacity: 0.16 }),
  );
  private readonly below = new OrthographicCamera(-0.5, 0.5, 0.5, -0.5, 0, 1);
  private readonly targets = [0, 1].map(() => new WebGLRenderTarget(PIXELS, PIXELS));
  private readonly height = new ShaderMaterial({
    side: DoubleSide,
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
  private readonly blur = new Mesh(
    new PlaneGeometry(2, 2),
    new ShaderMaterial({
      depthTest: false,
      uniforms: { picture: { value: null }, way: { value: new Vector2() } },
      vertexShader: ACROSS,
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

  private labels: Mesh[] = [];

  constructor(light: boolean) {
    super();
    // Without shadows it would only cost time.
    this.sun.visible = !light;
    // It is always in front of the camera, wherever that is.
    this.blur.frustumCulled = false;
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
    this.shade = new Mesh(
      new PlaneGeometry(1, 1),
      new MeshBasicMaterial({
        map: this.targets[0].texture,
        color: '#3d2f14',
        transparent: true,
        opacity: 0.5,
        side: DoubleSide,
        depthWrite: false,
      }),
    );
    this.shade.material.toneMapped = false;
    this.sun.receiveShadow = true;
    this.sun.scale.setScalar(4000);
    this.sun.position.z = -0.02;
    [this.plate, this.sun, this.shade].forEach((mesh, i) => (mesh.renderOrder = i - 10));
    this.add(this.plate, this.sun, this.shade);
    this.bed(220, 220);
  }

  /** The printer's plate; its size is written along two of its edges. */
  bed(width: number, depth: number): void {
    this.remove(...this.labels);
    this.labels = [label(`${width} mm`), label(`${depth} mm`)];
    const [across, along] = this.labels;
    across.position.set(0, -depth / 2 - 8, 0);
    along.position.set(width / 2 + 8, 0, 0);
    along.rotation.z = Math.PI / 2;
    this.add(...this.labels);
    this.plate.scale.set(width, depth, 1);
    this.plate.material.uniforms.size.value.set(width, depth);
  }

  /** Bakes the shadow anew; only needed after a change. */
  bake(renderer: WebGLRenderer, scene: Scene, bodies: readonly Object3D[], box: Box | null): void {
    this.shade.visible = box !== null;
    if (!box) return;
    const [w, d, h] = [0, 1, 2].map((i) => box.high[i] - box.low[i]);
    const size = Math.max(w, d) * 1.5 + 10;
    const x = (box.low[0] + box.high[0]) / 2;
    const y = (box.low[1] + box.high[1]) / 2;
    this.shade.position.set(x, y, Math.min(0.02, size / 3000));
    this.shade.scale.set(size, -size, 1);
    const { below } = this;
    [below.left, below.right, below.bottom, below.top] = [-size / 2, size / 2, -size / 2, size / 2];
    below.position.set(x, y, -1);
    below.up.set(0, 1, 0);
    // Looking up from under the plate mirrors left and right; this turns the picture back.
    below.rotation.set(Math.PI, 0, 0);
    below.far = h + Math.max(0, box.high[2]) + 10;
    below.updateProjectionMatrix();
    below.updateMatrixWorld();
    this.height.uniforms.reach.value = Math.max(6, 0.3 * Math.max(w, d, h));

    const { toneMapping } = renderer;
    const hidden = scene.children.filter((child) => !bodies.includes(child) && child.visible);
    const lines = bodies.flatMap((body) => body.children.slice(1)).filter((line) => line.visible);
    for (const one of [...hidden, ...lines]) one.visible = false;
    renderer.toneMapping = NoToneMapping;
    const shadows = renderer.shadowMap.enabled;
    renderer.shadowMap.enabled = false;
    scene.overrideMaterial = this.height;
    renderer.setRenderTarget(this.targets[0]);
    renderer.clear();
    renderer.render(scene, below);
    scene.overrideMaterial = null;
    for (const one of [...hidden, ...lines]) one.visible = true;
    const { uniforms } = this.blur.material;
    const reach = 1.1 / PIXELS;
    for (const [from, to, way] of [
      [0, 1, [reach, 0]],
      [1, 0, [0, reach]],
    ] as const) {
      uniforms.picture.value = this.targets[from].texture;
      uniforms.way.value.set(...way);
      renderer.setRenderTarget(this.targets[to]);
      renderer.clear();
      renderer.render(this.blur, below);
    }
    renderer.setRenderTarget(null);
    renderer.shadowMap.enabled = shadows;
    renderer.toneMapping = toneMapping;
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
  const made = new Mesh(
    new PlaneGeometry(32, 8),
    new MeshBasicMaterial({ map, transparent: true, depthWrite: false, toneMapped: false }),
  );
  made.renderOrder = -9;
  return made;
}
