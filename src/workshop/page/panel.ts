import type { Drawn } from '../../base/page/draw.js';
import type { IconName } from './frame/icons.js';
import type { PointerActions } from './view/pointer_input.js';

/**
 * A tool on the rail. Each has a file in panels/ and an entry in panels.ts. The frame draws its button, makes room for
 * its content, adds a heading with a Done button, and closes it on Escape.
 *
 *     export const motion: Panel = {
 *       id: 'wsMotionBtn', label: 'Motion', icon: 'motion', group: 'out',
 *       side: () => el('section', el('h3', 'Make a video or photo'), …),
 *     };
 *
 * Panels mostly use these: `workshop.editing` is the open model with its parts and selection. `step()` from actions.ts
 * has the engine change it. `stage()` from view/view.ts is the 3D view. `say()` shows a message in the footer, and
 * `redraw()` has to be called after a change.
 */
export interface Panel {
  /** The button's element id. */
  id: string;
  label: string;
  /** Heading of the side panel, if it differs from the label. */
  heading?: string;
  title?: string;
  icon: IconName;
  /** `in` adds something to the model, `change` changes it, `out` makes something from it, such as a video. */
  group: 'in' | 'change' | 'out';
  /** Content of the right column while the panel is open. */
  side?: () => Drawn;
  /** Content of a small menu beside the button. */
  menu?: () => Drawn;
  /** Content that fills the window below the top bar. */
  full?: () => Drawn;
  /** What the pointer does in the view while the panel is open. Replaces the mode's own actions. */
  pointer?: PointerActions;
  opened?: () => void;
  closed?: () => void;
  /** Handles Escape inside the panel. Returns false if there was nothing to go back from, so that the panel closes. */
  escape?: () => boolean;
}
