import type { PrinterStatus, Sent } from '../core/channels.js';
import type { ConnectionTarget } from './connection.js';
import type { Picture } from './http_call.js';
import type { PrinterRecord } from './saved_printers.js';

/** What one operation on a printer needs. `secret` is decrypted, and must be sent to that printer only. */
export interface Link {
  printer: PrinterRecord;
  target: ConnectionTarget;
  secret: string;
}

export interface Sending {
  file: string;
  size: number;
  nameOnPrinter: string;
  start: boolean;
  signal: AbortSignal;
  onProgress: (done: number) => void;
  /**
   * Call this just before sending what makes the printer start. It throws if the owner has clicked Stop. From then on,
   * Stop is refused, so that no printer starts after its owner has read "Stopped."
   */
  commit: () => void;
  /** Whether the printer can take a print. Its state alone isn't enough: right after a start, it may still be "Ready". */
  isFree: (status: PrinterStatus) => boolean;
}

/** Files that Pelmora has sent and that nobody needs anymore. */
export interface Removing {
  files: readonly string[];
  /** Call this for each file that is no longer on the printer, even if somebody else had removed it. */
  onRemoved: (file: string) => void;
  signal: AbortSignal;
}

export interface PrinterDriver {
  /** Throws when something else answers at that address. */
  check?(link: Link, signal?: AbortSignal): Promise<void>;
  status(link: Link): Promise<PrinterStatus>;
  /** The names of the files that the printer will print next, by itself. */
  queue?(link: Link): Promise<string[]>;
  send(link: Link, sending: Sending): Promise<Sent>;
  remove(link: Link, removing: Removing): Promise<void>;
  /** Call `onDelay` with the status of a printer that hasn't stopped yet, as when it has to finish heating up first. */
  stop(link: Link, onDelay: (status: PrinterStatus) => void): Promise<void>;
  picture(link: Link): Promise<Picture>;
}

/** Percent with one decimal. 99.97 becomes 99.9, because only a complete print is at 100. */
export function percent(value: unknown): number | null {
  const done = reading(value);
  return done !== null && done >= 100 && Number(value) < 100 ? 99.9 : done;
}

/** A number that the printer reported, with one decimal. */
export function reading(value: unknown): number | null {
  const number = typeof value === 'number' || (typeof value === 'string' && value) ? Number(value) : NaN;
  return Number.isFinite(number) ? Math.round(number * 10) / 10 : null;
}

export function fileName(value: unknown): string | null {
  return typeof value === 'string' && value ? value.slice(0, 80) : null;
}
