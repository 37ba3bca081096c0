import type { ModuleContext } from '../../base/back/context.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { PrinterStatus, PrintFor } from '../core/channels.js';
import { endOf, isComing, isDone, isUnderWay, judged, type Print, type PrintEnd } from '../core/prints.js';
import { newId, Runs, SLACK } from './runs.js';
import { PRINTS } from '../core/data.js';
import { isUnclear } from '../core/status.js';

/** A file whose print is forgotten is never removed from its printer: a month of ten busy ones has to fit. */
const MOST = 3000;
/** Printers take seconds to show that they have started, and say that they are idle meanwhile. */
const STARTING = 90_000;
/** By then what they print shows under its own name. */
const SHOWN = 30_000;
/** How often it is written down how far a print is. */
const NOTED = 10 * 60_000;

type Context = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;

/** Keeps the record of the prints, and reads out of what printers say which of them is meant. */
export class Prints {
  private readonly runs = new Runs();
  /** How far each one was when its printer was last seen at it: many forget that with the print. */
  private readonly progress = new Map<string, number>();
  private readonly noted = new Map<string, { run: string | null; at: number }>();
  private readonly listeners: ((print: Print) => void)[] = [];
  /** The files of others' prints that looked failed: their owner may say otherwise once they are over. */
  private readonly othersFailed = new Map<unknown, string>();
  private readonly othersListeners: ((file: string, failed: boolean) => void)[] = [];
  /** Read once: a failing print has to be known, and stopped, also while another program holds the file. */
  private known: Print[] | undefined;

  constructor(
    private readonly ctx: Context,
    private readonly isSaved: (printer: string) => boolean = () => true,
  ) {}

  /** Oldest first. */
  all(): Print[] {
    if (this.known) return this.known;
    const { prints, runs } = fields(this.ctx.readJSON(PRINTS));
    this.runs.takeUp(runs);
    for (const [printer, run] of Object.entries(this.runs.all())) {
      this.progress.set(run.id, run.progress);
      this.noted.set(printer, { run: run.id, at: run.at });
    }
    return (this.known = list(prints).filter(
      (one): one is Print => isRecord(one) && typeof one.id === 'string' && typeof one.file === 'string',
    ));
  }

  /** What may lie on that printer, oldest first: it may have been removed and saved again since. */
  on(printer: string): Print[] {
    const all = this.all();
    const known = [...new Set(all.map((print) => print.printer))];
    const same = new Set(known.filter((id) => id === printer || !this.isSaved(id)));
    return all.filter((print) => same.has(print.printer));
  }

  onPrint(listener: (print: Print) => void): void {
    this.listeners.push(listener);
  }

  /**
   * Hears how a print looks that isn't on this record, by its file's name on the printer; of one that is, only that it
   * looks fine after all.
   */
  onOthersLook(listener: (file: string, failed: boolean) => void): void {
    this.othersListeners.push(listener);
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
    this.ctx.writeJSON(PRINTS, { v: 1, prints, runs: this.runs.all() });
    this.known = prints;
  }

