import { randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { startBambu, type BambuPrinter } from '../../../e2e/services/printers/bambu.js';
import { ownCertificate } from '../../../e2e/services/printers/certificate.js';
import { startMoonraker } from '../../../e2e/services/printers/moonraker.js';
import { startOctoPrint } from '../../../e2e/services/printers/octoprint.js';
import type { WebPrinter, WebPrinterOptions } from '../../../e2e/services/printers/web.js';
import { zip } from '../../base/back/zip.js';
import { printerModule, savedPrinter } from '../fixtures/printer_module.js';
import type { PrinterForm, PrinterStatus } from '../core/channels.js';
import type { Size } from '../../models/core/model.js';
import type { Print } from '../core/prints.js';
import { printerModel, PRINTERS } from '../core/tables.js';
import { usePorts } from './bambu.js';
import { LIM } from './limits.js';
import { PrinterOperations } from './operations.js';
import { Prints } from './prints.js';
import type { SavedPrinters } from './saved_printers.js';
import { SeenCertificates } from './trust.js';

const limits = { ...LIM };
afterEach(() => Object.assign(LIM, limits));

type Found = { close(): Promise<void> };
const closing = <T extends Found>(printer: T): T => {
  onTestFinished(() => printer.close());
  return printer;
};

/** A printer module that has the printer saved, and a file to send to it. */
async function owner(form: PrinterForm, size = 3_000_000) {
  const files: string[] = [];
  const dialogs = { openFile: async () => files, saveFile: async () => null, ask: async () => 0 };
  const made = printerModule({ dialogs });
  const { id } = await savedPrinter(made.call, form);
  const bytes = randomBytes(size);
  const bambu = form.kind === 'bambu';
  // This is what a slicer makes when it saves only the second plate.
  const whole = bambu ? zip([{ name: 'Metadata/plate_2.gcode', data: bytes }]) : bytes;
  const pick = async (name: string) => {
    files[0] = join(made.dir, name);
    writeFileSync(files[0], whole);
    return ((await made.call.pick_file()) as { job: string }).job;
  };
  const job = await pick(bambu ? 'Vase.gcode.3mf' : 'Vase.gcode');
  const send = (start = true) => made.call.send(id, job, { start });
  // Look every millisecond: a fast computer may send the whole file between two of the usual looks.
  const sending = () =>
    expect.poll(() => made.events.some(({ pct }) => pct! > 0), { interval: 1 }).toBe(true);
  return { ...made, id, job, pick, whole, send, sending };
}

const web = (kind: 'octoprint' | 'moonraker', { address, key }: WebPrinter): PrinterForm => ({
  kind,
  name: 'Ruby',
  address,
  secret: key,
});

async function withBambu(options: Parameters<typeof startBambu>[0] = {}, size?: number) {
  const printer = closing(await startBambu(options));
  usePorts(printer.ports.join());
  const { address, serial, code: secret } = printer;
  const made = await owner({ kind: 'bambu', name: 'Pearl', address, serial, secret }, size);
  const trust = async () => {
    const first = await made.call.test(made.id);
    expect(first).toMatchObject({ ok: false, code: 'CERT_UNTRUSTED', fp: printer.certificate.fp });
    expect(await made.call.trust(made.id, printer.certificate.fp.toLowerCase())).toEqual({ ok: true });
  };
  return { ...made, printer, trust };
}

/** What an owner does with a printer. It is the same for every kind. */
async function fromTestToStop(
  { call, id, send, whole, events }: Awaited<ReturnType<typeof owner>>,
  files: Map<string, Buffer>,
  name: RegExp,
): Promise<void> {
  expect(await call.test(id)).toMatchObject({ ok: true, status: { state: 'Ready', printing: false } });
  expect(await send(false)).toEqual({ ok: true, started: false });
  const [sent] = [...files].filter(([file]) => name.test(file));
  expect(sent?.[1].equals(whole)).toBe(true);
  expect(events.at(-1)).toEqual({ what: 'send', id, pct: 100 });
  expect(await call.status(id)).toMatchObject({ status: { state: 'Ready' } });

  expect(await send()).toEqual({ ok: true, started: true });
  expect(await call.status(id)).toMatchObject({
    status: { state: 'Printing', printing: true, file: expect.stringMatching(/^Vase/) },
  });
  expect(await call.snapshot(id)).toMatchObject({
    ok: true,
    mime: 'image/jpeg',
    data: expect.stringMatching(/^\/9j/),
  });
  expect(await call.stop_print(id)).toEqual({ ok: true });
  expect(await call.status(id)).toMatchObject({ status: { printing: false } });
}

/** Puts 25 old files of ours and one of somebody else's on a printer. Returns those that stay when it needs room. */
function oldPrints({ dir, id }: Awaited<ReturnType<typeof owner>>, files: Map<string, Buffer>): string[] {
  const at = Date.now() - 30 * 24 * 60 * 60_000;
  const names = Array.from({ length: 25 }, (_, i) => `old-${i}.gcode`);
  const ended = { how: 'done', at };
  const prints = names.map((file) => ({ id: file, printer: id, file, for: null, started: at, ended }));
  writeFileSync(join(dir, 'prints.json'), JSON.stringify({ v: 1, prints }));
  const all = [...names, 'of-somebody-else.gcode'];
  for (const name of all) files.set(name, Buffer.alloc(1));
  return all.slice(6);
}

describe.each([
  ['octoprint', startOctoPrint],
  ['moonraker', startMoonraker],
] as const)('%s', (kind, start: (options?: WebPrinterOptions) => Promise<WebPrinter>) => {
  test('can be tested, sent to, started, watched and stopped, even if its answers come in pieces', async () => {
    const printer = closing(await start());
    printer.network.inPieces = true;
    const made = await owner(web(kind, printer));
    await fromTestToStop(made, printer.files, /^Vase-\w{8}\.gcode$/);
    // The camera is another service, which must not get the API key.
    expect(printer.camera.requests.length).toBe(1);
    expect(JSON.stringify(printer.camera.requests)).not.toContain(printer.key);
  });

  test('refuses a wrong API key before a file is sent', async () => {
    const printer = closing(await start());
    const { send, log } = await owner({ ...web(kind, printer), secret: 'not-the-key' });
    expect(await send()).toMatchObject({ ok: false, error: 'The printer said no: check the API key.' });
    expect(printer.requests.every(({ method }) => method === 'GET')).toBe(true);
    expect(log).toEqual([]);
  });

  test('only stores the file while it is at another print', async () => {
    const printer = closing(await start());
    const { send } = await owner(web(kind, printer));
    printer.machine.start('other.gcode');
    expect(await send()).toEqual({ ok: true, started: false, busy: true });
  });

  test('reports that it is full, unless removing old prints makes room', async () => {
    const printer = closing(await start());
    printer.full = true;
    const { send } = await owner(web(kind, printer));
    expect(await send()).toMatchObject({ error: expect.stringContaining('storage is full') });
    const made = await owner(web(kind, printer));
    const stay = oldPrints(made, printer.files);
    expect(await made.send()).toEqual({ ok: true, started: true });
    expect([...printer.files.keys()]).toEqual([...stay, printer.machine.file]);
  });

  test('may print although its web server gave up waiting, so the owner is told to look at it', async () => {
    const printer = closing(await start());
    const { send, call, id } = await owner(web(kind, printer));
    printer.impatient = true;
    expect(await send()).toMatchObject({ error: expect.stringContaining('Look at the printer') });
    expect(await call.status(id)).toMatchObject({ status: { printing: true, print: { own: true } } });
    expect([...printer.files.keys()]).toEqual([printer.machine.file]);
  });

  test('starts no print after Stop', async () => {
    const printer = closing(await start());
    const { send, sending, call, id } = await owner(web(kind, printer), 40_000_000);
    const sent = send();
    await sending();
    expect(await send()).toMatchObject({ error: 'A file is already being sent to this printer.' });
    expect(await call.status(id)).toMatchObject({ ok: true });
    // A page that was reloaded asks this.
    expect(await call.list()).toMatchObject({ sending: { [id]: expect.any(Number) } });
    const asked = call.sent(id);
    expect(await call.send_cancel(id)).toEqual({ ok: true });
    const stopped = { ok: false, error: 'Stopped.', code: 'ABORT' };
    expect([await sent, await asked]).toEqual([stopped, stopped]);
    expect(printer.machine.state).toBe('idle');
    expect(await call.send_cancel(id)).toEqual({ ok: false });
  });

  test('can no longer be stopped once it has the whole file', async () => {
    const printer = closing(await start());
    const { send, call, id } = await owner(web(kind, printer));
    const stops: unknown[] = [];
    const keep = printer.files.set.bind(printer.files);
    printer.files.set = (name, bytes) => {
      stops.push(call.send_cancel(id));
      return keep(name, bytes);
    };
    expect(await send()).toEqual({ ok: true, started: true });
    expect(await Promise.all(stops)).toEqual([{ ok: false }]);
  });

  test('reports a broken connection, and that OctoPrint or Klipper has lost its printer', async () => {
    const printer = closing(await start());
    const { send, sending, call, id } = await owner(web(kind, printer), 40_000_000);
    printer.unplugged = true;
    expect(await call.status(id)).toMatchObject({ status: { state: 'Not connected to the printer' } });
    const sent = send();
    await sending();
    printer.network.cut();
    expect(await sent).toEqual({
      ok: false,
      error: 'The connection to the printer dropped. Try again.',
      code: 'NET',
    });
    await printer.close();
    expect(await call.status(id)).toMatchObject({ code: 'ECONNREFUSED' });
  });

  test('is only called if it shows the certificate that the owner trusts', async () => {
    const printer = closing(await start({ secure: true }));
    const { call, id, dir } = await owner(web(kind, printer));
    const { fp } = printer.certificate!;
    expect(await call.trust(id, fp)).toMatchObject({
      error: 'Test the connection again, then trust the printer.',
    });
    expect(await call.test(id)).toMatchObject({ code: 'CERT_UNTRUSTED', fp });
    // Nothing was sent to the printer before the owner trusted it.
    expect(printer.requests).toEqual([]);
    expect(await call.trust(id, ownCertificate('x').fp)).toMatchObject({ ok: false });
    expect(await call.trust(id, fp)).toEqual({ ok: true });
    expect(await call.test(id)).toMatchObject({ ok: true, plain: false });

    const file = join(dir, 'printers.json');
    writeFileSync(file, readFileSync(file, 'utf8').replace(fp, ownCertificate('x').fp));
    const before = printer.requests.length;
    expect(await call.status(id)).toMatchObject({ code: 'CERT_CHANGED' });
    expect(printer.requests.length).toBe(before);
  });
});

test('an upload goes on when the clock of the computer is changed', async () => {
  const printer = closing(await startOctoPrint());
  const { send, sending } = await owner(web('octoprint', printer), 40_000_000);
  const sent = send();
  await sending();
  printer.network.dropFor(5000);
  // Wait until every buffer on the way is full.
  await new Promise((done) => setTimeout(done, 500));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await sent).toEqual({ ok: true, started: true });
});

