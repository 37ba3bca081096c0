import {
  Mesh,
  FramebufferTexture,
  NoBlending,
  PlaneGeometry,
  ShaderMaterial,
  Vector2,
  type Camera,
  type WebGLRenderer,
} from 'three';

/**
 * The last picture without its outlines. When a part is selected, only the outlines change, and the model itself would
 * be slow to draw again.
 */
export class LastPicture {
  private kept: FramebufferTexture | null = null;
  private valid = false;
  private readonly sheet = new Mesh(
    new PlaneGeometry(2, 2),
    new ShaderMaterial({
      blending: NoBlending,
      depthTest: false,
      depthWrite: false,
      uniforms: { picture: { value: null } },
      vertexShader: 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0., 1.); }',
      fragmentShader:
        'varying vec2 at; uniform sampler2D picture; void main() { gl_FragColor = texture2D(picture, at); }',
    }),
  );

  constructor(private readonly renderer: WebGLRenderer) {
    this.sheet.frustumCulled = false;
  }

  /** Call this when something other than the outlines has changed. */
  drop(): void {
    this.valid = false;
  }

  keep(): void {
    const { x: width, y: height } = this.renderer.getDrawingBufferSize(new Vector2());
    if (this.kept?.image.width !== width || this.kept.image.height !== height) {
      this.kept?.dispose();
      this.kept = new FramebufferTexture(width, height);
      this.sheet.material.uniforms.picture.value = this.kept;
    }
    this.renderer.copyFramebufferToTexture(this.kept);
    this.valid = true;
  }

  /** Returns false if there is no valid picture, so that everything has to be drawn. */
  show(camera: Camera): boolean {
    if (this.valid) this.renderer.render(this.sheet, camera);
    return this.valid;
  }
}
