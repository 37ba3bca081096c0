import { h } from '../../../base/page/dom.js';
import type { Drag, PointerActions, Point } from './pointer_input.js';
import type { Stage } from './stage.js';

const STEP = 12;
const WAYS: Record<string, readonly [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * A pointer for people without a mouse. The arrow keys move its cross, and the space bar is its button: while it is
 * pressed, the arrow keys drag.
 */
export class KeyPointer {
  private readonly cross = h('div.key-pointer', { hidden: true, 'aria-hidden': 'true' });
  private at: { x: number; y: number } | null = null;
  private pressed: { drag: Drag | null } | null = null;

  constructor(
    private readonly stage: Stage,
    private readonly actions: () => PointerActions,
  ) {
    const { canvas } = stage;
    canvas.parentElement!.append(this.cross);
    canvas.addEventListener('pointerdown', () => this.hide());
    canvas.addEventListener('blur', () => {
      // Removes a brush's ring, which would stay behind otherwise. The mouse pointer removes its own.
      if (this.at) this.actions().hover?.(null);
      this.hide();
    });
    canvas.addEventListener('keyup', (event) => event.key === ' ' && this.release());
  }

  get busy(): boolean {
    return this.pressed !== null;
  }

  /** Returns whether the key was one of the pointer's own. */
  key(event: KeyboardEvent): boolean {
    const way = WAYS[event.key];
    if (event.key !== ' ' && !way) return false;
    const { clientWidth, clientHeight } = this.stage.canvas;
    const { x, y } = this.at ?? { x: clientWidth / 2, y: clientHeight / 2 };
    const [dx, dy] = this.at && way ? way : [0, 0];
    const pixels = event.shiftKey ? 2 : STEP;
    this.at = {
      x: Math.min(clientWidth - 1, Math.max(0, x + dx * pixels)),
      y: Math.min(clientHeight - 1, Math.max(0, y + dy * pixels)),
    };
    this.cross.hidden = false;
    this.cross.style.translate = `${this.at.x}px ${this.at.y}px`;
    const point = this.point(this.at);
    if (way && this.pressed) this.pressed.drag?.move(point);
    else if (way) this.actions().hover?.(point);
    else if (!event.repeat) this.pressed ??= { drag: this.actions().press?.(point) ?? null };
    return true;
  }

  /** Cancels a press, if there is one. */
  cancel(): boolean {
    const { pressed } = this;
    this.pressed = null;
    pressed?.drag?.cancel();
    return pressed !== null;
  }

  private release(): void {
    const { pressed, at } = this;
    this.pressed = null;
    if (pressed?.drag) pressed.drag.end();
    else if (pressed && at) this.actions().click?.(this.point(at));
  }

  private hide(): void {
    this.cancel();
    this.at = null;
    this.cross.hidden = true;
  }

  /** Shift and Ctrl don't count: here, Shift is for small steps and Ctrl for shortcuts. */
  private point(at: { x: number; y: number }): Point {
    return { ...at, shift: false, ctrl: false, alt: false, force: 0.5 };
  }
}
