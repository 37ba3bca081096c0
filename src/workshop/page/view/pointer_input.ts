import { Vector3 } from 'three';
import type { Hit, Stage } from './stage.js';
import { isMouse } from './wheel.js';

export interface Point {
  x: number;
  y: number;
  /** Whether the click adds to the selection: Shift, Ctrl or Command is pressed. */
  shift: boolean;
  ctrl: boolean;
  alt: boolean;
  /** Pen pressure, 0 to 1; half for a mouse. */
  force: number;
}

/** A drag that a mode or a panel handles, such as a brush stroke or moving a part. */
export interface Drag {
  move(point: Point): void;
  end(): void;
  /** Undoes the drag, for example on Escape. */
  cancel(): void;
}

/** What the pointer does in the view besides turning and zooming. */
export interface PointerActions {
  /** Called when the button is pressed. If it returns no drag, moving the mouse turns the view. */
  press?(point: Point): Drag | null;
  click?(point: Point): void;
  double?(point: Point): void;
  hover?(point: Point | null): void;
  /** Called after a Shift+drag that began beside the model, with the rectangle that it has covered. */
  boxed?(box: { x: number; y: number; width: number; height: number }): void;
}

const CLICK_PX = 4;
const TURN = 0.008;

/** Mouse, touchpad, pen and fingers over the view. */
export class PointerInput {
  private drag: Drag | null = null;
  private readonly frame = document.createElement('div');
  private readonly fingers = new Map<number, PointerEvent>();

  constructor(
    private readonly stage: Stage,
    private readonly actions: () => PointerActions,
  ) {
    const { canvas } = stage;
    this.frame.className = 'picking-box';
    this.frame.hidden = true;
    canvas.parentElement!.append(this.frame);
    canvas.addEventListener('pointerdown', (event) => this.press(event));
    canvas.addEventListener('pointermove', (event) => {
      if (!event.buttons) this.actions().hover?.(this.point(event));
    });
    canvas.addEventListener('pointerleave', () => this.actions().hover?.(null));
    canvas.addEventListener('dblclick', (event) => this.actions().double?.(this.point(event)));
    canvas.addEventListener('contextmenu', (event) => event.preventDefault());
    canvas.addEventListener('wheel', (event) => this.wheel(event), { passive: false });
  }

  cancel(): boolean {
    if (!this.drag) return false;
    this.drag.cancel();
    this.drag = null;
    return true;
  }

  get busy(): boolean {
    return this.drag !== null;
  }

  private point(event: MouseEvent): Point {
    const corner = this.stage.canvas.getBoundingClientRect();
    const force = event instanceof PointerEvent && event.pointerType === 'pen' ? event.pressure : 0.5;
    return {
      x: event.clientX - corner.left,
      y: event.clientY - corner.top,
      shift: event.shiftKey || event.ctrlKey || event.metaKey,
      ctrl: event.ctrlKey || event.metaKey,
      alt: event.altKey,
      force,
    };
  }

  /** The point to turn and zoom around: the one under the pointer, else the middle of the model. */
  private center(
    { x, y }: Pick<Point, 'x' | 'y'>,
    hit: Hit | null = this.stage.hit(x, y, undefined, true),
  ): Vector3 {
    if (hit) return hit.at;
    const box = this.stage.box();
    if (!box) return new Vector3();
    return new Vector3(...box.low).add(new Vector3(...box.high)).multiplyScalar(0.5);
  }

