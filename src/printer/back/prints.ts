import { randomBytes } from 'node:crypto';
import type { ModuleContext } from '../../base/back/context.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { PrinterStatus } from '../core/channels.js';
import { isComing, isUnderWay, type Print, type PrintEnd, type PrintFor } from '../core/prints.js';

const FILE = 'prints.json';
const MOST = 500;
/** Printers take seconds to show that they have started, and say that they are idle meanwhile. */
const STARTING = 90_000;
/** By then what they print shows under its own name. */
const SHOWN = 30_000;
/** Somebody else's print that nobody looked at for so long may be another one by now. */
const FORGOTTEN = 60 * 60_000;
const DAY = 24 * 60 * 60_000;
/** After so long nobody starts it on the printer any more: what was printed, and what only lies there. */
const OVER = 7 * DAY;
const UNUSED = 30 * DAY;
/** Files that stay on each printer, and how many go at once. */
const NEWEST = 20;
const AT_ONCE = 20;
/** Percent that a print may seem to go back. */
const SLACK = 2;

/** What a printer was last seen printing. */
interface Run {
  id: string;
  file: string | null;
  progress: number;
  at: number;
}

type Context = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;

/** Keeps the record of the prints, and reads out of what printers say which of them is meant. */
export class Prints {
  private readonly runs = new Map<string, Run>();
  private readonly listeners: ((print: Print) => void)[] = [];
  /** Read once: a failing print has to be known, and stopped, also while another program holds the file. */
  private known: Print[] | undefined;

  constructor(
    private readonly ctx: Context,
    private readonly isSaved: (printer: string) => boolean = () => true,
  ) {}

  /** Oldest first. */
  all(): Print[] {
    return (this.known ??= list(fields(this.ctx.readJSON(FILE)).prints).filter(
      (one): one is Print => isRecord(one) && typeof one.id === 'string' && typeof one.file === 'string',
    ));
  }

  onPrint(listener: (print: Print) => void): void {
    this.listeners.push(listener);
  }

  /** A print that is about to be sent; it isn't kept before `keep`. */
  newPrint(printer: string, name: string, whose: PrintFor | null): Print {
    const id = newId();
    const [, stem = name, ending = ''] = /^(.*?)((?:\.gcode)?\.\w{1,6})?$/is.exec(name) ?? [];
    const onPrinter = plainLetters(stem)
      .replace(/[^\w.-]/g, '_')
      .slice(0, 48);
    const file = `${onPrinter}-${id}${ending}`;
    return {
      id,
      printer,
      file,
      name: stem,
      for: whose,
      sent: Date.now(),
      started: null,
      seen: false,
      ended: null,
    };
  }

  /** What a printer has told. When it can't be written now, the next status says the same again. */
  keep(...changed: Print[]): void {
    try {
      this.write(...changed);
      this.tell(...changed.map(({ id }) => id));
    } catch (error) {
      this.ctx.log('prints', error);
    }
  }

  tell(...ids: string[]): void {
    for (const print of this.all())
      if (print.for && ids.includes(print.id)) for (const listener of this.listeners) listener(print);
  }

  /**
   * Keeps a print before its printer hears of it, and tells nobody yet. Fails when it can't be written: one that nobody
   * remembers must not start.
   */
  write(...changed: Print[]): void {
    const all = this.all().map((print) => changed.find(({ id }) => id === print.id) ?? print);
    all.push(...changed.filter((print) => !all.includes(print)));
    let tooMany = all.length - MOST;
    const prints = all.filter((print) => isUnderWay(print) || tooMany-- <= 0);
    this.ctx.writeJSON(FILE, { v: 1, prints });
    this.known = prints;
  }

  /**
   * Files on that printer which nobody will print again: of prints that are long over, and what came only in part. The
   * newest stay.
   */
  oldFiles(printer: string, now = Date.now()): string[] {
    const there = this.all().filter((print) => print.printer === printer && !print.removed);
    const files = [...new Set(there.map(({ file }) => file))];
    const newest = files.slice(-NEWEST);
    const printed = new Set(this.all().map(({ ended, for: whose }) => ended?.how === 'done' && whose?.plate));
    const isNeeded = (print: Print) => {
      const { file, sent, ended, for: whose, partial } = print;
      if (partial) return false;
      const isFresh = ended ? now - ended.at < OVER : isComing(print) || now - sent < UNUSED;
      return isFresh || newest.includes(file) || (whose !== null && !printed.has(whose.plate));
    };
    const needed = new Set(there.filter(isNeeded).map(({ file }) => file));
    return files.filter((file) => !needed.has(file)).slice(0, AT_ONCE);
  }

  removed(files: readonly string[]): void {
    this.keep(...this.all().flatMap((one) => (files.includes(one.file) ? { ...one, removed: true } : [])));
  }

  /** Those that wait in the printer's queue, as far as is known here. */
  queued(printer: string): Print[] {
    return this.all().filter((print) => print.printer === printer && isComing(print) && !isUnderWay(print));
  }

  /** They were printed or taken out while nobody looked. */
  leftQueue(printer: string, queue: readonly string[], now = Date.now()): void {
    const left = this.queued(printer).filter(({ file }) => !queue.includes(file));
    if (left.length > 0)
      this.keep(...left.map((print) => ({ ...print, ended: { how: 'unknown' as const, at: now } })));
  }