test('no print starts while another program locks the record of prints', async () => {
  const printer = closing(await startOctoPrint());
  const { send, dir } = await owner(web('octoprint', printer));
  mkdirSync(join(dir, 'prints.json'));
  expect(await send()).toMatchObject({ error: expect.stringContaining('another program') });
  expect(printer.machine.file).toBe(null);
});

test('My shop gets no prints whose order is damaged in the record', () => {
  const { api, dir } = printerModule();
  const [kept, ...damaged] = [{ order: 'a', plate: 'b' }, { order: 'a' }, 'a'];
  const prints = [kept, ...damaged].map((value, i) => ({ id: `${i}`, file: 'a.gcode', for: value }));
  writeFileSync(join(dir, 'prints.json'), JSON.stringify({ v: 1, prints }));
  expect(api.prints()).toMatchObject([{ for: kept }]);
});

test('an old OctoPrint doesn’t answer whether the print started, so its status is read', async () => {
  const printer = closing(await startOctoPrint());
  printer.old = true;
  const { send } = await owner(web('octoprint', printer));
  expect(await send()).toEqual({ ok: true, started: true });
  expect(await send()).toEqual({ ok: true, started: false, busy: true });
});

test('when OctoPrint refuses binary G-code, the owner reads what to do instead', async () => {
  const printer = closing(await startOctoPrint());
  const { call, id, pick } = await owner(web('octoprint', printer));
  expect(await call.send(id, await pick('Vase.bgcode'), { start: true })).toMatchObject({
    error: expect.stringContaining('plain G-code'),
  });
});