  private press(event: PointerEvent): void {
    const { canvas, rig } = this.stage;
    canvas.focus({ preventScroll: true });
    this.fingers.set(event.pointerId, event);
    if (this.fingers.size === 2) {
      this.cancel();
      return this.pinch();
    }
    const from = this.point(event);
    const slides = event.button !== 0;
    const boxes =
      !slides && from.shift && this.actions().boxed && !this.stage.hit(from.x, from.y, undefined, true);
    this.drag = slides || boxes ? null : (this.actions().press?.(from) ?? null);
    const about = this.center(from);
    let last = from;
    let hasMoved = false;
    canvas.setPointerCapture(event.pointerId);

    const move = (next: PointerEvent) => {
      if (this.fingers.size > 1) return;
      const now = this.point(next);
      hasMoved ||= Math.hypot(now.x - from.x, now.y - from.y) > CLICK_PX;
      if (this.drag) this.drag.move(now);
      else if (hasMoved && boxes) this.stretch(from, now);
      else if (hasMoved && slides) rig.slide(about, now.x - last.x, now.y - last.y, canvas.clientHeight);
      else if (hasMoved) rig.turn(about, -(now.x - last.x) * TURN, -(now.y - last.y) * TURN);
      if (hasMoved || this.drag) last = now;
      if (hasMoved && !this.drag && !boxes) this.stage.cameraMoved();
    };
    const end = (up: PointerEvent) => {
      canvas.removeEventListener('pointermove', move);
      canvas.removeEventListener('pointerup', end);
      canvas.removeEventListener('pointercancel', end);
      this.fingers.delete(event.pointerId);
      const { drag } = this;
      this.drag = null;
      this.frame.hidden = true;
      if (up.type === 'pointercancel') return drag?.cancel();
      if (drag) return drag.end();
      const now = this.point(up);
      if (hasMoved && boxes)
        this.actions().boxed?.({
          x: Math.min(from.x, now.x),
          y: Math.min(from.y, now.y),
          width: Math.abs(now.x - from.x),
          height: Math.abs(now.y - from.y),
        });
      else if (!hasMoved && !slides) this.actions().click?.(now);
    };
    canvas.addEventListener('pointermove', move);
    canvas.addEventListener('pointerup', end);
    canvas.addEventListener('pointercancel', end);
  }

  private stretch(from: Point, to: Point): void {
    Object.assign(this.frame.style, {
      left: `${Math.min(from.x, to.x)}px`,
      top: `${Math.min(from.y, to.y)}px`,
      width: `${Math.abs(to.x - from.x)}px`,
      height: `${Math.abs(to.y - from.y)}px`,
    });
    this.frame.hidden = false;
  }

  /** Two fingers on a touch screen. */
  private pinch(): void {
    const { canvas, rig } = this.stage;
    const both = () => {
      const [a, b] = [...this.fingers.values()].map((finger) => this.point(finger));
      return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, wide: Math.hypot(a.x - b.x, a.y - b.y) };
    };
    let last = both();
    const about = this.center(last);
    const move = (event: PointerEvent) => {
      if (!this.fingers.has(event.pointerId)) return;
      this.fingers.set(event.pointerId, event);
      if (this.fingers.size < 2) return;
      const now = both();
      rig.zoom(about, last.wide / Math.max(1, now.wide));
      rig.slide(about, now.x - last.x, now.y - last.y, canvas.clientHeight);
      last = now;
      this.stage.cameraMoved();
    };
    const end = (event: PointerEvent) => {
      this.fingers.delete(event.pointerId);
      if (this.fingers.size) return;
      canvas.removeEventListener('pointermove', move);
      canvas.removeEventListener('pointerup', end);
      canvas.removeEventListener('pointercancel', end);
    };
    canvas.addEventListener('pointermove', move);
    canvas.addEventListener('pointerup', end);
    canvas.addEventListener('pointercancel', end);
  }

  /** A wheel zooms; on a touchpad two fingers turn, with Shift they slide, and a pinch zooms. */
  private wheel(event: WheelEvent): void {
    event.preventDefault();
    const { rig, canvas } = this.stage;
    const about = this.center(this.point(event));
    if (event.ctrlKey) rig.zoom(about, Math.exp(event.deltaY * 0.01));
    else if (isMouse(event)) rig.zoom(about, Math.exp(notch(event.deltaY) * 0.0016));
    else if (event.shiftKey) rig.slide(about, -event.deltaX, -event.deltaY, canvas.clientHeight);
    else rig.turn(about, event.deltaX * 0.005, event.deltaY * 0.005);
    this.stage.cameraMoved();
  }
}

/** On a Mac, a turn of the wheel starts with a few pixels, which would hardly zoom at all. */
const notch = (delta: number) => Math.sign(delta) * Math.min(240, Math.max(30, Math.abs(delta)));
