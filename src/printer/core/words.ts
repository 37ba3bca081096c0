import { listed } from '../../base/core/listed.js';
import type { PrinterKind, PrinterStatus } from './channels.js';
import type { SliceNeed } from './needs.js';
import { KINDS, shortName } from './tables.js';

export const kindName = (kind: PrinterKind): string => shortName(KINDS[kind].name);

const KIND_NAMES = Object.values(KINDS).map(({ name }) => shortName(name));
export const WHICH_WORK = `${listed(KIND_NAMES)} printers on your home network work.`;

interface NeedWords {
  title: string;
  /** What goes wrong when Pelmora slices it anyway. */
  spoiled: string;
  /** What the owner can do about it. */
  way: string;
  /** The same when there are other models on the plate. */
  among?: string;
  /** The same when the model was just opened in the owner's slicer. */
  there: string;
}

export const NEED_WORDS: Record<SliceNeed, NeedWords> = {
  thickness: {
    title: 'This model has no thickness yet.',
    spoiled: "It can't be printed.",
    way: 'In "Edit model" select it, open "More" on the right, "Add…", and pick "Thicken".',
    there: "It has no thickness yet, so it can't be printed.",
  },
  hold: {
    title: 'Part of it would begin in the air.',
    spoiled: 'It holds on to nothing, and would come out as a tangle.',
    way: 'In "Edit model", move it onto the rest or down onto the plate.',
    there: 'Part of it would begin in the air: in "Edit model", move that onto the rest first.',
  },
  vase_mode: {
    title: 'This vase needs vase mode.',
    spoiled: 'Sliced here, it prints as a closed lump.',
    way: 'Open it in your slicer and turn on vase mode (spiral vase), or make it again in the 3D Studio with "Hollow walls".',
    there: 'It needs vase mode: turn that on there (spiral vase).',
    among:
      'Vase mode prints one vase at a time: in "Edit model" select it, pick "The selected part" under Print and open that in your slicer. Or make it again in the 3D Studio with "Hollow walls".',
  },
  solid_infill: {
    title: 'This photo needs solid infill.',
    spoiled: 'Sliced here, it gets 40% at most, and its dark areas show waves.',
    way: 'Open it in your slicer and set the infill to 100%.',
    there: 'It needs solid infill: set that to 100% there.',
  },
};

/** Shown for a file that lacks the supports it needs. What to do about it follows after a colon. */
export const UNSUPPORTED = 'Part of it has nothing below it, so the print may fail';

/** For errors on other screens: where to trust the printer's certificate or check its address. Empty for other errors. */
export function trustPlace(why: string, code = ''): string {
  const what = code.startsWith('CERT_') ? 'it' : /\bcheck the address\b/i.test(why) && 'the address';
  return what ? ` You find ${what} in 3D Workshop > Print > Send to printer.` : '';
}

/** A warning: the printer starts the next print in its queue even if nobody has cleared the plate. */
export const queuedWords = (name: string): string =>
  `${name} begins it by itself as soon as the print before it is done. The plate has to be empty by then.`;

/** For a model that was just opened in the owner's slicer: pieces that the first plate has no room for lie beside it. */
export const arrangeWords = (plates = 1): string =>
  plates > 1 ? `Its pieces take ${plates} plates: click "Arrange" in your slicer.` : '';

/** How every screen writes the time that a print takes: "3 h 12 min". */
export function printTime(seconds: number): string {
  const minutes = Math.max(1, Math.round(seconds / 60));
  const hours = Math.floor(minutes / 60);
  return [hours && `${hours} h`, (minutes % 60 || !hours) && `${minutes % 60} min`].filter(Boolean).join(' ');
}

/** What a printer does now, in one line: its file, what is left, how hot it is. */
export function statusLine({ file, minutesLeft, layer, layers, nozzle, bed }: PrinterStatus): string {
  return [
    file,
    minutesLeft && `${printTime(minutesLeft * 60)} left`,
    layer && layers && `layer ${layer} of ${layers}`,
    nozzle !== null && `nozzle\xa0${Math.round(nozzle)}\xa0°C`,
    bed !== null && `bed\xa0${Math.round(bed)}\xa0°C`,
  ]
    .filter(Boolean)
    .join(' · ');
}
