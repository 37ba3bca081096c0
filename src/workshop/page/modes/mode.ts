import type { Drawn } from '../../../base/page/draw.js';
import type { ModeName } from '../state.js';
import type { GizmoTarget } from '../view/gizmo.js';
import type { PointerActions } from '../view/pointer_input.js';

/**
 * One of the tabs above the view. It defines what the pointer and the keys do, which tools there are, and what the
 * right column shows.
 */
export interface Mode extends PointerActions {
  id: ModeName;
  label: string;
  title: string;
  /** Tips at the bottom of the right column. */
  hint: string;
  /** Called before the mode opens. Returns false if there is nothing to work on. */
  enter?(): boolean | Promise<boolean>;
  leave?(): void;
  tools(): Drawn;
  side(): Drawn;
  /** What the gizmo moves. */
  grip?(): GizmoTarget | null;
  /** Returns whether the mode has handled the key. */
  key?(event: KeyboardEvent): boolean;
  /** Runs after every redraw, and so after every change of the model, including undo. */
  changed?(): void;
}