test('OctoPrint reports that it is full, and the state of its printer', async () => {
  const printer = closing(await startOctoPrint());
  const { send, call, id } = await owner(web('octoprint', printer));
  printer.full = true;
  expect(await send()).toMatchObject({ error: expect.stringContaining('storage is full') });
  const state = async () => ((await call.status(id)) as { status: { state: string } }).status.state;
  printer.machine.start('x.gcode');
  printer.machine.end('paused');
  expect(await state()).toBe('Paused');
  printer.machine.end('fault');
  expect(await state()).toBe('Stopped with a problem');
  expect(await call.stop_print(id)).toMatchObject({ error: 'Nothing is printing on that printer.' });
});

test('a Klipper printer with a queue keeps the file and prints it later by itself', async () => {
  const printer = closing(await startMoonraker({ queue: [] }));
  const { send } = await owner(web('moonraker', printer));
  printer.machine.start('other.gcode');
  expect(await send()).toEqual({ ok: true, started: false, queued: true });
  expect(await send(false)).toEqual({ ok: true, started: false });
});

test.each([
  ['octoprint', 'ender3', 'gcode', 'mk4', 'sliced for Prusa MK4'],
  ['bambu', 'bambu_a1', '3mf', 'bambu_p1s', 'sliced for Bambu Lab P1S'],
  ['octoprint', 'generic', 'gcode', 'generic', 'sliced for Other printer (220 × 220 mm)'],
  ['octoprint', 'ender3', 'gcode', 'ender3', 'is gone'],
  ['octoprint', 'ender3', 'gcode', null, 'is gone'],
] as const)('%s (%s) with a %s file made for %s: "%s"', async (kind, model, type, made, answer) => {
  const plate: Size = [100, 100, 100];
  const printer = { id: 'x', kind, model, bed: printerModel(model, plate).bed };
  const saved = { get: () => printer, view: () => printer } as unknown as SavedPrinters;
  const bed = made && PRINTERS[made].bed;
  const job = { file: '/gone', dir: null, kind: type, name: 'Vase', printer: made, bed };
  const sent = new PrinterOperations(
    saved,
    new SeenCertificates(),
    new Prints(printerModule().ctx),
    () => {},
  ).send('x', job, true, null, () => {});
  await expect(sent).rejects.toThrow(answer);
});

