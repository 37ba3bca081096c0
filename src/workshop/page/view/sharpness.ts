import { Vector2, type WebGLRenderer } from 'three';

/**
 * Pixels of a picture, at most: with a graphics card; without one while something moves; and once it rests, when each
 * pixel of the screen is made of four, which is what smooth edges are.
 */
const PIXELS = { card: 9e6, moving: [0.75e6, 1.3e6, 2.8e6, 6e6], still: 6e6 };
/** A quick picture that takes less lets the next ones be finer; one that takes more, coarser. */
const QUICK_MS = { finer: 14, coarser: 34 };
/** Where quick pictures take this long, a fine one would keep the next click waiting. */
const SLOW_MS = 350;
/** So many in a row: the first ones also bring the model to the card. */
const SLOW_ONES = 4;

/** How many pixels a picture has: as many as the computer can draw in time. */
export class Sharpness {
  /** How many quick pictures in a row were slow. */
  private slow = 0;
  /** Which number of pixels moving pictures have now. */
  private fineness = 0;

  constructor(
    private readonly renderer: WebGLRenderer,
    /** Without a graphics card. */
    private readonly soft: boolean,
  ) {}

  /** Before a picture of a view this large. */
  fit(width: number, height: number, moving: boolean): void {
    const { renderer, soft } = this;
    const quick = moving || this.slow >= SLOW_ONES;
    const most = soft ? (quick ? PIXELS.moving[this.fineness] : PIXELS.still) : PIXELS.card;
    const ratio = Math.min(soft ? 2 : Math.min(2, devicePixelRatio), Math.sqrt(most / width / height));
    const before = renderer.getSize(new Vector2());
    if (ratio !== renderer.getPixelRatio()) renderer.setPixelRatio(ratio);
    if (before.x !== width || before.y !== height) renderer.setSize(width, height, false);
  }

  /** After a quick picture. Drawing goes on after the commands are given, so one has to ask until it's done. */
  time(): void {
    if (!this.soft) return;
    const gl = this.renderer.getContext() as WebGL2RenderingContext;
    const done = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
    if (!done) return;
    gl.flush();
    const began = performance.now();
    const ask = () => {
      if (gl.getSyncParameter(done, gl.SYNC_STATUS) === gl.UNSIGNALED) return void setTimeout(ask, 8);
      gl.deleteSync(done);
      const took = performance.now() - began;
      this.slow = took > SLOW_MS ? this.slow + 1 : 0;
      if (took < QUICK_MS.finer) this.fineness = Math.min(PIXELS.moving.length - 1, this.fineness + 1);
      else if (took > QUICK_MS.coarser) this.fineness = Math.max(0, this.fineness - 1);
    };
    setTimeout(ask);
  }
}
