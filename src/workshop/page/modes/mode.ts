import type { Drawn } from '../../../base/page/draw.js';
import type { ModeName } from '../state.js';
import type { Grip } from '../view/gizmo.js';
import type { Handy } from '../view/hand.js';

/** One of the tabs above the view: what the pointer and the keys do, its tools, and its side of the right column. */
export interface Mode extends Handy {
  id: ModeName;
  label: string;
  title: string;
  /** What to know, at the foot of the right column. */
  hint: string;
  /** Before it is shown; answers false when there is nothing to work on. */
  enter?(): boolean | Promise<boolean>;
  leave?(): void;
  tools(): Drawn;
  side(): Drawn;
  /** What the gizmo holds. */
  grip?(): Grip | null;
  /** Answers whether the key was its own. */
  key?(event: KeyboardEvent): boolean;
  /** Runs after every change of the model, undo included. */
  changed?(): void;
}