test('a Klipper printer that answers a stop too late has stopped all the same', async () => {
  const printer = closing(await startMoonraker({ answersStop: 60_000 }));
  const { call, id } = await owner(web('moonraker', printer));
  printer.machine.start('x.gcode');
  // Long enough for the request to arrive, even from a busy computer.
  LIM.requestMs = 3000;
  expect(await call.stop_print(id)).toEqual({ ok: true });
  Object.assign(LIM, limits);
  expect(await call.status(id)).toMatchObject({ status: { state: 'Stopped', minutesLeft: null } });
  printer.machine.end('fault');
  expect(await call.status(id)).toMatchObject({
    status: { state: 'Stopped with a problem', printing: false },
  });
});

test('a Klipper printer that is heating up counts as stopped only once it has stopped', async () => {
  const options = { answersStop: 60_000, heats: true };
  const printer = closing(await startMoonraker(options));
  const { call, id, send, dir } = await owner(web('moonraker', printer));
  const ends = () => {
    const { prints } = JSON.parse(readFileSync(join(dir, 'prints.json'), 'utf8')) as { prints: Print[] };
    return prints.map(({ ended }) => ended?.how);
  };
  await send();
  LIM.requestMs = 3000;
  expect(await call.stop_print(id)).toMatchObject({
    ok: false,
    code: 'TIMEOUT',
    error: expect.stringContaining("hasn't stopped yet"),
  });
  expect(ends()).toEqual([undefined]);
  Object.assign(LIM, limits);
  printer.machine.end('cancelled');
  await send();
  await call.status(id);
  expect(ends()).toEqual(['stopped', undefined]);
  Object.assign(options, { answersStop: 0, heats: false });
  expect(await call.stop_print(id)).toEqual({ ok: true });
});

