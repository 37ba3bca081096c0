import { isIPv6 } from 'node:net';
import type { Log } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { text } from '../../base/core/read.js';
import type { PlateOf, PrinterKind, PrinterStatus, PrinterView, PrintFor, Sent } from '../core/channels.js';
import type { Print } from '../core/prints.js';
import { isUnclear } from '../core/status.js';
import { isAlike, printerModel } from '../core/tables.js';
import { resolveTarget } from './address.js';
import type { NeedOf } from './api.js';
import { bambu } from './bambu.js';
import { openSocket, stopped, type ConnectionTarget } from './connection.js';
import type { Link, PrinterDriver, Sending } from './driver.js';
import type { Picture } from './http_call.js';
import { moonraker } from './moonraker.js';
import { octoprint } from './octoprint.js';
import { oldFiles } from './old_files.js';
import { known, sizeOf, type PrintJob } from './print_jobs.js';
import type { Prints } from './prints.js';
import type { PrinterRecord, SavedPrinters } from './saved_printers.js';
import type { SeenCertificates } from './trust.js';
import { codeOf, UserError } from './user_error.js';

const DRIVERS: Record<PrinterKind, PrinterDriver> = { octoprint, moonraker, bambu };

interface Send {
  handle: AbortController;
  /** The printer has been told to start, so it is too late for Stop. */
  committed: boolean;
  pct: number;
  sent: Promise<Sent>;
}

/** Everything that can be done with a saved printer, whatever its kind. */
export class PrinterOperations {
  needOf: NeedOf = () => 'awaited';
  private readonly busy = new Set<string>();
  private readonly sends = new Map<string, Send>();
  private readonly tidying = new Map<string, AbortController>();

  constructor(
    private readonly saved: SavedPrinters,
    private readonly seen: SeenCertificates,
    private readonly prints: Prints,
    private readonly log: Log,
  ) {}

  async test(id: unknown): Promise<{ status: PrinterStatus; plain: boolean }> {
    return this.oneAtATime(id, async (found) => {
      const printer = await this.preferTls(found);
      const status = await this.talk(printer, async (link, driver) => {
        await driver.check?.(link);
        return this.statusOf(link, driver);
      });
      return { status, plain: !printer.tls };
    });
  }

  status(id: unknown): Promise<PrinterStatus> {
    return this.oneAtATime(id, (printer) =>
      this.talk(printer, (link, driver) => this.statusOf(link, driver)),
    );
  }

  private async statusOf(link: Link, driver: PrinterDriver): Promise<PrinterStatus> {
    const { id } = link.printer;
    // Ask for the queue first: a print that leaves it in between then shows up in the status.
    const queue = this.prints.queued(id).length > 0 && (await driver.queue?.(link).catch(() => null));
    const askedAt = Date.now();
    const status = this.prints.see(id, await driver.status(link), askedAt);
    if (queue) this.prints.leftQueue(id, queue);
    return status;
  }

  /** Stops whatever is printing, or only the print with the id `print`. */
  stopPrint(id: unknown, print?: unknown): Promise<void> {
    return this.oneAtATime(id, (printer) =>
      this.talk(printer, async (link, driver) => {
        if (print !== undefined) {
          const now = await this.statusOf(link, driver);
          if (isUnclear(now))
            throw new UserError("The printer can't say what it is doing, so nothing was stopped yet.");
          if (!now.printing || now.print?.id !== print)
            throw new UserError('That print is over already. Nothing was stopped.', { code: 'OTHER_PRINT' });
        }
        await driver.stop(link, (now) => {
          // The record has to know that this print has begun. Otherwise `stopped` would end it while it still heats up.
          this.prints.see(printer.id, now);
          this.prints.stopped(printer.id);
        });
        this.prints.stopped(printer.id);
      }),
    );
  }

  /** Never asks the owner to trust a certificate that is met here: it may belong to a camera's own service. */
  picture(id: unknown): Promise<Picture> {
    return this.oneAtATime(id, (printer) =>
      this.talk(printer, (link, driver) => driver.picture(link), false),
    );
  }

