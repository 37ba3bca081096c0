import type { Size } from '../../models/core/model.js';
import type { PlateOf, PresetFor, PrinterStatus, PrinterView, PrintFor } from '../core/channels.js';
import type { Print } from '../core/prints.js';
import { OTHER, PRINTERS } from '../core/tables.js';

export interface SliceStats {
  seconds: number | null;
  grams: number | null;
  /** One for each filament that the file uses. */
  colors: { color: string | null; material: string | null; grams: number | null }[];
  /** How many plates the file has, if it has several. Everything else here is about the first one. */
  plates?: number;
}

/** "dropped": the plate must not be printed anymore, because its order was canceled or its file was made again. */
export type NeedOf = (orderPlate: PrintFor) => 'awaited' | 'over' | 'dropped';

/** What other features may ask of the saved printers and of sliced files. */
export interface PrinterApi {
  list(): PrinterView[];
  /** Rejects with code BUSY while another call to that printer runs: ask again later. */
  status(id: string): Promise<PrinterStatus>;
  /** The prints of orders, oldest first. They only change when a file is sent or a printer's status is asked. */
  prints(): Print[];
  /** Calls the listener when an order's print was sent, started or ended. It may be called twice for the same change. */
  onPrint(listener: (print: Print) => void): void;
  /**
   * Calls the listener when a print looks failed on camera, or fine after all. If this computer has sent the print, the
   * listener is only called for "fine", because another computer may have noted the failure. `file` is the name on the
   * printer, which ends with the print's id.
   */
  onOthersLook(listener: (file: string, failed: boolean) => void): void;
  /**
   * Sets who decides whether an order's print is still needed. Pelmora removes files that aren't needed from the printers.
   * Until this is set, every order's print counts as needed.
   */
  answerNeeds(needOf: NeedOf): void;
  /**
   * Returns a sliced file, or null if it was deleted. `gap`: a warning for the owner if the slicer found empty layers,
   * above which the model would hang in the air. `unsupported`: whether the model lacks supports that it needs.
   */
  job(
    id: unknown,
  ): ({ name: string; kind: 'gcode' | '3mf'; gap?: string; unsupported?: boolean } & PlateOf) | null;
  /** Throws a sentence for the owner when the file can't be read. */
  fileStats(path: string): SliceStats;
  /** The owner's printer. `picked` is false while it is only a guess. */
  own(): { id: string; bed: Size; picked: boolean };
  presetFor(id: unknown): PresetFor | null;
}

let current: PrinterApi | null = null;

/** Null when the printer module didn't start. */
export const printers = (): PrinterApi | null => current;

export function offerPrinters(api: PrinterApi): void {
  current = api;
}

/** The printer that everything has to fit, unless another one is named. */
export const ownPrinter = () => current?.own() ?? { id: OTHER, bed: PRINTERS[OTHER].bed, picked: false };

/** The plate that the owner's slicer shows. Until they have picked a printer, it may be as large as the largest one. */
export function slicerBed(): Size {
  const { picked, bed } = ownPrinter();
  const side = (axis: number) => Math.max(...Object.values(PRINTERS).map((printer) => printer.bed[axis]));
  return picked ? bed : [side(0), side(1), side(2)];
}