test.each([
  ['done', 'Finished', 'done'],
  ['paused', 'Stopped with a problem', 'failed'],
] as const)('a Klipper printer switched off when its print is %s: "%s"', async (end, state, how) => {
  const options = { off: false };
  const printer = closing(await startMoonraker(options));
  const { call, id, send, dir } = await owner(web('moonraker', printer));
  await send();
  await call.status(id);
  printer.machine.end(end);
  options.off = true;
  expect(await call.status(id)).toMatchObject({ status: { state, printing: false } });
  const record: unknown = JSON.parse(readFileSync(join(dir, 'prints.json'), 'utf8'));
  expect(record).toMatchObject({ prints: [{ ended: { how } }] });
});

test('a printer takes one call at a time, but another printer can be called meanwhile', async () => {
  const [first, second] = [closing(await startOctoPrint()), closing(await startOctoPrint())];
  const { call, id, api } = await owner(web('octoprint', first));
  const other = await savedPrinter(call, web('octoprint', second));
  const running = call.status(id);
  expect(await call.snapshot(id)).toEqual({
    ok: false,
    code: 'BUSY',
    error: 'The printer is still answering the last request.',
  });
  await expect(api.status(id)).rejects.toMatchObject({ code: 'BUSY' });
  expect(await call.status(other.id)).toMatchObject({ ok: true });
  expect(await running).toMatchObject({ ok: true });
});

test.each(['octoprint', 'bambu'] as const)('Stop is quick when %s no longer answers', async (kind) => {
  const bambu = kind === 'bambu' ? await withBambu({}, 40_000_000) : null;
  await bambu?.trust();
  const octo = bambu ? null : closing(await startOctoPrint());
  const { send, sending, call, id } = bambu ?? (await owner(web('octoprint', octo!), 40_000_000));
  const sent = send();
  await sending();
  (bambu?.printer ?? octo!).network.dropFor(30_000);
  // Wait until every buffer on the way is full.
  await new Promise((done) => setTimeout(done, 500));
  const began = performance.now();
  expect(await call.send_cancel(id)).toEqual({ ok: true });
  expect(await sent).toMatchObject({ code: 'ABORT' });
  expect(performance.now() - began).toBeLessThan(5000);
});

test.each(['octoprint', 'moonraker', 'bambu'] as const)(
  'a print doesn’t start if its order was canceled while the file was sent to %s',
  async (kind) => {
    const bambu = kind === 'bambu' ? await withBambu() : null;
    await bambu?.trust();
    const other = bambu ? null : closing(await (kind === 'octoprint' ? startOctoPrint() : startMoonraker()));
    const { call, api, id, job } = bambu ?? (await owner(web(kind as 'octoprint', other!)));
    api.answerNeeds(() => 'dropped');
    const orderPlate = { order: 'or0123456789ab', plate: 'pl0123456789ab' };
    expect(await call.send(id, job, { start: true, for: orderPlate })).toMatchObject({
      error: expect.stringContaining('canceled'),
    });
    expect(await call.status(id)).toMatchObject({ status: { printing: false } });
    const files = bambu?.printer.card.files ?? other!.files;
    await expect.poll(() => files.size, { timeout: 5000 }).toBe(0);
  },
);

test.each(['octoprint', 'bambu'] as const)(
  'after a connection to %s breaks while it is stuck, the printer can be used again',
  async (kind) => {
    const bambu = kind === 'bambu' ? await withBambu({}, 40_000_000) : null;
    await bambu?.trust();
    const octo = bambu ? null : closing(await startOctoPrint());
    const { send, sending } = bambu ?? (await owner(web('octoprint', octo!), 40_000_000));
    const { network } = bambu?.printer ?? octo!;
    const sent = send();
    await sending();
    network.dropFor(30_000);
    await new Promise((done) => setTimeout(done, 500));
    network.cut();
    network.dropFor(0);
    expect(await sent).toMatchObject({ ok: false, error: expect.stringContaining('dropped') });
    expect(await send(false)).toMatchObject({ ok: true });
  },
);

