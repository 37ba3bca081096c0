import type { PrinterState, PrinterStatus } from './channels.js';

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
