import type { ModuleContext } from '../../base/back/context.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { PrinterStatus, PrintFor } from '../core/channels.js';
import { endOf, isComing, isDone, isUnderWay, judged, type Print, type PrintEnd } from '../core/prints.js';
import { newId, Runs, SLACK } from './runs.js';
import { PRINTS } from '../core/data.js';
import { isUnclear } from '../core/status.js';

/** A month of ten busy printers. Once a print is forgotten, its file stays on the printer forever. */
const MOST_PRINTS = 3000;
/** How long a printer may go on reporting that it is idle after it was told to start a print. */
const STARTING_MS = 90_000;
/** This long after a start, a printer reports the new file, and no longer the one before. */
const SHOWS_FILE_MS = 30_000;
/** How often the progress of a print is saved. */
const SAVE_PROGRESS_MS = 10 * 60_000;

type Context = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;

/** Keeps the record of prints, and finds out which of them a printer's status is about. */
export class Prints {
  private readonly runs = new Runs();
  /** The last progress of each print, by the print's id. Many printers forget it as soon as the print is over. */
  private readonly progress = new Map<string, number>();
  private readonly savedRuns = new Map<string, { run: string | null; at: number }>();
  private readonly listeners: ((print: Print) => void)[] = [];
  /** Files of failed-looking prints that aren't in the record, by the print's id. The owner may still disagree later. */
  private readonly othersFailed = new Map<unknown, string>();
  private readonly othersListeners: ((file: string, failed: boolean) => void)[] = [];
  /** Read from disk only once. A failing print has to be known, and stopped, even while another program locks the file. */
  private record: Print[] | undefined;

  constructor(
    private readonly ctx: Context,
    private readonly isSaved: (printer: string) => boolean = () => true,
  ) {}

  /** Oldest first. */
  all(): Print[] {
    if (this.record) return this.record;
    const { prints, runs } = fields(this.ctx.readJSON(PRINTS));
    this.runs.restore(runs);
    for (const [printer, run] of Object.entries(this.runs.all())) {
      this.progress.set(run.id, run.progress);
      this.savedRuns.set(printer, { run: run.id, at: run.at });
    }
    return (this.record = list(prints).filter(
      (print): print is Print =>
        isRecord(print) && typeof print.id === 'string' && typeof print.file === 'string',
    ));
  }

  /**
   * The prints whose files may be on that printer, oldest first. Prints of removed printers count, too, because this may
   * be one of them that was saved again.
   */
  on(printer: string): Print[] {
    const all = this.all();
    const ids = [...new Set(all.map((print) => print.printer))];
    const maybeThisOne = new Set(ids.filter((id) => id === printer || !this.isSaved(id)));
    return all.filter((print) => maybeThisOne.has(print.printer));
  }

  onPrint(listener: (print: Print) => void): void {
    this.listeners.push(listener);
  }

  /**
   * Calls the listener when a print looks failed on camera, or fine after all. For prints in this record, the listener
   * is only called for "fine". `file` is the file's name on the printer.
   */
  onOthersLook(listener: (file: string, failed: boolean) => void): void {
    this.othersListeners.push(listener);
  }

