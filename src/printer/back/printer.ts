import { answer, type ModuleContext } from '../../base/back/context.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import { ownTemp } from '../../base/back/work_folder.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, text } from '../../base/core/read.js';
import { PRINTER_PROGRESS, type PrinterAnswer, type PrinterCalls, type PrintFor } from '../core/channels.js';
import { judged } from '../core/prints.js';
import {
  checkPlate,
  isIn,
  KINDS,
  MATERIALS,
  named,
  PRINTERS,
  QUALITIES,
  STRENGTH,
  SUPPORTS,
} from '../core/tables.js';
import { offerPrinters } from './api.js';
import { usePorts } from './bambu.js';
import { PrinterOperations } from './operations.js';
import { pickSliced, saveSliced } from './own_files.js';
import { PrintJobs } from './print_jobs.js';
import { Prints } from './prints.js';
import { SavedPrinters } from './saved_printers.js';
import { sliceStats } from './sliced_file.js';
import { Slicing } from './slicing.js';
import { SeenCertificates } from './trust.js';
import { codeOf } from './user_error.js';

export function register(ctx: ModuleContext): void {
  if (!ctx.app.packaged) usePorts(process.env.PLM_TEST_PRINTER_PORTS);
  const saved = new SavedPrinters(ctx);
  const seen = new SeenCertificates();
  const prints = new Prints(ctx, (id) => saved.find(id) !== undefined);
  const jobs = new PrintJobs(ownTemp('pelmora-print'));
  const printers = new PrinterOperations(saved, seen, prints, ctx.log);
  const slicing = new Slicing(ctx, saved, jobs);
  void jobs.sweep();
  ctx.app.onWillQuit(() => {
    slicing.stop();
    jobs.dropAll();
  });
  ctx.onPageReset(() => slicing.stop());

  /** Turns a failure into a sentence for the page. The log only gets a code: messages can hold addresses and paths. */
  async function attempt<T extends object>(work: () => T | Promise<T>): Promise<PrinterAnswer<T>> {
    try {
      return { ok: true, ...(await work()) };
    } catch (error) {
      const code = codeOf(error);
      if (error instanceof PlainError) {
        const { message, fp }: PlainError & { fp?: string } = error;
        return {
          ok: false,
          error: message.slice(0, 300) || 'Something went wrong.',
          ...(code && { code }),
          ...(code === 'CERT_UNTRUSTED' && { fp }),
        };
      }
      ctx.log('printer', code ?? (error instanceof Error ? error.name : 'error'));
      const sentence =
        fsPlain(error, "the app's data folder") ?? 'Something went wrong talking to the printer.';
      return { ok: false, error: sentence, ...(code && { code }) };
    }
  }

  answer<PrinterCalls>(ctx, 'printer', {
    presets: () => ({
      ok: true,
      printers: Object.keys(PRINTERS).map((id) => {
        const model = saved.model(id);
        const { name, family } = model;
        return { id, name, family, cam: model.family === 'bambu' ? model.cam : null };
      }),
      materials: named(MATERIALS),
      qualities: named(QUALITIES),
      supports: named(SUPPORTS),
      strengths: named(STRENGTH),
      kinds: named(KINDS),
      ...saved.preset(),
    }),
    remember: (printer, plate) =>
      isIn(PRINTERS, printer) || saved.find(printer)
        ? attempt(() => {
            saved.choose(text(printer), plate ? checkPlate(plate) : undefined);
            return {};
          })
        : { ok: false },
    list: () =>
      attempt(() => ({
        printers: saved.list().map((printer) => saved.view(printer)),
        encryption: ctx.seal.available(),
        sending: printers.sending(),
      })),
    save: (form) =>
      attempt(() => {
        const { id } = fields(form);
        const before = saved.find(id);
        const printer = saved.save(form);
        const isSameMachine = (['kind', 'host', 'port', 'tls', 'allowPublic', 'serial'] as const).every(
          (field) => before?.[field] === printer[field],
        );
        if (!isSameMachine) seen.forget(printer.id);
        return { printer: saved.view(printer) };
      }),
    async remove(id) {
      const done = await attempt(() => ({ removed: saved.remove(id) }));
      if (!done.ok) return done;
      seen.forget(id);
      return done.removed ? { ok: true } : { ok: false };
    },
    trust: (id, fp) =>
      attempt(() => {
        const printer = saved.get(id);
        saved.update(printer.id, { fp: seen.confirm(printer, fp) });
        seen.forget(id);
        return {};
      }),
    test: (id) => attempt(() => printers.test(id)),
    async status(id) {
      const answer = await attempt(async () => ({ status: await printers.status(id) }));
      if (answer.ok) return answer;
      // This fails if another program has locked the record of prints.
      const before = await attempt(() => ({ atWork: prints.wasAtWork(text(id)) }));
      return { ...answer, atWork: before.ok && before.atWork };
    },
    send: (id, job, options) =>
      attempt(async () => {
        const { start, for: orderPlate } = fields(options);
        const onProgress = (pct: number) =>
          ctx.toWin(PRINTER_PROGRESS, { what: 'send', id: String(id), pct });
        return printers.send(id, jobs.find(job), start === true, printFor(orderPlate), onProgress);
      }),
    sent: (id) => attempt(() => printers.sent(id)),
    send_cancel: (id) => (printers.stopSending(id) ? { ok: true } : { ok: false }),
    stop_print: (id, print) =>
      attempt(async () => {
        await printers.stopPrint(id, print);
        return {};
      }),
    looks_failed: (print, failed) =>
      attempt(() => {
        prints.looksFailed(print, failed === true);
        return {};
      }),
    snapshot: (id) =>
      attempt(async () => {
        const { mime, bytes } = await printers.picture(id);
        return { mime, data: bytes.toString('base64') };
      }),
    async slicers(fresh) {
      const found = await slicing.slicers(fresh === true);
      return { ok: true, list: found.map(({ id, name, family }) => ({ id, name, family })) };
    },
    slice: (request) => attempt(() => slicing.slice(request)),
    slice_cancel: () => (slicing.stop() ? { ok: true } : { ok: false }),
    about: (stl, bed) => attempt(() => slicing.about(stl, bed)),
    async pick_file() {
      const done = await attempt(async () => ({ picked: await pickSliced(ctx, jobs) }));
      if (!done.ok) return done;
      return done.picked ? { ok: true, ...done.picked } : { ok: false, canceled: true };
    },
    async save_job(job) {
      const done = await attempt(async () => ({ saved: await saveSliced(ctx, jobs.find(job)) }));
      return !done.ok || done.saved ? done : { ok: false, canceled: true };
    },
  });

  offerPrinters({
    list: () => saved.list().map((printer) => saved.view(printer)),
    status: (id) => printers.status(id),
    prints: () =>
      prints
        .all()
        .filter((print) => typeof print.for?.plate === 'string' && !print.partial)
        .map(judged),
    onPrint: (listener) => prints.onPrint(listener),
    onOthersLook: (listener) => prints.onOthersLook(listener),
    answerNeeds: (needOf) => (printers.needOf = needOf),
    job(id) {
      const job = jobs.find(id);
      if (!job) return null;
      const { name, kind, printer, bed, gap, unsupported } = job;
      return { name, kind, printer, bed, gap, unsupported };
    },
    fileStats: sliceStats,
    own() {
      const { last, saved: picked } = saved.preset();
      return { id: last.printer, bed: saved.model(last.printer).bed, picked };
    },
    presetFor(id) {
      const found = saved.find(id);
      if (!found) return null;
      const { kind, model } = found;
      const { bed } = saved.view(found);
      const family = bed ? PRINTERS[model].family : kind === 'bambu' ? 'bambu' : 'fff';
      return { printer: bed && model, kind, family, bed };
    },
  });
}

function printFor(value: unknown): PrintFor | null {
  const { order, plate } = fields(value);
  return typeof order === 'string' && typeof plate === 'string' ? { order, plate } : null;
}
