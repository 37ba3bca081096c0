import type { Drawn } from '../../base/page/draw.js';
import type { IconName } from './frame/icons.js';
import type { Handy } from './view/hand.js';

/**
 * A thing on the rail. Each has one file in panels/ and one place in the list of panels.ts; the frame does the rest: its
 * button, its place, Escape, and giving the place back.
 *
 *     export const motion: Panel = {
 *       id: 'wsMotionBtn', label: 'Motion', icon: 'motion', group: 'out',
 *       side: () => [el('header', el('h3', 'Motion'), done()), …],
 *     };
 *
 * What it needs: `workshop.editing` (the open model: parts, what is chosen, `apply()` for engine steps), `stage()` from
 * view/view.ts, `say()` and `told()` for the foot's line, `redraw()` after changing what it shows.
 */
export interface Panel {
  /** The button's element id. */
  id: string;
  label: string;
  /** Over its side, where that isn't the label. */
  heading?: string;
  title?: string;
  icon: IconName;
  /** Put in, change, take out. */
  group: 'in' | 'change' | 'out';
  /** Only there while this is true. */
  when?: () => boolean;
  /** Takes the right column's place. */
  side?: () => Drawn;
  /** A small list beside the button. */
  menu?: () => Drawn;
  /** Fills everything under the top bar. */
  full?: () => Drawn;
  /** Opens something of its own instead. */
  press?: () => unknown;
  /** What the pointer does in the view while it is open, instead of the mode's own. */
  hand?: Handy;
  opened?: () => void;
  closed?: () => void;
  /** Its own first way back; answers false when there is none and the panel may close. */
  escape?: () => boolean;
}
