import { randomBytes } from 'node:crypto';
import { amount, fields, number, text } from '../../base/core/read.js';
import type { PrinterStatus } from '../core/channels.js';

const MINUTE = 60_000;
/** Somebody else's print that nobody looked at for so long may be another one by now, once its own time is up. */
const FORGOTTEN = 60 * MINUTE;
/** Printers with a print are asked more often. */
const JUST_NOW = 5 * MINUTE;
/** Percent that a print may seem to go back. */
export const SLACK = 2;

/** What a printer was last seen printing. */
interface Run {
  id: string;
  file: string | null;
  progress: number;
  at: number;
  /** The minutes that it had left then. */
  left: number;
}

export const newId = () => randomBytes(4).toString('hex');

/** Tells by their progress whether printers are still at the print that they were last seen at. */
export class Runs {
  private readonly last = new Map<string, Run>();

  /** What an earlier start of Pelmora has noted. */
  takeUp(saved: unknown): void {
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

  /** What a print's file is called on its printer, while it is at it. */
  fileOf(id: unknown): string | null {
    return [...this.last.values()].find((run) => run.id === id)?.file ?? null;
  }

  /** Whether that printer was last seen at that print. */
  isAt(id: string, printer: string): boolean {
    return this.last.get(printer)?.id === id;
  }

  /** Whether that printer probably has the print still that it was last seen at. */
  isRecent(printer: string, now: number): boolean {
    const last = this.last.get(printer);
    return last !== undefined && now - last.at < Math.max(FORGOTTEN, last.left * MINUTE);
  }

  /** Whether another printer was at that print just now. */
  isElsewhere(id: string, printer: string, now: number): boolean {
    return [...this.last].some(
      ([other, run]) => other !== printer && run.id === id && Math.abs(now - run.at) < JUST_NOW,
    );
  }

  /** Whether that print was started again since: it was farther before. */
  isAgain(printer: string, id: string, status: PrinterStatus): boolean {
    const last = this.last.get(printer);
    return last?.id === id && isBack(last, status);
  }

  /** The id of what the printer was last seen at, when it still is. */
  goingOn(printer: string, status: PrinterStatus, now: number): string | null {
    const last = this.last.get(printer);
    return last?.file === status.file && !isBack(last, status) && this.isRecent(printer, now)
      ? last.id
      : null;
  }

  /** Remembers what the printer is at, and answers its id. `own`: that of a print on record. */
  note(printer: string, status: PrinterStatus, now: number, own?: string): string | null {
    const last = this.last.get(printer);
    if (!status.printing) {
      this.last.delete(printer);
      return null;
    }
    const { file } = status;
    const id = own ?? this.goingOn(printer, status, now) ?? newId();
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

function isBack(last: Run, { progress }: PrinterStatus): boolean {
  return progress !== null && progress < last.progress - SLACK;
}
