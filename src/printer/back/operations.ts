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
import type { Link, PrinterFamily, Sending } from './family.js';
import type { Picture } from './http_call.js';
import { moonraker } from './moonraker.js';
import { octoprint } from './octoprint.js';
import { oldFiles } from './old_files.js';
import { known, sizeOf, type PrintJob } from './print_jobs.js';
import type { Prints } from './prints.js';
import type { PrinterRecord, SavedPrinters } from './saved_printers.js';
import type { SeenCertificates } from './trust.js';
import { codeOf, UserError } from './user_error.js';

const FAMILIES: Record<PrinterKind, PrinterFamily> = { octoprint, moonraker, bambu };

interface Send {
  handle: AbortController;
  /** The printer has what makes it start: too late for Stop. */
  committed: boolean;
  pct: number;
  sent: Promise<Sent>;
}

/** What can be done with a saved printer, whatever its kind. */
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
    return this.once(id, async (found) => {
      const printer = await this.preferTls(found);
      const status = await this.talk(printer, async (link, family) => {
        await family.check?.(link);
        return this.statusOf(link, family);
      });
      return { status, plain: !printer.tls };
    });
  }

  status(id: unknown): Promise<PrinterStatus> {
    return this.once(id, (printer) => this.talk(printer, (link, family) => this.statusOf(link, family)));
  }

  private async statusOf(link: Link, family: PrinterFamily): Promise<PrinterStatus> {
    const { id } = link.printer;
    // Before the status: what leaves the queue in between is being printed.
    const queue = this.prints.queued(id).length > 0 && (await family.queue?.(link).catch(() => null));
    const asked = Date.now();
    const status = this.prints.see(id, await family.status(link), asked);
    if (queue) this.prints.leftQueue(id, queue);
    return status;
  }

  /** `print`: only that one may be stopped. */
  stopPrint(id: unknown, print?: unknown): Promise<void> {
    return this.once(id, (printer) =>
      this.talk(printer, async (link, family) => {
        if (print !== undefined) {
          const now = await this.statusOf(link, family);
          if (isUnclear(now))
            throw new UserError("The printer can't say what it is doing, so nothing was stopped yet.");
          if (!now.printing || now.print?.id !== print)
            throw new UserError('That print is over already. Nothing was stopped.', { code: 'OTHER_PRINT' });
        }
        await family.stop(link, (now) => {
          // One that was never seen would count as over.
          this.prints.see(printer.id, now);
          this.prints.stopped(printer.id);
        });
        this.prints.stopped(printer.id);
      }),
    );
  }

  /** A certificate met on the way to a picture is never offered for trust: it may be some other service's. */
  picture(id: unknown): Promise<Picture> {
    return this.once(id, (printer) => this.talk(printer, (link, family) => family.picture(link), false));
  }

  async send(
    id: unknown,
    given: PrintJob | undefined,
    start: boolean,
    whose: PrintFor | null,
    onProgress: (pct: number) => void,
  ): Promise<Sent> {
    const printer = this.saved.get(id);
    const job = known(given);
    refuseOthersFile(this.saved.view(printer), job);
    if (this.sends.has(printer.id)) throw new UserError('A file is already being sent to this printer.');
    const size = sizeOf(job);
    const send = { handle: new AbortController(), committed: false, pct: 0 } as Send;
    this.sends.set(printer.id, send);
    this.tidying.get(printer.id)?.abort();
    const print = this.prints.newPrint(printer.id, job.name, whose);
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
      this.talk(printer, (link, family) => {
        if (signal.aborted) throw stopped();
        return family.send(link, {
          ...job,
          name: print.file,
          signal,
          onProgress: (done) => {
            // Whatever ends it, what came of the file is to be found and removed.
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
        // It may be Pelmora's own old files that fill it.
        this.prints.keep({ ...print, partial: true });
        send.committed = false;
        const removed = await this.tidy(printer, signal);
        if (removed.every((file) => file === print.file)) throw error;
        return upload();
      });
      if (signal.aborted) throw stopped();
      if (sent.started) this.prints.tell(print.id);
      else this.prints.keep({ ...print, ...(sent.queued && { queued: true }) });
      onProgress(100);
      if (job.start && !sent.started && !sent.queued) {
        const now = await this.ask(printer);
        // OctoPrint says in its answer whether it starts since version 1.8 only.
        if (now?.printing && now.print?.id === print.id) sent.started = true;
        else sent.busy = now?.printing ?? false;
      }
      return sent;
    } catch (error) {
      if (send.committed && ['TIMEOUT', 'STALL', 'NET'].includes(codeOf(error) ?? '')) {
        this.prints.tell(print.id);
        throw new UserError(
          "The file was sent, but the printer didn't say whether the print started. Look at the printer before you send it again.",
          { code: codeOf(error) },
        );
      }
      // The printer said no. Should it begin all the same, its status tells.
      if (send.committed) this.prints.keep({ ...print, partial: codeOf(error) !== 'DEVELOPER' });
      throw error;
    } finally {
      this.sends.delete(printer.id);
      const untilNextSend = new AbortController();
      this.tidying.set(printer.id, untilNextSend);
      void this.tidy(printer, untilNextSend.signal);
    }
  }

  /** Removes Pelmora's own files that nobody needs any more, as far as the printer lets it. Never fails. */
  private async tidy(printer: PrinterRecord, signal: AbortSignal): Promise<string[]> {
    const removed: string[] = [];
    const old = () => oldFiles(this.prints.on(printer.id), this.needOf);
    const remove = async (link: Link, family: PrinterFamily) => {
      // Any of them may have been started again, or put into the queue, on the printer itself.
      const { state, printing, print, file } = await this.statusOf(link, family);
      if (state === 'Busy' || (printing && !print?.own && !file)) return;
      const queue = (await family.queue?.(link)) ?? [];
      const files = old().filter((one) => !queue.includes(one));
      await family.remove(link, { files, gone: (one) => void removed.push(one), signal });
    };
    try {
      if (old().length > 0) await this.talk(printer, remove, false);
    } catch {
      // The next send tries it again.
    }
    if (removed.length > 0) this.prints.removed(removed);
    return removed;
  }

  private ask(printer: PrinterRecord): Promise<PrinterStatus | null> {
    return this.talk(printer, (link, family) => this.statusOf(link, family)).catch(() => null);
  }

  /** Percent by printer. */
  sending(): Record<string, number> {
    return Object.fromEntries([...this.sends].map(([id, { pct }]) => [id, pct]));
  }

  async sent(id: unknown): Promise<Sent> {
    const send = this.sends.get(text(id));
    if (!send) throw new UserError('Nothing is being sent to this printer.');
    return send.sent;
  }

  /** False when there is nothing to stop any more. */
  stopSending(id: unknown): boolean {
    const send = this.sends.get(text(id));
    if (!send || send.committed) return false;
    send.handle.abort();
    return true;
  }

  /** One call at a time for each printer; nothing waits in line. */
  private async once<T>(id: unknown, work: (printer: PrinterRecord) => Promise<T>): Promise<T> {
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
    operation: (link: Link, family: PrinterFamily) => Promise<T>,
    offerTrust = true,
  ): Promise<T> {
    const secret = this.saved.unseal(printer);
    const clean = (words: string) => (secret.length >= 3 ? words.replaceAll(secret, '•••') : words);
    try {
      const target = await targetOf(printer);
      return await operation({ printer, target, secret }, FAMILIES[printer.kind]);
    } catch (error) {
      if (!(error instanceof UserError)) {
        // The record can't be written now.
        if (error instanceof PlainError) throw error;
        this.log('printer', clean((error instanceof Error && error.stack) || String(error)));
        throw new UserError('Something went wrong talking to the printer.', { code: 'INTERNAL' });
      }
      const { code, fp, status } = error;
      if (offerTrust && code === 'CERT_UNTRUSTED' && fp) this.seen.note(printer, fp);
      throw new UserError(clean(error.message), { code, fp, status });
    }
  }

  /** Where the owner left it open and the printer can encrypt, the key travels encrypted from its first time on. */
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

/** Slicing and sending take minutes, in which an order may be canceled. */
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
  // Other machines have other beds and other first lines.
  if (job.printer && !isAlike(job, { printer: model, bed }))
    throw new UserError(
      `This file was sliced for ${nameOf(job)}. Slice it again for ${nameOf({ printer: model, bed })}.`,
    );
}

const nameOf = ({ printer, bed }: PlateOf) =>
  printer && bed ? printerModel(printer, bed).name : 'this printer';
