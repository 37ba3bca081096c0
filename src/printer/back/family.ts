import type { PrinterStatus, Sent } from '../core/channels.js';
import type { ConnectionTarget } from './connection.js';
import type { Picture } from './http_call.js';
import type { PrinterRecord } from './saved_printers.js';

/** What one operation on a printer works with. The secret is in clear: it goes to that printer and nowhere else. */
export interface Link {
  printer: PrinterRecord;
  target: ConnectionTarget;
  secret: string;
}

export interface Sending {
  file: string;
  size: number;
  /** What it is called on the printer. */
  name: string;
  start: boolean;
  signal: AbortSignal;
  onProgress: (done: number) => void;
  /**
   * To be called just before the printer gets what makes it start. After Stop it throws; afterwards Stop is refused,
   * so that no machine starts behind an owner who was told "Stopped.".
   */
  commit: () => void;
  /** Whether a printer that says this has time for a print: one that was just started may not show it yet. */
  isFree: (status: PrinterStatus) => boolean;
}

/** Files that Pelmora brought and nobody needs any more. */
export interface Removing {
  files: readonly string[];
  /** Hears of each that isn't there any more. */
  gone: (file: string) => void;
  signal: AbortSignal;
}

/** What each kind of printer can do, in its own language. */
export interface PrinterFamily {
  /** Throws when something else answers at that address. */
  check?(link: Link, signal?: AbortSignal): Promise<void>;
  status(link: Link): Promise<PrinterStatus>;
  /** The files that it prints by itself after this one. */
  queue?(link: Link): Promise<string[]>;
  send(link: Link, sending: Sending): Promise<Sent>;
  remove(link: Link, removing: Removing): Promise<void>;
  /** `later` hears what a printer is at that took the stop and obeys only after that. */
  stop(link: Link, later: (status: PrinterStatus) => void): Promise<void>;
  picture(link: Link): Promise<Picture>;
}

/** Percent with one decimal; 100 only for what is whole. */
export function percent(value: unknown): number | null {
  const done = reading(value);
  return done !== null && done >= 100 && Number(value) < 100 ? 99.9 : done;
}

/** A printer's number with one decimal. */
export function reading(value: unknown): number | null {
  const number = typeof value === 'number' || (typeof value === 'string' && value) ? Number(value) : NaN;
  return Number.isFinite(number) ? Math.round(number * 10) / 10 : null;
}

export function fileName(value: unknown): string | null {
  return typeof value === 'string' && value ? value.slice(0, 80) : null;
}
