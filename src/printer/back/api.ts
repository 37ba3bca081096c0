import type { Size } from '../../models/core/model.js';
import type { PlateOf, PresetFor, PrinterStatus, PrinterView, PrintFor } from '../core/channels.js';
import type { Print } from '../core/prints.js';
import { OTHER, PRINTERS } from '../core/tables.js';

export interface SliceStats {
  seconds: number | null;
  grams: number | null;
  /** One for each filament that the file uses. */
  colors: { color: string | null; material: string | null; grams: number | null }[];
  /** How many plates a file has that holds several: all that is said here is the first one's. */
  plates?: number;
}

/** Whether a plate is still to be printed. "dropped": it must not be, as its order was canceled or its file made again. */
export type NeedOf = (whose: PrintFor) => 'awaited' | 'over' | 'dropped';

/** What other features may ask of the saved printers and of sliced files. */
export interface PrinterApi {
  list(): PrinterView[];
  /** Rejects with code BUSY while another call to that printer runs: ask again later. */
  status(id: string): Promise<PrinterStatus>;
  /** The prints that belong to something, oldest first. They only change when a printer is sent to or asked. */
  prints(): Print[];
  /** Hears of every such print that was sent, began or ended; may hear of the same twice. */
  onPrint(listener: (print: Print) => void): void;
  /**
   * Hears how a print looks to Print watch that was sent from elsewhere, as from another computer of the owner's. `file`: its
   * name on the printer, which ends with the print's id.
   */
  onOthersLook(listener: (file: string, failed: boolean) => void): void;
  /** Files that nobody needs leave their printers. Until somebody answers, all prints that belong to something are awaited. */
  answerNeeds(needOf: NeedOf): void;
  /** `gap`: what the slicer says of one, above which the model would hang in the air. */
  job(id: unknown): ({ name: string; kind: 'gcode' | '3mf'; gap?: string } & PlateOf) | null;
  /** Throws a sentence for the owner when the file can't be read. */
  fileStats(path: string): SliceStats;
  /** The one that the owner has. `picked`: false while that is a guess. */
  own(): { id: string; bed: Size; picked: boolean };
  presetFor(id: unknown): PresetFor | null;
}

let current: PrinterApi | null = null;

/** Null when the printer module didn't start. */
export const printers = (): PrinterApi | null => current;

export function offerPrinters(api: PrinterApi): void {
  current = api;
}

/** What everything has to fit on when nobody names another printer. */
export const ownPrinter = () => current?.own() ?? { id: OTHER, bed: PRINTERS[OTHER].bed, picked: false };

/** What a slicer shows things on. Until a printer was picked it may be as large as any. */
export function slicerBed(): Size {
  const { picked, bed } = ownPrinter();
  const side = (axis: number) => Math.max(...Object.values(PRINTERS).map((printer) => printer.bed[axis]));
  return picked ? bed : [side(0), side(1), side(2)];
}
