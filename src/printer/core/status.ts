import type { PrinterState, PrinterStatus } from './channels.js';

/** Whether the status leaves open what the print is doing. It may go on, as while Klipper's web service restarts. */
export const isUnclear = ({ state }: Pick<PrinterStatus, 'state'>): boolean =>
  state === 'Not connected to the printer' || state === 'Busy';

/** Completes a status. Fields that aren't in `more` are null, because the printer doesn't report them. */
export function statusOf(state: PrinterState, more: Partial<PrinterStatus> = {}): PrinterStatus {
  return {
    state,
    printing: false,
    progress: null,
    minutesLeft: null,
    print: null,
    file: null,
    nozzle: null,
    nozzleTarget: null,
    bed: null,
    bedTarget: null,
    layer: null,
    layers: null,
    ...more,
  };
}
