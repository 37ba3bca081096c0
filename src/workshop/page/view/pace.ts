const STILL_MS = 160;

/** Tracks whether something in the view is moving. If so, frames have to be fast rather than detailed. */
export class Pace {
  moving = false;
  /** Whether the camera or parts are moving, and not just a brush. Then fewer triangles are enough. */
  cameraOrPartsMove = false;
  /** Whether a mouse button is pressed. A drag that pauses still counts as moving. */
  private buttonPressed = false;
  private resting = 0;

  constructor(
    canvas: HTMLCanvasElement,
    /** Called once nothing has moved for a moment. */
    private readonly rested: () => void,
  ) {
    canvas.addEventListener('pointerdown', () => (this.buttonPressed = true));
    for (const end of ['pointerup', 'pointercancel'])
      canvas.addEventListener(end, () => {
        this.buttonPressed = false;
        this.afterFrame();
      });
  }

  cameraOrPartsMoved(): void {
    clearTimeout(this.resting);
    this.moving = this.cameraOrPartsMove = true;
  }

  /**
   * A pressed button may belong to a brush. What the brush does has to be seen in detail, so this doesn't set
   * `cameraOrPartsMove`.
   */
  beforeFrame(glides: boolean): void {
    if (glides || this.buttonPressed) this.moving = true;
  }

  /**
   * Call this after each frame. The view counts as still some time after its last frame, not after the last movement:
   * on a slow computer, that time would be over before the first frame is drawn.
   */
  afterFrame(): void {
    clearTimeout(this.resting);
    if (!this.moving || this.buttonPressed) return;
    this.resting = window.setTimeout(() => {
      this.moving = this.cameraOrPartsMove = false;
      this.rested();
    }, STILL_MS);
  }
}
