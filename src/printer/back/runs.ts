import { randomBytes } from 'node:crypto';
import { amount, fields, number, text } from '../../base/core/read.js';
import type { PrinterStatus } from '../core/channels.js';

const MINUTE = 60_000;
/** After this long without a status, a printer may be at another print, unless its last one was to take longer. */
const FORGOTTEN = 60 * MINUTE;
/** Printers that are printing are asked more often than this. */
const JUST_NOW = 5 * MINUTE;
/** By how many percent the progress of a print may drop without it being a new print. */
export const SLACK = 2;

/** What a printer was last seen printing, whoever sent it. */
interface Run {
  id: string;
  file: string | null;
  progress: number;
  at: number;
  /** The minutes that it still needed at that time. */
  left: number;
}

export const newId = () => randomBytes(4).toString('hex');

/** Remembers what each printer was last seen printing. When the progress of a file drops, it is a new print. */
export class Runs {
  private readonly last = new Map<string, Run>();

  /** Takes over what was saved before Pelmora was closed. */
  restore(saved: unknown): void {
    for (const [printer, run] of Object.entries(fields(saved))) {
      const { id, file, progress, at, left } = fields(run);
      if (typeof id !== 'string') continue;
      this.last.set(printer, {
        id,
        file: text(file) || null,
        progress: number(progress),
        at: number(at),
        left: amount(left),
      });
    }
  }

  all(): Record<string, Run> {
    return Object.fromEntries(this.last);
  }

  /** Returns the file's name on the printer for a print's id. Null if no printer was last seen at that print. */
  fileOf(id: unknown): string | null {
    return [...this.last.values()].find((run) => run.id === id)?.file ?? null;
  }

  /** Whether that printer was last seen at that print. */
  isAt(id: string, printer: string): boolean {
    return this.last.get(printer)?.id === id;
  }

  isProbablyStillPrinting(printer: string, now: number): boolean {
    const last = this.last.get(printer);
    return last !== undefined && now - last.at < Math.max(FORGOTTEN, last.left * MINUTE);
  }

  isOnAnotherPrinter(id: string, printer: string, now: number): boolean {
    return [...this.last].some(
      ([other, run]) => other !== printer && run.id === id && Math.abs(now - run.at) < JUST_NOW,
    );
  }

  /** Whether the print was started again since it was last seen. Its progress was higher then. */
  wasRestarted(printer: string, id: string, status: PrinterStatus): boolean {
    const last = this.last.get(printer);
    return last?.id === id && wentBack(last, status);
  }

  /** The id of the print that the printer was last seen at, or null if the status is about another one. */
  ongoingId(printer: string, status: PrinterStatus, now: number): string | null {
    const last = this.last.get(printer);
    return last?.file === status.file && !wentBack(last, status) && this.isProbablyStillPrinting(printer, now)
      ? last.id
      : null;
  }

  /** Remembers what the printer is printing, and returns the print's id: `own`, if the print is in Pelmora's record. */
  note(printer: string, status: PrinterStatus, now: number, own?: string): string | null {
    const last = this.last.get(printer);
    if (!status.printing) {
      this.last.delete(printer);
      return null;
    }
    const { file } = status;
    const id = own ?? this.ongoingId(printer, status, now) ?? newId();
    const before = last?.id === id ? last.progress : 0;
    this.last.set(printer, {
      id,
      file,
      progress: status.progress ?? before,
      at: now,
      left: status.minutesLeft ?? 0,
    });
    return id;
  }
}

function wentBack(last: Run, { progress }: PrinterStatus): boolean {
  return progress !== null && progress < last.progress - SLACK;
}
