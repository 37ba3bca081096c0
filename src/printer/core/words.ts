import type { PrinterStatus } from './channels.js';
import type { SliceNeed } from './needs.js';

/** What a model needs, what comes of slicing it here, and the way that works, also `among` others on the plate. */
export const NEED_WORDS: Record<SliceNeed, { title: string; spoiled: string; way: string; among?: string }> =
  {
    vase_mode: {
      title: 'This vase needs vase mode.',
      spoiled: 'Sliced here, it prints as a closed lump.',
      way: 'Open it in your slicer and turn on vase mode (spiral vase), or make it again in the 3D Studio with "Hollow walls".',
      among:
        'Vase mode prints one vase at a time: in "Edit model" select it, pick "The selected part" under Print and open that in your slicer. Or make it again in the 3D Studio with "Hollow walls".',
    },
    solid_infill: {
      title: 'This photo needs solid infill.',
      spoiled: 'Sliced here, it gets 40% at most, and its dark areas show waves.',
      way: 'Open it in your slicer and set the infill to 100%.',
    },
  };

/** Where a printer's certificate is trusted, for who reads elsewhere that it isn't; empty for any other trouble. */
export const trustPlace = (code: string | undefined): string =>
  code === 'CERT_UNTRUSTED' || code === 'CERT_CHANGED'
    ? ' You find it in 3D Workshop > Print > Send to printer.'
    : '';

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
