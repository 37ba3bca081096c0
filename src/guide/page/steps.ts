import type { Size } from '../../models/core/model.js';
import type { Seen } from './see.js';

export const STEPS = ['printer', 'library', 'design', 'change', 'print'] as const;
/** `saved`: there is no slicer on this computer, so the print file was saved instead. */
export type Step = (typeof STEPS)[number] | 'saved' | 'done';

/** The state of the running guide. It isn't saved. */
export interface GuideRun {
  step: Step;
  /** A printer's id, `none`, or empty while nothing is picked. */
  printer: string;
  /** The size of the build plate, for a printer that isn't in the list. */
  plate: Size;
  /** The owner has changed the design. */
  changed: boolean;
  /** The name of the slicer that has opened the print file. */
  opened: string;
  /** The print file was saved in the folder "Print files". */
  kept: boolean;
  /** The design was closed, and the guide went back to picking one. */
  lost: boolean;
  /** When the step began. */
  since: number;
  /** When the Workshop got busy; 0 while it isn't. */
  busySince: number;
  /** The owner has pressed Enter in one of the design's fields. "Next" gets the focus when the design has changed. */
  entered: boolean;
  /** What was open in the editor when the step `library` or `design` began. */
  before: { editing: boolean; parts: number };
}

/** Milliseconds that the page may need to react to a click. */
const SETTLE_MS = 300;

/** Returns the step that fits what the owner has done on their own. It may be the current one. */
export function follow(run: GuideRun, seen: Seen, now: number): Step {
  const { step } = run;
  const settled = !seen.busy && now - run.since > SETTLE_MS;
  // This also happens without the Library, because the Workshop's first page has designs too.
  if ((step === 'library' || step === 'design') && settled && seen.editing && !seen.empty) {
    const isNew = !run.before.editing || seen.parts > run.before.parts;
    if (isNew) return 'change';
  }
  if (step === 'library' && seen.library) return 'design';
  if (step === 'print' && seen.slicers && seen.noSlicer && !seen.busy) return 'saved';
  if (step === 'saved' && !seen.slicers && now - run.since > SETTLE_MS) return 'done';
  if ((step === 'change' || step === 'print') && settled && seen.editing && seen.empty) return 'design';
  if ((step === 'change' || step === 'print') && settled && !seen.editing && !seen.slicers && seen.workshop)
    // After saving, the Workshop shows a button for the slicer. If the design was discarded, there is no such button.
    return seen.slicerButton ? 'print' : 'design';
  return step;
}
