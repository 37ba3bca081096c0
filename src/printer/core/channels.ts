import { event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import type { SliceNeed } from './needs.js';
import type { Printable } from './printable.js';

/*
 * Words of the printer feature:
 * - kind: how Pelmora talks to a printer (OctoPrint, Klipper or Bambu Lab). A `PrinterDriver` does the talking.
 * - family: which print files a printer takes.
 * - bed: the size that can be printed. In a `PrinterStatus` it is the bed's temperature.
 * - plate: the size of the bed as the owner measured it, for a printer that isn't in the list (`OTHER`). In a `PrintFor`
 *   it is the pieces of an order that are printed together.
 * - job: a sliced file that can be sent to a printer.
 * - print: one time that a printer prints a file. Printing the same file again is another print.
 */

/** One entry of a table such as MATERIALS, as the page lists it. */
export interface Named {
  id: string;
  name: string;
}

/** "fff" takes G-code (OctoPrint and Klipper printers), "bambu" takes sliced 3MF files. */
export type Family = 'fff' | 'bambu';
export type PrinterKind = 'octoprint' | 'moonraker' | 'bambu';

/** What the owner chooses before slicing. Each id is one from the tables that `presets` returns. */
export interface PrintPreset {
  printer: string;
  material: string;
  quality: string;
  supports: string;
  strength: string;
  brim: boolean;
}

/** The printer that a file is sliced for. */
export interface PlateOf {
  /** An id in PRINTERS, or null when the model isn't known. */
  printer: string | null;
  bed: Size | null;
}

/** How to slice for a saved printer. */
export interface PresetFor extends PlateOf {
  kind: PrinterKind;
  family: Family;
}

/** A saved printer as everybody outside the printer module sees it: no secret, no resolved address. */
export interface PrinterView {
  id: string;
  name: string;
  kind: PrinterKind;
  model: string;
  bed: Size | null;
  address: string;
  secure: boolean;
  trusted: boolean;
  /** The first eight bytes of the trusted certificate's fingerprint, as "A1:B2:C3:…". */
  fp: string | null;
  outside: boolean;
  hasSecret: boolean;
  /** Bambu Lab only, shortened. */
  serial: string | null;
}

export type PrinterState =
  | 'Ready'
  | 'Printing'
  | 'Getting ready'
  | 'Paused'
  | 'Finished'
  | 'Stopped'
  | 'Stopped with a problem'
  | 'Busy'
  | 'Not connected to the printer';

/** What a printer reports, in the same form for every kind. Null means that this printer doesn't say. */
export interface PrinterStatus {
  state: PrinterState;
  /** True from the start of a print until its end, also while the printer heats up or is paused. */
  printing: boolean;
  /** 0 to 100. */
  progress: number | null;
  minutesLeft: number | null;
  /**
   * The print that the status is about, under way or over. Printing the same file again gets a new id. `own` is true when
   * the print is in Pelmora's record.
   */
  print: { id: string; own: boolean } | null;
  file: string | null;
  nozzle: number | null;
  nozzleTarget: number | null;
  bed: number | null;
  bedTarget: number | null;
  layer: number | null;
  layers: number | null;
}

/** Why a call to a printer or slicer failed, for callers that do more than show the sentence. */
export type PrinterCode =
  /** Another call to that printer, or another slice, is still running. Try again in a moment. */
  | 'BUSY'
  /** The print that should be stopped is already over. */
  | 'OTHER_PRINT'
  /** The printer is no longer in the owner's list. */
  | 'GONE'
  | 'INTERNAL'
  | 'NO_SLICER'
  | 'OLD_SLICER'
  | 'SLICE_FAILED'
  /** The pieces need more than one plate. */
  | 'TOO_MANY'
  | 'ABORT'
  | 'CERT_UNTRUSTED'
  | 'CERT_CHANGED'
  | 'TIMEOUT'
  | 'STALL'
  /** The Bambu Lab printer refused or didn't answer. Newer firmware may need its Developer mode turned on. */
  | 'DEVELOPER'
  | 'HTTP'
  | 'NET'
  | 'PUBLIC'
  /** The printer's storage is full. */
  | 'FULL';

/** `fp` comes with CERT_UNTRUSTED. Show the owner the whole fingerprint, and call `trust` if they accept it. */
export type PrinterAnswer<T extends object = object> = Result<T> & { code?: string; fp?: string };

export interface PrinterForm {
  /** Absent for a new printer. */
  id?: string;
  kind: PrinterKind;
  name: string;
  address: string;
  outside?: boolean;
  secure?: boolean;
  serial?: string;
  /** Empty: keep the saved one. */
  secret?: string;
  model?: string;
  /** The size of the plate, for a printer that isn't in the list. */
  plate?: Size;
}

type SliceRequest = {
  /** An id from `slicers`. Without it, the first slicer that suits the printer is used. */
  slicer?: string;
  preset: Partial<PrintPreset>;
  /** For a printer that isn't in the list. Without it, the plate that the owner measured last is used. */
  plate?: Size;
  /** Don't remember the preset: it was made for an order, not chosen by the owner for their next model. */
  once?: boolean;
  title?: string;
} & ({ sid: string; base: number; ops: unknown[]; only?: string[] } | { files: string[] });

/** A sliced file that can be sent or saved. `job` is its id, valid until Pelmora is closed. */
export interface Sliced {
  job: string;
  kind: 'gcode' | '3mf';
  name: string;
  size: number;
  /** What the owner should know before they print it. */
  note?: string | null;
}

/** Which plate of which shop order is printed. */
export interface PrintFor {
  order: string;
  plate: string;
}

/** Whether the print started. It doesn't when only the file was to be sent, or when the printer is busy. */
export interface Sent {
  started: boolean;
  /** It didn't start, because the printer is at another print. */
  busy?: boolean;
  /** It waits in the printer's own queue, and the printer will start it by itself. */
  queued?: boolean;
}

export interface PrinterCalls {
  presets(): Result<{
    printers: (Named & { family: Family; cam: boolean | null })[];
    materials: Named[];
    qualities: Named[];
    supports: Named[];
    strengths: Named[];
    kinds: Named[];
    last: PrintPreset;
    /** False while `last.printer` is only a default that nobody picked. */
    saved: boolean;
    /** The size that the owner measured, for a printer that isn't in the list. */
    plate: Size;
    /** The id of the saved printer that `last.printer` stands for, if there is one. */
    mine: string | null;
  }>;
  /** Notes which printer the owner has. `printer` is an id in PRINTERS or the id of a saved printer. */
  remember(printer: string, plate?: Size): Result;
  slicers(fresh?: boolean): Result<{ list: (Named & { family: Family })[] }>;
  slice(request: SliceRequest): PrinterAnswer<
    Sliced & {
      slicer: string;
      printer: string;
      seconds: number | null;
      grams: number | null;
      /** What the model needs and this slice doesn't have, such as vase mode. */
      needs: SliceNeed[];
      /** Whether parts of the model have nothing below them, and get no supports. */
      unsupported: boolean;
      /** A warning for the owner if the slicer found empty layers, above which the model would hang in the air. */
      gap?: string;
      note: string | null;
    }
  >;
  slice_cancel(): Result;
  /** Whether an STL file in the Models folder can be printed as it is: on `bed`, or else on the owner's printer. */
  about(stl: string, bed?: Size | null): PrinterAnswer<Printable>;
  pick_file(): PrinterAnswer<Sliced>;
  save_job(job: string): PrinterAnswer;
  /** `sending`: how many percent of a file each printer has so far, by the printer's id. */
  list(): Result<{ printers: PrinterView[]; encryption: boolean; sending: Record<string, number> }>;
  save(form: PrinterForm): PrinterAnswer<{ printer: PrinterView }>;
  remove(id: string): Result;
  trust(id: string, fp: string): PrinterAnswer;
  test(id: string): PrinterAnswer<{ status: PrinterStatus; plain: boolean }>;
  /** `atWork`: the printer doesn't answer, but is probably still printing. */
  status(id: string): PrinterAnswer<{ status: PrinterStatus }> & { atWork?: boolean };
  /** `for`: the order that is printed. My shop follows its prints with `PrinterApi.onPrint`. */
  send(id: string, job: string, options?: { start?: boolean; for?: PrintFor }): PrinterAnswer<Sent>;
  /** Waits until the file that is being sent has arrived. A page that was reloaded learns the result this way. */
  sent(id: string): PrinterAnswer<Sent>;
  send_cancel(id: string): Result;
  /** `print`: stop only the print with this id, because the printer may already be at the next one. */
  stop_print(id: string, print?: string): PrinterAnswer;
  /** Notes that a print looks failed on camera, or fine after all. The printer itself can't tell. */
  looks_failed(print: string, failed: boolean): PrinterAnswer;
  snapshot(id: string): PrinterAnswer<{ mime: 'image/jpeg' | 'image/png'; data: string }>;
}

export const PRINTERS_CHANGED = event<PrinterView[]>('z48:printer:changed');

export const PRINTER_CHOSEN = event<{ printer: string; plate: Size; mine: string | null }>(
  'z48:printer:chosen',
);

export const PRINTER_PROGRESS = event<
  { what: 'slice'; text: string; pct?: number } | { what: 'send'; id: string; pct: number }
>('z48:printer:progress');
