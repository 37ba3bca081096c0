import { randomBytes } from 'node:crypto';
import type { ModuleContext } from '../../base/back/context.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { PrinterStatus } from '../core/channels.js';
import { isUnderWay, type Print, type PrintEnd, type PrintFor } from '../core/prints.js';

const FILE = 'prints.json';
const MOST = 500;
/** Printers take seconds to show that they have started, and say that they are idle meanwhile. */
const STARTING = 90_000;
/** Somebody else's print that nobody looked at for so long may be another one by now. */
const FORGOTTEN = 60 * 60_000;

/** A print of somebody else's, as it was last seen. */
interface Others {
  id: string;
  file: string | null;
  progress: number;
  at: number;
}

type Context = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;

/** Keeps the record of the prints, and reads out of what printers say which of them is meant. */
export class Prints {
  private readonly others = new Map<string, Others>();
  private readonly listeners: ((print: Print) => void)[] = [];
  /** Read once: a failing print has to be known, and stopped, also while another program holds the file. */
  private known: Print[] | undefined;

  constructor(private readonly ctx: Context) {}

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
    const ids = new Set(changed.map(({ id }) => id));
    const all = [...this.all().filter(({ id }) => !ids.has(id)), ...changed];
    let tooMany = all.length - MOST;
    const prints = all.filter((print) => isUnderWay(print) || tooMany-- <= 0);
    this.ctx.writeJSON(FILE, { v: 1, prints });
    this.known = prints;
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

  /** The status with the print that it is about. What it tells of the kept ones is written down. */
  see(printer: string, status: PrinterStatus, now = Date.now()): PrinterStatus {
    // Nobody knows what a printer does that can't be asked.
    if (['Not connected to the printer', 'Busy'].includes(status.state)) return status;
    const mine = this.all().filter((print) => print.printer === printer);
    const changed: Print[] = [];
    let current = mine.findLast(({ file }) => sameFile(file, status.file));
    // Some reports leave the name out.
    if (!current && status.printing && !status.file) current = mine.findLast(isUnderWay);

    if (current && status.printing) {
      // Started again on the printer itself. Once it is printed, another one is nobody's.
      if (current.ended)
        current = { ...current, id: newId(), for: current.ended.how === 'done' ? null : current.for };
      if (!current.seen || current.ended)
        changed.push((current = { ...current, started: current.started ?? now, seen: true, ended: null }));
    }
    // Started on the printer itself and printed before anybody asked.
    if (current && !isUnderWay(current) && current.ended?.how !== 'done' && isDone(status))
      changed.push((current = { ...current, ended: { how: 'done', at: now } }));
    for (const print of mine) {
      if (!isUnderWay(print) || changed.some(({ id }) => id === print.id)) continue;
      const itself = print.id === current?.id;
      if ((itself && status.printing) || isStarting(print, now)) continue;
      changed.push({ ...print, ended: { how: itself ? endOf(status) : 'unknown', at: now } });
    }
    if (changed.length > 0) this.keep(...changed);

    const begun = status.printing ? undefined : this.starting(printer, now);
    if (begun)
      return {
        ...status,
        state: 'Getting ready',
        printing: true,
        progress: null,
        minutesLeft: null,
        file: begun.name,
        print: { id: begun.id, own: true },
      };
    if (current) return { ...status, file: current.name, print: { id: current.id, own: true } };
    return { ...status, print: this.othersPrint(printer, status, now) };
  }

  private othersPrint(printer: string, status: PrinterStatus, now: number): PrinterStatus['print'] {
    const last = this.others.get(printer);
    if (!status.printing) {
      this.others.delete(printer);
      return null;
    }
    const { file } = status;
    const progress = status.progress ?? last?.progress ?? 0;
    const same = last && last.file === file && progress >= last.progress && now - last.at < FORGOTTEN;
    const id = same ? last.id : newId();
    this.others.set(printer, { id, file, progress, at: now });
    return { id, own: false };
  }
}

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