  async send(
    id: unknown,
    found: PrintJob | undefined,
    start: boolean,
    orderPlate: PrintFor | null,
    onProgress: (pct: number) => void,
  ): Promise<Sent> {
    const printer = this.saved.get(id);
    const job = known(found);
    refuseOthersFile(this.saved.view(printer), job);
    if (this.sends.has(printer.id)) throw new UserError('A file is already being sent to this printer.');
    const size = sizeOf(job);
    const send = { handle: new AbortController(), committed: false, pct: 0 } as Send;
    this.sends.set(printer.id, send);
    this.tidying.get(printer.id)?.abort();
    const print = this.prints.newPrint(printer.id, job.name, orderPlate);
    send.sent = this.deliver(printer, send, { file: job.file, size, start }, print, (pct) => {
      send.pct = pct;
      onProgress(pct);
    });
    return send.sent;
  }

  private async deliver(
    printer: PrinterRecord,
    send: Send,
    job: Pick<Sending, 'file' | 'size' | 'start'>,
    print: Print,
    onProgress: (pct: number) => void,
  ): Promise<Sent> {
    const { signal } = send.handle;
    let arriving = false;
    const upload = () =>
      this.talk(printer, (link, driver) => {
        if (signal.aborted) throw stopped();
        return driver.send(link, {
          ...job,
          nameOnPrinter: print.file,
          signal,
          onProgress: (done) => {
            // Note it now, so that `tidy` removes the incomplete file if the upload breaks off, for whatever reason.
            if (!arriving) this.prints.keep({ ...print, partial: true });
            arriving = true;
            onProgress(Math.min(100, Math.floor(done * 100)));
          },
          isFree: (status) => !this.prints.see(printer.id, status).printing,
          commit: () => {
            if (signal.aborted) throw stopped();
            if (print.for && this.needOf(print.for) === 'dropped') throw unwanted();
            this.prints.write({ ...print, started: Date.now() });
            send.committed = true;
          },
        });
      });
    try {
      const sent = await upload().catch(async (error: unknown) => {
        if (codeOf(error) !== 'FULL') throw error;
        // Old files of ours may fill the printer. Remove them and try again.
        this.prints.keep({ ...print, partial: true });
        send.committed = false;
        const removed = await this.tidy(printer, signal);
        if (removed.every((file) => file === print.file)) throw error;
        return upload();
      });
      if (signal.aborted) throw stopped();
      if (sent.started) this.prints.notify(print.id);
      else this.prints.keep({ ...print, ...(sent.queued && { queued: true }) });
      onProgress(100);
      if (job.start && !sent.started && !sent.queued) {
        const now = await this.ask(printer);
        // Versions of OctoPrint before 1.8 don't answer whether the print starts, but their status shows it.
        if (now?.printing && now.print?.id === print.id) sent.started = true;
        else sent.busy = now?.printing ?? false;
      }
      return sent;
    } catch (error) {
      if (send.committed && ['TIMEOUT', 'STALL', 'NET'].includes(codeOf(error) ?? '')) {
        this.prints.notify(print.id);
        throw new UserError(
          "The file was sent, but the printer didn't say whether the print started. Look at the printer before you send it again.",
          { code: codeOf(error) },
        );
      }
      // The printer refused. If it starts all the same, its next status shows that.
      if (send.committed) this.prints.keep({ ...print, partial: codeOf(error) !== 'DEVELOPER' });
      throw error;
    } finally {
      this.sends.delete(printer.id);
      const untilNextSend = new AbortController();
      this.tidying.set(printer.id, untilNextSend);
      void this.tidy(printer, untilNextSend.signal);
    }
  }

  /** Removes Pelmora's own files that nobody needs anymore, and returns their names. Never throws. */
  private async tidy(printer: PrinterRecord, signal: AbortSignal): Promise<string[]> {
    const removed: string[] = [];
    const old = () => oldFiles(this.prints.on(printer.id), this.needOf);
    const remove = async (link: Link, driver: PrinterDriver) => {
      // Somebody may have started one of these files, or put it into the queue, on the printer itself.
      const { state, printing, print, file } = await this.statusOf(link, driver);
      if (state === 'Busy' || (printing && !print?.own && !file)) return;
      const queue = (await driver.queue?.(link)) ?? [];
      const files = old().filter((name) => !queue.includes(name));
      await driver.remove(link, { files, onRemoved: (name) => void removed.push(name), signal });
    };
    try {
      if (old().length > 0) await this.talk(printer, remove, false);
    } catch {
      // The next send tries it again.
    }
    if (removed.length > 0) this.prints.noteRemoved(removed);
    return removed;
  }

  private ask(printer: PrinterRecord): Promise<PrinterStatus | null> {
    return this.talk(printer, (link, driver) => this.statusOf(link, driver)).catch(() => null);
  }

