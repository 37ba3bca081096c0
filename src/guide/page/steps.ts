import type { Size } from '../../models/core/model.js';
import type { Seen } from './see.js';

/** The five counted steps, in their order. */
export const STEPS = ['printer', 'library', 'design', 'change', 'print'] as const;
/** `saved`: there is no slicer on this computer, and the print file was kept. */
export type Step = (typeof STEPS)[number] | 'saved' | 'done';

/** From the start of the guide to its end; nothing of it is kept. */
export interface GuideRun {
  step: Step;
  /** A printer's id, `none`, or empty while nothing is picked. */
  printer: string;
  /** Of a printer that isn't in the list. */
  plate: Size;
  /** The owner changed something of the design. */
  changed: boolean;
  /** The slicer that opened the file. */
  opened: string;
  /** The print file lies with the owner's others. */
  kept: boolean;
  /** The design was closed, and the guide went back to picking one. */
  lost: boolean;
  /** When the step began. */
  since: number;
  /** When the Workshop got busy; 0 while it isn't. */
  busySince: number;
  /** The owner pressed Enter in one of the design's fields: they go on with "Next". */
  entered: boolean;
  /** What stood in the editor when `library` or `design` began. */
  before: { editing: boolean; parts: number };
}

/** A click needs a moment to show. */
const SETTLE_MS = 300;

/** Where the guide goes, from what the owner has done by themselves. The same step: it stays. */
export function follow(run: GuideRun, seen: Seen, now: number): Step {
  const { step } = run;
  const settled = !seen.busy && now - run.since > SETTLE_MS;
  // The Workshop's first page has designs too.
  if ((step === 'library' || step === 'design') && settled && seen.editing && !seen.empty) {
    const isNew = !run.before.editing || seen.parts > run.before.parts;
    if (isNew) return 'change';
  }
  if (step === 'library' && seen.library) return 'design';
  if (step === 'print' && seen.slicers && seen.noSlicer && !seen.busy) return 'saved';
  if (step === 'saved' && !seen.slicers && now - run.since > SETTLE_MS) return 'done';
  if ((step === 'change' || step === 'print') && settled && seen.editing && seen.empty) return 'design';
  if ((step === 'change' || step === 'print') && settled && !seen.editing && !seen.slicers && seen.workshop)
    // A saved model shows its files, with the way to the slicer; after "discard" there is none.
    return seen.slicerButton ? 'print' : 'design';
  return step;
}
