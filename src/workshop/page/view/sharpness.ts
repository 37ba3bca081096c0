import { Vector2, type WebGLRenderer } from 'three';

/**
 * The most pixels that a frame may have. `card`: with a graphics card. `moving` and `still`: without one, while
 * something moves and at rest. At rest each screen pixel is drawn as four, which smooths the edges.
 */
const PIXELS = { card: 9e6, moving: [0.75e6, 1.3e6, 2.8e6, 6e6], still: 6e6 };
/**
 * In milliseconds. If a frame during movement takes less than `finer`, the next ones get more pixels. If it takes more
 * than `coarser`, they get fewer.
 */
const QUICK_MS = { finer: 14, coarser: 34 };
/** In milliseconds. If frames during movement take this long, a detailed one would delay the next click. */
const SLOW_MS = 350;
/**
 * After this many slow frames in a row, frames at rest get fewer pixels too. One slow frame proves nothing, because the
 * first ones also upload the model.
 */
const SLOW_FRAMES = 4;

/** Chooses how many pixels a frame has, so that the computer can draw it in time. */
export class Sharpness {
  /** How many frames in a row were slow. */
  private slowFrames = 0;
  /** Index into `PIXELS.moving`. */
  private fineness = 0;

  constructor(
    private readonly renderer: WebGLRenderer,
    /** Whether there is no graphics card. */
    private readonly soft: boolean,
  ) {}

  /** Call this before each frame, with the size of the view. */
  fit(width: number, height: number, moving: boolean): void {
    const { renderer, soft } = this;
    const quick = moving || this.slowFrames >= SLOW_FRAMES;
    const most = soft ? (quick ? PIXELS.moving[this.fineness] : PIXELS.still) : PIXELS.card;
    const ratio = Math.min(soft ? 2 : Math.min(2, devicePixelRatio), Math.sqrt(most / width / height));
    const before = renderer.getSize(new Vector2());
    if (ratio !== renderer.getPixelRatio()) renderer.setPixelRatio(ratio);
    if (before.x !== width || before.y !== height) renderer.setSize(width, height, false);
  }

  /**
   * Call this after each frame during movement. WebGL goes on drawing after it has got its commands, so this polls
   * until the frame is done.
   */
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
      this.slowFrames = took > SLOW_MS ? this.slowFrames + 1 : 0;
      if (took < QUICK_MS.finer) this.fineness = Math.min(PIXELS.moving.length - 1, this.fineness + 1);
      else if (took > QUICK_MS.coarser) this.fineness = Math.max(0, this.fineness - 1);
    };
    setTimeout(ask);
  }
}