  /** How many percent were sent so far, by the printer's id. */
  sending(): Record<string, number> {
    return Object.fromEntries([...this.sends].map(([id, { pct }]) => [id, pct]));
  }

  async sent(id: unknown): Promise<Sent> {
    const send = this.sends.get(text(id));
    if (!send) throw new UserError('Nothing is being sent to this printer.');
    return send.sent;
  }

  /** Returns false when it is too late, or nothing is being sent. */
  stopSending(id: unknown): boolean {
    const send = this.sends.get(text(id));
    if (!send || send.committed) return false;
    send.handle.abort();
    return true;
  }

  /** Runs one call at a time for each printer. Another one fails at once instead of waiting in line. */
  private async oneAtATime<T>(id: unknown, work: (printer: PrinterRecord) => Promise<T>): Promise<T> {
    const printer = this.saved.get(id);
    if (this.busy.has(printer.id))
      throw new UserError('The printer is still answering the last request.', { code: 'BUSY' });
    this.busy.add(printer.id);
    try {
      return await work(printer);
    } finally {
      this.busy.delete(printer.id);
    }
  }

  private async talk<T>(
    printer: PrinterRecord,
    operation: (link: Link, driver: PrinterDriver) => Promise<T>,
    offerTrust = true,
  ): Promise<T> {
    const secret = this.saved.unseal(printer);
    const clean = (words: string) => (secret.length >= 3 ? words.replaceAll(secret, '•••') : words);
    try {
      const target = await targetOf(printer);
      return await operation({ printer, target, secret }, DRIVERS[printer.kind]);
    } catch (error) {
      if (!(error instanceof UserError)) {
        // It already is a sentence for the owner, as when the record of prints can't be written.
        if (error instanceof PlainError) throw error;
        this.log('printer', clean((error instanceof Error && error.stack) || String(error)));
        throw new UserError('Something went wrong talking to the printer.', { code: 'INTERNAL' });
      }
      const { code, fp, status } = error;
      if (offerTrust && code === 'CERT_UNTRUSTED' && fp) this.seen.note(printer, fp);
      throw new UserError(clean(error.message), { code, fp, status });
    }
  }

  /**
   * Switches a printer to https if it supports that and the owner typed neither http:// nor https://. This comes before
   * the connection is tested, so that the test already sends the API key encrypted.
   */
  private async preferTls(printer: PrinterRecord): Promise<PrinterRecord> {
    const { kind, tls, scheme, port, host } = printer;
    if (kind === 'bambu' || tls || scheme || port !== null) return printer;
    try {
      const socket = await openSocket(await targetOf(printer), 443, { secure: true, connectMs: 2500 });
      socket.destroy();
    } catch (error) {
      if (codeOf(error) !== 'CERT_UNTRUSTED') return printer;
    }
    const address = `https://${isIPv6(host) ? `[${host}]` : host}`;
    return this.saved.update(printer.id, { tls: true, port: null, scheme: 'https', fp: null, address });
  }
}

async function targetOf(printer: PrinterRecord): Promise<ConnectionTarget> {
  const { host, port, kind, fp } = printer;
  const { ip, kind: where } = await resolveTarget(host, printer.allowPublic);
  const tls = kind === 'bambu' || printer.tls;
  if (where === 'public' && !tls)
    throw new UserError('Printers outside your home network need a secure (https) address.');
  return { host, ip, port: port ?? (tls ? 443 : 80), tls, pin: fp };
}

/** For a print whose order was canceled while it was sliced and sent, which takes minutes. */
const unwanted = () =>
  new UserError("The print didn't start: its order was canceled or its file made anew meanwhile.", {
    code: 'ABORT',
  });

function refuseOthersFile({ kind, model, bed }: PrinterView, job: PrintJob): void {
  if (kind === 'bambu' && job.kind !== '3mf')
    throw new UserError(
      'Bambu Lab printers need a file that was sliced for them. Under Slice, pick your Bambu printer and slice the model again.',
    );
  if (kind !== 'bambu' && job.kind !== 'gcode')
    throw new UserError(
      "This file wasn't sliced for this printer. Under Slice, pick this printer and slice the model again.",
    );
  // The size of the bed and the lines that start a print differ between printers.
  if (job.printer && !isAlike(job, { printer: model, bed }))
    throw new UserError(
      `This file was sliced for ${nameOf(job)}. Slice it again for ${nameOf({ printer: model, bed })}.`,
    );
}

const nameOf = ({ printer, bed }: PlateOf) =>
  printer && bed ? printerModel(printer, bed).name : 'this printer';