test("a print doesn't count as over while its printer can't say what it is doing", async () => {
  const printer = closing(await startMoonraker());
  const { send, call, id } = await owner(web('moonraker', printer));
  await send();
  const { status } = (await call.status(id)) as { status: PrinterStatus };
  const stop = () => call.stop_print(id, status.print!.id);
  printer.unplugged = true;
  expect(await stop()).toEqual({ ok: false, error: expect.stringContaining('nothing was stopped yet') });
  printer.unplugged = false;
  expect(await stop()).toEqual({ ok: true });
});

describe('a Bambu Lab printer', () => {
  test('can be trusted, sent to, started, watched and stopped, even if its answers come in pieces', async () => {
    const made = await withBambu();
    await made.trust();
    made.printer.network.inPieces = true;
    await fromTestToStop(made, made.printer.card.files, /^Vase-\w{8}\.gcode\.3mf$/);
    expect(await made.call.status(made.id)).toMatchObject({ status: { state: 'Stopped' } });
  });

  const started = ({ heard }: BambuPrinter) => JSON.stringify(heard).includes('project_file');

  test('starts no print after Stop, even if the file has already arrived', async () => {
    const { trust, send, call, id, printer } = await withBambu();
    await trust();
    const stops: unknown[] = [];
    // Once the file has arrived, the printer is asked again whether it is free.
    printer.whenAsked = () => printer.card.files.size > 0 && stops.push(call.send_cancel(id));
    expect(await send()).toMatchObject({ error: 'Stopped.', code: 'ABORT' });
    expect(await Promise.all(stops)).toEqual([{ ok: true }]);
    expect(started(printer)).toBe(false);
    await expect.poll(() => printer.card.files.size).toBe(0);
  });

  test('starts the print even if slicing other models has deleted the file meanwhile', async () => {
    const { trust, send, dir, printer } = await withBambu();
    await trust();
    printer.whenAsked = () =>
      printer.card.files.size > 0 && rmSync(join(dir, 'Vase.gcode.3mf'), { force: true });
    expect(await send()).toEqual({ ok: true, started: true });
  });

  test('keeps the file without Developer mode, and the owner reads where to look', async () => {
    const { trust, send, call, id, printer } = await withBambu();
    await trust();
    printer.developerMode = false;
    expect(await send()).toMatchObject({ ok: false, error: expect.stringContaining('Developer mode') });
    printer.machine.start('Vase');
    expect(await call.stop_print(id)).toMatchObject({
      ok: false,
      error: expect.stringContaining('Developer mode'),
    });
    expect(await call.status(id)).toMatchObject({ status: { printing: true } });
  });

  test.each([
    ['deaf', { ok: false, code: 'TIMEOUT' }],
    ['silent', { ok: true }],
  ] as const)('is asked whether it goes on printing when it is %s to a stop', async (mute, answer) => {
    const { trust, call, id, printer } = await withBambu();
    await trust();
    LIM.requestMs = 500;
    printer.machine.start('Vase');
    printer.mute = mute;
    expect(await call.stop_print(id)).toMatchObject(answer);
    expect(printer.machine.busy).toBe(mute === 'deaf');
  });

  test('has started when all that it reports is that it gets ready', async () => {
    const { trust, send, printer } = await withBambu();
    await trust();
    LIM.requestMs = 2000;
    printer.mute = 'silent';
    expect(await send()).toEqual({ ok: true, started: true });
  });

  test('is not told to start while it is at another print', async () => {
    const { trust, send, printer } = await withBambu();
    await trust();
    printer.machine.start('other');
    expect(await send()).toEqual({ ok: true, started: false, busy: true });
    expect(started(printer)).toBe(false);
  });

  test('counts as busy right after a start, and only the print that is meant can be stopped', async () => {
    const { trust, send, printer, call, id } = await withBambu();
    await trust();
    printer.silence = 1000;
    expect(await send()).toEqual({ ok: true, started: true });
    expect(await send()).toEqual({ ok: true, started: false, busy: true });
    expect(printer.card.files.size).toBe(2);
    const now = await call.status(id);
    expect(now).toMatchObject({ status: { state: 'Getting ready', file: 'Vase', print: { own: true } } });
    await expect.poll(() => printer.machine.busy).toBe(true);
    expect(await call.stop_print(id, 'last-nights')).toMatchObject({ ok: false, code: 'OTHER_PRINT' });
    expect(printer.machine.busy).toBe(true);
    expect(await call.stop_print(id, (now as { status: PrinterStatus }).status.print!.id)).toEqual({
      ok: true,
    });
    expect(printer.machine.busy).toBe(false);
  });

  test('explains a full memory card, a wrong access code and a wrong serial number', async () => {
    const { trust, send, call, id, printer } = await withBambu();
    await trust();
    printer.card.full = true;
    expect(await send()).toMatchObject({ error: expect.stringContaining('memory card is full') });
    const { address, serial, code: secret } = printer;
    const wrong = await savedPrinter(call, { kind: 'bambu', name: 'x', address, serial, secret: '87654321' });
    expect(await call.test(wrong.id)).toMatchObject({ code: 'CERT_UNTRUSTED' });
    await call.trust(wrong.id, printer.certificate.fp);
    expect(await call.test(wrong.id)).toMatchObject({
      error: expect.stringContaining('check the access code'),
    });
    expect(await call.snapshot(wrong.id)).toMatchObject({
      error: 'The camera closed the connection. Check the access code.',
    });
    expect(await call.status(id)).toMatchObject({ ok: true });
    const other = await savedPrinter(call, {
      kind: 'bambu',
      name: 'x',
      address,
      serial: '01P00AXXXXXXXXX',
      secret,
    });
    await call.test(other.id);
    await call.trust(other.id, printer.certificate.fp);
    expect(await call.test(other.id)).toMatchObject({ error: expect.stringContaining('serial number') });
  });

  test('makes room by removing old prints, but not the one that it is printing again', async () => {
    const made = await withBambu();
    const { card, machine } = made.printer;
    const stay = oldPrints(made, card.files);
    await made.trust();
    machine.start('old-0');
    card.full = true;
    expect(await made.send(false)).toEqual({ ok: true, started: false });
    const sent = expect.stringMatching(/^Vase-/) as string;
    expect([...card.files.keys()]).toEqual(['old-0.gcode', ...stay, sent]);
  });

  test('goes on with an upload after the Wi-Fi was gone for a while, and reports a broken connection', async () => {
    const { trust, send, sending, printer, events } = await withBambu({}, 40_000_000);
    await trust();
    printer.card.confirms = 250;
    const sent = send(false);
    await sending();
    printer.network.dropFor(3000);
    expect(await sent).toEqual({ ok: true, started: false });
    events.length = 0;
    const again = send();
    await sending();
    printer.network.cut();
    expect(await again).toMatchObject({ ok: false, error: expect.stringContaining('dropped') });
    expect(started(printer)).toBe(false);
    // The first file stays. What arrived of the second one is removed.
    await expect.poll(() => printer.card.files.size).toBe(1);
  });

  test('takes only files that were sliced for it, and no other printer takes those', async () => {
    const { call, id, job, printer } = await withBambu();
    const octo = await savedPrinter(call, { kind: 'moonraker', name: '', address: '127.0.0.1:9' });
    expect(await call.send(octo.id, job)).toMatchObject({
      error: expect.stringContaining("wasn't sliced for this"),
    });
    const other = await owner({ kind: 'moonraker', name: '', address: '127.0.0.1:9' });
    const { address, serial, code: secret } = printer;
    const same = await savedPrinter(other.call, { kind: 'bambu', name: '', address, serial, secret });
    expect(await other.call.send(same.id, other.job)).toMatchObject({
      error: expect.stringContaining('need a file that was sliced for them'),
    });
    expect(await call.send(id, 'gone')).toMatchObject({ error: 'Slice the model again first.' });
  });
});
