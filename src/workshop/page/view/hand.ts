import { Vector3 } from 'three';
import type { Hit, Stage } from './stage.js';
import { isMouse } from './wheel.js';

export interface Point {
  x: number;
  y: number;
  /** Adds to what is chosen: Shift, or Ctrl. */
  shift: boolean;
  ctrl: boolean;
  alt: boolean;
  /** Pen pressure, 0 to 1; half for a mouse. */
  force: number;
}

/** A drag that belongs to the mode: a brush stroke, a part that is pulled. */
export interface Drag {
  move(point: Point): void;
  end(): void;
  /** Escape: as if it had never begun. */
  cancel(): void;
}

/** What the pointer does in the view besides turning and zooming. */
export interface Handy {
  /** At the press. Without an answer the drag turns the view. */
  press?(point: Point): Drag | null;
  click?(point: Point): void;
  double?(point: Point): void;
  hover?(point: Point | null): void;
  /** Shift and a drag beside everything: all that lies inside. */
  boxed?(box: { x: number; y: number; width: number; height: number }): void;
}

const CLICK_PX = 4;
const TURN = 0.008;

/** Mouse, touchpad, pen and fingers over the view. */
export class Hand {
  private drag: Drag | null = null;
  private readonly frame = document.createElement('div');
  private readonly fingers = new Map<number, PointerEvent>();

  constructor(
    private readonly stage: Stage,
    private readonly handy: () => Handy,
  ) {
    const { canvas } = stage;
    this.frame.className = 'picking-box';
    this.frame.hidden = true;
    canvas.parentElement!.append(this.frame);
    canvas.addEventListener('pointerdown', (event) => this.press(event));
    canvas.addEventListener('pointermove', (event) => {
      if (!event.buttons) this.handy().hover?.(this.point(event));
    });
    canvas.addEventListener('pointerleave', () => this.handy().hover?.(null));
    canvas.addEventListener('dblclick', (event) => this.handy().double?.(this.point(event)));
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

  /** What turning goes about: the place under the pointer, else the middle of the model. */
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
      !slides && from.shift && this.handy().boxed && !this.stage.hit(from.x, from.y, undefined, true);
    this.drag = slides || boxes ? null : (this.handy().press?.(from) ?? null);
    const about = this.center(from);
    let last = from;
    let far = false;
    canvas.setPointerCapture(event.pointerId);

    const move = (next: PointerEvent) => {
      if (this.fingers.size > 1) return;
      const now = this.point(next);
      far ||= Math.hypot(now.x - from.x, now.y - from.y) > CLICK_PX;
      if (this.drag) this.drag.move(now);
      else if (far && boxes) this.stretch(from, now);
      else if (far && slides) rig.slide(about, now.x - last.x, now.y - last.y, canvas.clientHeight);
      else if (far) rig.turn(about, -(now.x - last.x) * TURN, -(now.y - last.y) * TURN);
      if (far || this.drag) last = now;
      if (far && !this.drag && !boxes) this.stage.turned();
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
      if (far && boxes)
        this.handy().boxed?.({
          x: Math.min(from.x, now.x),
          y: Math.min(from.y, now.y),
          width: Math.abs(now.x - from.x),
          height: Math.abs(now.y - from.y),
        });
      else if (!far && !slides) this.handy().click?.(now);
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
      this.stage.turned();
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
    this.stage.turned();
  }
}

/** A Mac begins a roll of the wheel with a few pixels, which nobody would see. */
const notch = (delta: number) => Math.sign(delta) * Math.min(240, Math.max(30, Math.abs(delta)));