  /** The printer took a stop. Of a print that it hasn't shown yet, no status will tell that it is over. */
  stopped(printer: string): void {
    const print = this.starting(printer, Date.now());
    if (print) this.keep({ ...print, ended: { how: 'stopped', at: Date.now() } });
  }

  /** Was told to print a moment ago and doesn't show it yet. */
  private starting(printer: string, now: number): Print | undefined {
    return this.all().findLast((print) => print.printer === printer && isStarting(print, now));
  }

  /**
   * The status with the print that it is about. What it tells of the kept ones is written down. `now`: when the printer
   * was asked.
   */
  see(printer: string, status: PrinterStatus, now = Date.now()): PrinterStatus {
    // Nobody knows what a printer does that can't be asked.
    if (['Not connected to the printer', 'Busy'].includes(status.state)) return status;
    const all = this.all();
    const mine = all.filter((print) => print.printer === printer);
    // Of whatever printer: this one may have been removed and saved again.
    let found = all.findLast(({ file }) => sameFile(file, status.file));
    // Some reports leave the name out.
    if (!found && status.printing && !status.file) found = mine.findLast(isUnderWay);
    const begun = mine.findLast((print) => isStarting(print, now));
    // It may show that it begins before it shows what.
    const silent = begun !== undefined && (!status.printing || Boolean(found?.ended));

    const changed: Print[] = [];
    const current = found && this.after(found, printer, status, now, silent);
    if (found && current !== found) {
      if (current!.id !== found.id && !found.ended)
        changed.push({ ...found, ended: { how: 'unknown', at: now } });
      changed.push(current!);
    }
    for (const print of mine) {
      if (!isUnderWay(print) || print.id === found?.id) continue;
      if (!isStarting(print, now)) changed.push({ ...print, ended: { how: 'unknown', at: now } });
      // Somebody else was quicker, as from another computer: only its file lies there.
      else if (!silent && now - print.started! > SHOWN) changed.push({ ...print, started: null });
    }
    if (changed.length > 0) this.keep(...changed);

    if (begun && silent)
      return {
        ...status,
        state: 'Getting ready',
        printing: true,
        progress: null,
        minutesLeft: null,
        file: begun.name,
        print: { id: begun.id, own: true },
      };
    const run = this.runOf(printer, status, now, current?.id);
    if (current) return { ...status, file: current.name, print: { id: current.id, own: true } };
    return { ...status, print: run === null ? null : { id: run, own: false } };
  }

  /** The print whose file the printer names, as that status tells of it; the same object when it tells nothing new. */
  private after(print: Print, printer: string, status: PrinterStatus, now: number, silent: boolean): Print {
    const isHere = print.printer === printer || this.isSaved(print.printer);
    const here = isHere ? print : { ...print, printer };
    const { ended } = here;
    if (status.printing) {
      if (silent) return here;
      const last = this.runs.get(printer);
      const again = ended !== null || (last?.id === print.id && isBack(last, status));
      if (here.seen && !again) return here;
      return {
        ...here,
        // Once it is printed, another one is nobody's.
        ...(again && { id: newId(), for: ended?.how === 'done' ? null : here.for }),
        started: (!again && here.started) || now,
        seen: true,
        partial: false,
        ended: null,
      };
    }
    if (isStarting(here, now)) return here;
    if (isUnderWay(here)) return { ...here, ended: { how: endOf(status), at: now } };
    // Started on the printer itself and printed before anybody asked.
    return ended?.how !== 'done' && isDone(status) ? { ...here, ended: { how: 'done', at: now } } : here;
  }

  /** The id of what it prints now, its own or somebody else's. */
  private runOf(printer: string, status: PrinterStatus, now: number, own?: string): string | null {
    const last = this.runs.get(printer);
    if (!status.printing) {
      this.runs.delete(printer);
      return null;
    }
    const { file } = status;
    const same = last?.file === file && !isBack(last, status) && now - last.at < FORGOTTEN;
    const id = own ?? (same ? last.id : newId());
    const before = last?.id === id ? last.progress : 0;
    // While it gets ready it may still tell the progress of the one before.
    const progress = status.state === 'Getting ready' ? 0 : (status.progress ?? before);
    this.runs.set(printer, { id, file, progress, at: now });
    return id;
  }
}

/** What was farther before was started again. */
const isBack = (last: Run, { progress }: PrinterStatus): boolean =>
  progress !== null && progress < last.progress - SLACK;

const newId = () => randomBytes(4).toString('hex');

const isStarting = (print: Print, now: number): boolean =>
  isUnderWay(print) && !print.seen && Math.abs(now - print.started!) < STARTING;

/** Some printers leave the ending out. */
function sameFile(file: string, told: string | null): boolean {
  const bare = (name: string) => name.toLowerCase().replace(/(\.gcode)?\.\w{1,6}$/, '');
  return told !== null && bare(file) === bare(told);
}

/** OctoPrint is simply ready again, and forgets the progress of what was canceled. */
const isDone = ({ state, progress }: PrinterStatus): boolean =>
  state === 'Finished' || (state === 'Ready' && progress === 100);

function endOf(status: PrinterStatus): PrintEnd {
  if (isDone(status)) return 'done';
  return status.state === 'Stopped with a problem' ? 'failed' : 'stopped';
}
