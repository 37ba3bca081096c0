import { listed } from '../../base/core/listed.js';
import type { PrinterKind, PrinterStatus } from './channels.js';
import type { SliceNeed } from './needs.js';
import { KINDS, shortName } from './tables.js';

export const kindName = (kind: PrinterKind): string => shortName(KINDS[kind].name);

const REACHED = Object.values(KINDS).map(({ name }) => shortName(name));
export const WHICH_WORK = `${listed(REACHED)} printers on your home network work.`;

interface NeedWords {
  title: string;
  /** What comes of slicing it here. */
  spoiled: string;
  /** The way that works, also `among` others on the plate. */
  way: string;
  among?: string;
  /** The same for whoever has just opened it in their slicer. */
  there: string;
}

/** What a model needs, wherever its owner is told. The worst stands first. */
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

/** Of a file that was sliced without the supports that it needs. What to do follows after a colon. */
export const UNSUPPORTED = 'Part of it has nothing below it, so the print may fail';

/** Where a printer's certificate is trusted and its address stands, for who is told elsewhere to check them; otherwise empty. */
export function trustPlace(why: string, code = ''): string {
  const what = code.startsWith('CERT_') ? 'it' : /\bcheck the address\b/i.test(why) && 'the address';
  return what ? ` You find ${what} in 3D Workshop > Print > Send to printer.` : '';
}

/** What waits in a printer's own queue begins whether somebody has cleared the plate or not. */
export const queuedWords = (name: string): string =>
  `${name} begins it by itself as soon as the print before it is done. The plate has to be empty by then.`;

/** For whoever has just opened loose things in their slicer: those that one plate has no room for lie beside it. */
export const arrangeWords = (plates = 1): string =>
  plates > 1 ? `Its pieces take ${plates} plates: click "Arrange" in your slicer.` : '';

/** "3 h 12 min", as every screen writes how long a print takes. */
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
