import { event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import type { SliceNeed } from './needs.js';
import type { Printable } from './printable.js';

/** A choice of a table, as every list of them is shown. */
export interface Named {
  id: string;
  name: string;
}

/** OctoPrint and Klipper printers take G-code ("fff"), Bambu Lab ones sliced 3MF files. */
export type Family = 'fff' | 'bambu';
export type PrinterKind = 'octoprint' | 'moonraker' | 'bambu';

/** What the owner last chose to slice with; ids of the tables that `presets` answers. */
export interface PrintPreset {
  printer: string;
  material: string;
  quality: string;
  supports: string;
  strength: string;
  brim: boolean;
}

/** A printer, as far as a print file is made for it. */
export interface PlateOf {
  /** An id of PRINTERS. */
  printer: string | null;
  bed: Size | null;
}

/** What to slice with for a saved printer; `printer` is null when its model isn't in the tables. */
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
  /** The first eight byte pairs of the trusted certificate. */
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

/** One record for every kind of printer; null where the printer doesn't tell. */
export interface PrinterStatus {
  state: PrinterState;
  /** Under way, also while paused or starting. */
  printing: boolean;
  /** 0 to 100. */
  progress: number | null;
  minutesLeft: number | null;
  /**
   * The print that it is at, or was last at. Every print has an id of its own, also one of the same file; `own` are those
   * that Pelmora keeps a record of.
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

/** Why a printer or slicer call failed, where the page does more than show the sentence. */
export type PrinterCode =
  /** Something else is going on there, for a moment. */
  | 'BUSY'
  /** The print that was meant is over. */
  | 'OTHER_PRINT'
  /** That printer was removed. */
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
  /** A Bambu Lab printer that may want its Developer mode; the sentence says so. */
  | 'DEVELOPER'
  | 'HTTP'
  | 'NET'
  | 'PUBLIC'
  /** No room is left for the file. */
  | 'FULL';

/** `fp` comes with an unknown certificate: show it whole, then `trust` it. */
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
  /** Of a model that isn't in the list. */
  plate?: Size;
}

type SliceRequest = {
  /** Wanted slicer; without one the first that suits the printer. */
  slicer?: string;
  preset: Partial<PrintPreset>;
  /** Of a printer that isn't in the list; without it the owner's. */
  plate?: Size;
  /** These choices aren't the owner's, to be offered for their next model. */
  once?: boolean;
  title?: string;
} & ({ sid: string; base: number; ops: unknown[]; only?: string[] } | { files: string[] });

/** A sliced file that can be sent or saved; known until the application closes. */
export interface Sliced {
  job: string;
  kind: 'gcode' | '3mf';
  name: string;
  size: number;
  /** What its owner should know before it prints. */
  note?: string | null;
}

/** The plate of a shop order that a print makes. */
export interface PrintFor {
  order: string;
  plate: string;
}

/** What became of the print: nothing, when only the file was wanted or the printer has no time. */
export interface Sent {
  started: boolean;
  /** It didn't, as another print is under way there. */
  busy?: boolean;
  /** The printer starts it by itself when it is done with the others. */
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
    /** The owner picked the printer of `last`. */
    saved: boolean;
    /** What the owner measured on a printer that isn't in the list. */
    plate: Size;
    /** Which of the saved printers it is, if any. */
    mine: string | null;
  }>;
  /** The printer that the owner has, wherever they said so: a model, or a saved one. */
  remember(printer: string, plate?: Size): Result;
  slicers(fresh?: boolean): Result<{ list: (Named & { family: Family })[] }>;
  slice(request: SliceRequest): PrinterAnswer<
    Sliced & {
      slicer: string;
      printer: string;
      seconds: number | null;
      grams: number | null;
      /** What it was sliced without. */
      needs: SliceNeed[];
      /** The slicer says that it needs supports, and it has none. */
      unsupported: boolean;
      /** What the slicer says of a gap in the model. */
      gap?: string;
      note: string | null;
    }
  >;
  slice_cancel(): Result;
  /**
   * Whether an STL of the Models folder can be printed. The saved models, the orders' plates and the slicer's hand-over all
   * ask here. Without a plate it is that of the owner's printer.
   */
  about(stl: string, bed?: Size | null): PrinterAnswer<Printable>;
  pick_file(): PrinterAnswer<Sliced>;
  save_job(job: string): PrinterAnswer;
  /** `sending`: the printers that get a file now, and the percent of it that they have. */
  list(): Result<{ printers: PrinterView[]; encryption: boolean; sending: Record<string, number> }>;
  save(form: PrinterForm): PrinterAnswer<{ printer: PrinterView }>;
  remove(id: string): Result;
  trust(id: string, fp: string): PrinterAnswer;
  test(id: string): PrinterAnswer<{ status: PrinterStatus; plain: boolean }>;
  /** `atWork`: it doesn't answer, and was printing when it was last seen a short while ago. */
  status(id: string): PrinterAnswer<{ status: PrinterStatus }> & { atWork?: boolean };
  /** `for`: whose print it is; whoever keeps that hears of it from the record. */
  send(id: string, job: string, options?: { start?: boolean; for?: PrintFor }): PrinterAnswer<Sent>;
  /** How the send to that printer ends that is under way, for a page that was loaded again. */
  sent(id: string): PrinterAnswer<Sent>;
  send_cancel(id: string): Result;
  /** With a print's id it stops that one and no other. */
  stop_print(id: string, print?: string): PrinterAnswer;
  /** What can be seen of a print, and its printer doesn't know. */
  looks_failed(print: string, failed: boolean): PrinterAnswer;
  snapshot(id: string): PrinterAnswer<{ mime: 'image/jpeg' | 'image/png'; data: string }>;
}

/** A printer was added, changed or removed. */
export const PRINTERS_CHANGED = event<PrinterView[]>('z48:printer:changed');

export const PRINTER_CHOSEN = event<{ printer: string; plate: Size; mine: string | null }>(
  'z48:printer:chosen',
);

export const PRINTER_PROGRESS = event<
  { what: 'slice'; text: string; pct?: number } | { what: 'send'; id: string; pct: number }
>('z48:printer:progress');
