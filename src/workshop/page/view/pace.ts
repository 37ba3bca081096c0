const STILL_MS = 160;

/** Whether the view moves: then its pictures have to be quick rather than fine. */
export class Pace {
  moving = false;
  /** The camera or the parts move, not only what a brush does: fewer triangles will do. */
  turned = false;
  /** A button is held: whoever stops for a moment goes on. */
  private held = false;
  private resting = 0;

  constructor(
    canvas: HTMLCanvasElement,
    /** Nothing has moved for a moment. */
    private readonly rested: () => void,
  ) {
    canvas.addEventListener('pointerdown', () => (this.held = true));
    for (const end of ['pointerup', 'pointercancel'])
      canvas.addEventListener(end, () => {
        this.held = false;
        this.rest();
      });
  }

  turn(): void {
    clearTimeout(this.resting);
    this.moving = this.turned = true;
  }

  /** A brush draws too, but what it does has to be seen. */
  beforePicture(glides: boolean): void {
    if (glides || this.held) this.moving = true;
  }

  /** After a picture: counted from there on, a slow computer would never get to the next one otherwise. */
  rest(): void {
    clearTimeout(this.resting);
    if (!this.moving || this.held) return;
    this.resting = window.setTimeout(() => {
      this.moving = this.turned = false;
      this.rested();
    }, STILL_MS);
  }
}