  /** Describes a print that is about to be sent. It isn't in the record until `keep` or `write` puts it there. */
  newPrint(printer: string, name: string, orderPlate: PrintFor | null): Print {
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
      for: orderPlate,
      sent: Date.now(),
      started: null,
      seen: false,
      ended: null,
    };
  }

  /** Saves what a printer reported. An error is only logged, because the printer's next status says the same again. */
  keep(...changed: Print[]): void {
    try {
      this.write(...changed);
      this.notify(...changed.map(({ id }) => id));
    } catch (error) {
      this.ctx.log('prints', error);
    }
  }

  notify(...ids: string[]): void {
    for (const print of this.all())
      if (print.for && ids.includes(print.id)) for (const listener of this.listeners) listener(print);
  }

  /**
   * Saves a print before its printer is told to start, and doesn't notify the listeners. Throws if it can't be saved,
   * because no print may start that isn't in the record.
   */
  write(...changed: Print[]): void {
    const all = this.all().map((print) => changed.find(({ id }) => id === print.id) ?? print);
    all.push(...changed.filter((print) => !all.includes(print)));
    let tooMany = all.length - MOST_PRINTS;
    const prints = all.filter((print) => isUnderWay(print) || tooMany-- <= 0);
    this.ctx.writeJSON(PRINTS, { v: 1, prints, runs: this.runs.all() });
    this.record = prints;
  }

  noteRemoved(files: readonly string[]): void {
    this.keep(
      ...this.all().flatMap((print) => (files.includes(print.file) ? { ...print, removed: true } : [])),
    );
  }

  /** The prints that were waiting in the printer's own queue when it was last asked. */
  queued(printer: string): Print[] {
    return this.all().filter((print) => print.printer === printer && isComing(print) && !isUnderWay(print));
  }

  /** Ends the prints that are no longer in the printer's queue. They were printed, or taken out, while nobody looked. */
  leftQueue(printer: string, queue: readonly string[], now = Date.now()): void {
    const left = this.queued(printer).filter(({ file }) => !queue.includes(file));
    if (left.length > 0) this.keep(...left.map((print) => endedAs('unknown', print, now, null)));
  }

  /** Notes that a print looks failed on camera, or that the owner says it is fine. */
  looksFailed(id: unknown, failed: boolean): void {
    const print = this.all().find(({ id: known }) => known === id);
    if (print) {
      if ((print.looksFailed ?? false) === failed) return;
      this.keep({ ...print, looksFailed: failed });
      // If the owner says that it is fine, go on: Print watch on another computer may have noted the failure as well.
      if (failed) return;
    }
    const file = print?.file ?? this.runs.fileOf(id) ?? this.othersFailed.get(id);
    if (!file) return;
    if (failed) this.othersFailed.set(id, file);
    for (const listener of this.othersListeners) listener(file, failed);
  }

  /** Whether a printer that doesn't answer is probably still printing. */
  wasAtWork(printer: string, now = Date.now()): boolean {
    this.all();
    return this.runs.isProbablyStillPrinting(printer, now);
  }

  /** Notes that the printer accepted a stop. A print that no status has shown yet ends here: no later one will show it. */
  stopped(printer: string): void {
    const starting = this.starting(printer, Date.now());
    if (starting) return this.keep(endedAs('stopped', starting, Date.now(), 0));
    const print = this.all().findLast((known) => known.printer === printer && isUnderWay(known));
    if (print) this.keep({ ...print, stoppedAt: this.progress.get(print.id) ?? 0 });
  }

  /**
   * Adds to a printer's status which print it is about, and notes in the record what the status says about the prints.
   * `now` is when the printer was asked.
   */
  see(printer: string, reported: PrinterStatus, now = Date.now()): PrinterStatus {
    if (isUnclear(reported)) return reported;
    // While it gets ready, a printer may still report the progress of the print before.
    const ready = { progress: 0, minutesLeft: reported.minutesLeft || null, layer: null };
    const status = reported.state === 'Getting ready' ? { ...reported, ...ready } : reported;
    const named = this.printNamedBy(printer, status);
    const starting = this.starting(printer, now);
    // The printer was told to start a print, but still reports that it is idle, or names a print that is over.
    const isHidden = starting !== undefined && (!status.printing || Boolean(named?.ended));

    let current = named && this.movedTo(printer, named, status);
    if (current && !status.printing) current = this.atRest(current, status, now);
    else if (current && !isHidden) {
      current = this.atWork(current, printer, status, now);
      this.progress.set(current.id, status.progress ?? this.progress.get(current.id) ?? 0);
    }

    // A printer is at one print at a time, so its others are over. But they may go on if this status comes from another
    // printer: a router can give the printers new addresses in the middle of the night.
    const isOtherPrinter = status.printing && current !== undefined && current.printer !== printer;
    const left = this.all().filter(
      (print) =>
        isUnderWay(print) &&
        print.id !== current?.id &&
        ((print.printer === printer &&
          !isOtherPrinter &&
          !this.runs.isOnAnotherPrinter(print.id, printer, now)) ||
          print === named),
    );
    const over = left.filter((print) => !isStarting(print, now));
    // The printer is at something else, because another computer was quicker, for example. It only stores our file.
    const late = isHidden
      ? []
      : left.filter((print) => isStarting(print, now) && now - print.started! > SHOWS_FILE_MS);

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
        file: starting.name,
        print: { id: starting.id, own: true },
      };
    const run = this.runs.note(printer, status, now, current?.id);
    this.saveRun(printer, run, now);
    if (current) return { ...status, file: current.name, print: { id: current.id, own: true } };
    if (run === null) return { ...status, print: null };
    return { ...status, print: { id: run, own: false } };
  }

  /** Saves which print the printer is at, so that Pelmora still knows it and its progress after a restart. */
  private saveRun(printer: string, run: string | null, now: number): void {
    const { run: before, at } = this.savedRuns.get(printer) ?? { run: null, at: 0 };
    if (before === run && (run === null || Math.abs(now - at) < SAVE_PROGRESS_MS)) return;
    this.savedRuns.set(printer, { run, at: now });
    this.keep();
  }

  private printNamedBy(printer: string, { file, printing }: PrinterStatus): Print | undefined {
    // Look at the prints of all printers: this one may have been removed and saved again, which gave it a new id.
    const found = this.all().findLast((print) => isSameFile(print.file, file));
    if (found || file || !printing) return found;
    // Some reports leave out the name.
    return this.all().findLast((print) => print.printer === printer && isUnderWay(print));
  }

  /** The print that the printer was told to start a moment ago and doesn't show yet. */
  private starting(printer: string, now: number): Print | undefined {
    return this.all().findLast((print) => print.printer === printer && isStarting(print, now));
  }

  /**
   * Moves a print to the printer that reports it. Its old printer may have been removed and saved again, or the two have
   * swapped their addresses. If one printer is saved twice, the print stays where it is.
   */
  private movedTo(printer: string, print: Print, { printing }: PrinterStatus): Print {
    const { id, printer: old } = print;
    const stays = old === printer || (this.isSaved(old) && (!printing || this.runs.isAt(id, old)));
    return stays ? print : { ...print, printer };
  }

  /** Updates the print whose file the printer names while it isn't printing. */
  private atRest(print: Print, status: PrinterStatus, now: number): Print {
    if (isStarting(print, now)) return print;
    const seen = this.progress.get(print.id);
    const last = seen === undefined ? status.progress : Math.max(seen, status.progress ?? 0);
    const progress = isDone(status) ? 100 : last;
    if (isUnderWay(print)) return endedAs(endOf(status), print, now, progress);
    // Somebody started it on the printer itself, and it was done before Pelmora asked.
    return isDone(status) && print.ended?.how !== 'done' ? endedAs('done', print, now, progress) : print;
  }

  /** Updates the print whose file is being printed. If somebody started that again on the printer, it is a new print. */
  private atWork(print: Print, printer: string, status: PrinterStatus, now: number): Print {
    const { ended, for: orderPlate } = print;
    const begun = { ...print, seen: true, partial: false };
    if (ended || this.runs.wasRestarted(printer, print.id, status))
      // An order needs its plate only once. If that is done, the new print belongs to nobody.
      return {
        ...begun,
        id: this.unsavedId(printer, status, now) ?? newId(),
        for: judged(print).ended?.how === 'done' ? null : orderPlate,
        started: now,
        ended: null,
        looksFailed: false,
        stoppedAt: undefined,
      };
    return print.seen ? print : { ...begun, started: print.started ?? now };
  }

  /** The id that this print got at the last status, if it couldn't be saved then, as on a full disk. */
  private unsavedId(printer: string, status: PrinterStatus, now: number): string | null {
    const id = this.runs.ongoingId(printer, status, now);
    return this.all().some((print) => print.id === id) ? null : id;
  }
}

function endedAs(how: PrintEnd, print: Print, at: number, progress: number | null): Print {
  const { stoppedAt } = print;
  // The owner stopped it. The printer may report that as a fault, or be at its next print before Pelmora asks.
  const isStopped = how !== 'done' && stoppedAt !== undefined && (progress ?? 0) <= stoppedAt + SLACK;
  return { ...print, ended: { how: isStopped ? 'stopped' : how, at, progress } };
}

const isStarting = (print: Print, now: number): boolean =>
  isUnderWay(print) && !print.seen && Math.abs(now - print.started!) < STARTING_MS;

/** Some printers report the name without its ending. */
function isSameFile(file: string, reported: string | null): boolean {
  const bare = (name: string) => name.toLowerCase().replace(/(\.gcode)?\.\w{1,6}$/, '');
  return reported !== null && bare(file) === bare(reported);
}
