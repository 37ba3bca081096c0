import type { PrinterState, PrinterStatus } from './channels.js';

/** Whether it says nothing of its print: that may go on, as while Klipper's web service starts again. */
export const isUnclear = ({ state }: Pick<PrinterStatus, 'state'>): boolean =>
  state === 'Not connected to the printer' || state === 'Busy';

/** What a printer doesn't tell is null. */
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