  /** Those files are no longer on their printer. */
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
    if (left.length > 0) this.keep(...left.map((print) => endedAs('unknown', print, now, null)));
  }

  /** What its camera shows, or its owner says. */
  looksFailed(id: unknown, failed: boolean): void {
    const print = this.all().find((one) => one.id === id);
    if (print) {
      if ((print.looksFailed ?? false) === failed) return;
      this.keep({ ...print, looksFailed: failed });
      // Another computer's watch may have noted the same failure with the order.
      if (failed) return;
    }
    const file = print?.file ?? this.runs.fileOf(id) ?? this.othersFailed.get(id);
    if (!file) return;
    if (failed) this.othersFailed.set(id, file);
    for (const listener of this.othersListeners) listener(file, failed);
  }

  /** Whether it probably has a print still, though it doesn't answer. */
  wasAtWork(printer: string, now = Date.now()): boolean {
    this.all();
    return this.runs.isRecent(printer, now);
  }

  /** The printer took a stop. Of a print that it hasn't shown yet, no status will tell that it is over. */
  stopped(printer: string): void {
    const begun = this.starting(printer, Date.now());
    if (begun) return this.keep(endedAs('stopped', begun, Date.now(), 0));
    const print = this.all().findLast((one) => one.printer === printer && isUnderWay(one));
    if (print) this.keep({ ...print, stoppedAt: this.progress.get(print.id) ?? 0 });
  }

  /**
   * The status with the print that it is about. What it tells of the kept ones is written down. `now`: when the printer
   * was asked.
   */
  see(printer: string, told: PrinterStatus, now = Date.now()): PrinterStatus {
    if (isUnclear(told)) return told;
    // While it gets ready it may still tell how far the print before came.
    const ready = { progress: 0, minutesLeft: told.minutesLeft || null, layer: null };
    const status = told.state === 'Getting ready' ? { ...told, ...ready } : told;
    const named = this.named(printer, status);
    const begun = this.starting(printer, now);
    // It may show that it begins before it shows what.
    const isHidden = begun !== undefined && (!status.printing || Boolean(named?.ended));

    let current = named && this.movedTo(printer, named, status);
    if (current && !status.printing) current = this.atRest(current, status, now);
    else if (current && !isHidden) {
      current = this.atWork(current, printer, status, now);
      this.progress.set(current.id, status.progress ?? this.progress.get(current.id) ?? 0);
    }

    // What else was under way there no longer is, unless that is another printer by now: a router may hand out addresses
    // anew in the middle of a night.
    const isOther = status.printing && current !== undefined && current.printer !== printer;
    const left = this.all().filter(
      (print) =>
        isUnderWay(print) &&
        print.id !== current?.id &&
        ((print.printer === printer && !isOther && !this.runs.isElsewhere(print.id, printer, now)) ||
          print === named),
    );
    const over = left.filter((print) => !isStarting(print, now));
    // Somebody else was quicker, as from another computer: only its file lies there.
    const late = isHidden
      ? []
      : left.filter((print) => isStarting(print, now) && now - print.started! > SHOWN);

    const changed = [
      ...(current && current !== named ? [current] : []),
      ...over.map((print) => endedAs('unknown', print, now, this.progress.get(print.id) ?? null)),
      ...late.map((print) => ({ ...print, started: null })),
    ];
    if (changed.length > 0) this.keep(...changed);

    if (isHidden)
      return {
        ...status,
        state: 'Getting ready',
        printing: true,
        progress: 0,
        minutesLeft: null,
        file: begun.name,
        print: { id: begun.id, own: true },
      };
    const run = this.runs.note(printer, status, now, current?.id);
    this.note(printer, run, now);
    if (current) return { ...status, file: current.name, print: { id: current.id, own: true } };
    if (run === null) return { ...status, print: null };
    return { ...status, print: { id: run, own: false } };
  }

  /** After a restart, too, it has to be known whether it is still the same print, and how far that came. */
  private note(printer: string, run: string | null, now: number): void {
    const { run: before, at } = this.noted.get(printer) ?? { run: null, at: 0 };
    if (before === run && (run === null || Math.abs(now - at) < NOTED)) return;
    this.noted.set(printer, { run, at: now });
    this.keep();
  }

  /** The print whose file the printer names. */
  private named(printer: string, { file, printing }: PrinterStatus): Print | undefined {
    // Of whatever printer: this one may have been removed and saved again.
    const found = this.all().findLast((print) => isSameFile(print.file, file));
    if (found || file || !printing) return found;
    // Some reports leave the name out.
    return this.all().findLast((print) => print.printer === printer && isUnderWay(print));
  }

  /** Was told to print a moment ago and doesn't show it yet. */
  private starting(printer: string, now: number): Print | undefined {
    return this.all().findLast((print) => print.printer === printer && isStarting(print, now));
  }

  /** Its printer may have been removed and saved again, or have another one's address. One saved twice keeps its print. */
  private movedTo(printer: string, print: Print, { printing }: PrinterStatus): Print {
    const { id, printer: own } = print;
    const stays = own === printer || (this.isSaved(own) && (!printing || this.runs.isAt(id, own)));
    return stays ? print : { ...print, printer };
  }

  /** The print whose file the printer names while it prints nothing. */
  private atRest(print: Print, status: PrinterStatus, now: number): Print {
    if (isStarting(print, now)) return print;
    const seen = this.progress.get(print.id);
    const last = seen === undefined ? status.progress : Math.max(seen, status.progress ?? 0);
    const progress = isDone(status) ? 100 : last;
    if (isUnderWay(print)) return endedAs(endOf(status), print, now, progress);
    // Started on the printer itself and printed before anybody asked.
    return isDone(status) && print.ended?.how !== 'done' ? endedAs('done', print, now, progress) : print;
  }

  /** The print whose file is being printed: another one, where that was started again on the printer itself. */
  private atWork(print: Print, printer: string, status: PrinterStatus, now: number): Print {
    const { ended, for: whose } = print;
    const begun = { ...print, seen: true, partial: false };
    if (ended || this.runs.isAgain(printer, print.id, status))
      // Once it is printed, another one is nobody's.
      return {
        ...begun,
        id: this.unwritten(printer, status, now) ?? newId(),
        for: judged(print).ended?.how === 'done' ? null : whose,
        started: now,
        ended: null,
        looksFailed: false,
        stoppedAt: undefined,
      };
    return print.seen ? print : { ...begun, started: print.started ?? now };
  }

  /** The print that is being made and couldn't be kept, as on a full disk: at the next look it is still the same. */
  private unwritten(printer: string, status: PrinterStatus, now: number): string | null {
    const id = this.runs.goingOn(printer, status, now);
    return this.all().some((print) => print.id === id) ? null : id;
  }
}

function endedAs(how: PrintEnd, print: Print, at: number, progress: number | null): Print {
  const { stoppedAt } = print;
  // Its printer may call that a fault, or be at the next print before anybody asks.
  const isStopped = how !== 'done' && stoppedAt !== undefined && (progress ?? 0) <= stoppedAt + SLACK;
  return { ...print, ended: { how: isStopped ? 'stopped' : how, at, progress } };
}

const isStarting = (print: Print, now: number): boolean =>
  isUnderWay(print) && !print.seen && Math.abs(now - print.started!) < STARTING;

/** Some printers leave the ending out. */
function isSameFile(file: string, told: string | null): boolean {
  const bare = (name: string) => name.toLowerCase().replace(/(\.gcode)?\.\w{1,6}$/, '');
  return told !== null && bare(file) === bare(told);
}
