import { readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { printerModule, savedPrinter } from '../fixtures/printer_module.js';
import type { PrinterForm } from '../core/channels.js';

const OCTO: PrinterForm = { kind: 'octoprint', name: 'Ruby', address: 'octopi.local', secret: 'A1B2C3D4E5' };
const BAMBU: PrinterForm = {
  kind: 'bambu',
  name: 'Pearl',
  address: '192.168.1.42',
  serial: '01p00a2b3c4d5e6',
  secret: '12345678',
};
const AGAIN = " The printer's address changed, so type it again.";

test("a list of printers that can't be opened doesn't pass for an empty one", async () => {
  const { call, dir } = printerModule();
  await savedPrinter(call, OCTO);
  const file = join(dir, 'printers.json');
  rmSync(file);
  // A link to itself can't be opened, even by root.
  symlinkSync(file, file);
  const sentence = expect.stringMatching(/couldn't open one of its files/);
  expect(await call.list()).toMatchObject({ ok: false, error: sentence });
  expect(await call.save(OCTO)).toMatchObject({ ok: false, error: sentence });
});

test('a saved printer is listed without its secrets, and they are encrypted in the file', async () => {
  const { call, dir, api } = printerModule();
  await savedPrinter(call, OCTO);
  const { id } = await savedPrinter(call, BAMBU);
  const { printers } = (await call.list()) as { printers: object[] };
  expect(printers[1]).toEqual({
    id,
    name: 'Pearl',
    kind: 'bambu',
    model: 'bambu_p1s',
    bed: [256, 256, 256],
    address: '192.168.1.42',
    secure: true,
    trusted: false,
    fp: null,
    outside: false,
    hasSecret: true,
    serial: '01P…5E6',
  });
  expect(api.list()).toEqual(printers);
  const file = readFileSync(join(dir, 'printers.json'), 'utf8');
  for (const secret of [OCTO.secret!, BAMBU.secret!]) expect(file).not.toContain(secret);
  expect(api.presetFor(id)).toEqual({
    printer: 'bambu_p1s',
    kind: 'bambu',
    family: 'bambu',
    bed: [256, 256, 256],
  });
});

test.each<[string, Partial<PrinterForm>, string]>([
  ['no kind', { kind: 'toString' as never }, 'Pick what kind of printer it is.'],
  ['no key', { secret: '' }, 'Type the API key (OctoPrint: Settings > Application Keys).'],
  [
    'half a key',
    { secret: 'A1B2' },
    "That API key doesn't look right. Copy it again from the printer's settings.",
  ],
  [
    'outside without https',
    { outside: true },
    'Printers outside your home network need a secure (https) address.',
  ],
  [
    'no serial number',
    { ...BAMBU, serial: '123' },
    "Type the printer's serial number (on the printer: Settings > Device; letters and numbers).",
  ],
  [
    'a code with a typing mistake',
    { ...BAMBU, secret: '1234 678' },
    'The access code is the 8 letters/numbers shown on the printer (Settings > Network).',
  ],
])('%s: the owner reads what to do, and nothing is saved', async (_what, wrong, error) => {
  const { call } = printerModule();
  expect(await call.save({ ...OCTO, ...wrong })).toEqual({ ok: false, error });
  expect(await call.list()).toMatchObject({ printers: [] });
});

test.each<[Partial<PrinterForm>, object]>([
  [{ name: ' <\n> ' }, { name: 'OctoPrint' }],
  [{ name: 'x'.repeat(60) }, { name: 'x'.repeat(40) }],
  [{ model: 'bambu_a1' }, { model: 'generic' }],
  [{ ...BAMBU, model: 'mk4' }, { model: 'bambu_p1s' }],
  [
    { ...BAMBU, serial: '\u200e01P00A2B3C4D5E6', secret: '12345678\u200b' },
    { serial: '01P…5E6', hasSecret: true },
  ],
  [{ secure: true }, { address: 'https://octopi.local', secure: true }],
  [{ address: 'HTTP://[fd00::5]:81' }, { address: 'http://[fd00::5]:81', secure: false }],
  [
    { kind: 'moonraker', secret: undefined, name: '' },
    { name: 'Klipper', hasSecret: false },
  ],
])('the form with %j is saved as %j', async (given, saved) => {
  const { call } = printerModule();
  expect(await savedPrinter(call, { ...OCTO, ...given })).toMatchObject(saved);
});

test('printers without a name get different names', async () => {
  const { call } = printerModule();
  const names = [];
  for (const address of ['octopi.local', '192.168.1.50', '192.168.1.51'])
    names.push((await savedPrinter(call, { ...OCTO, address, name: '' })).name);
  expect(names).toEqual(['OctoPrint', 'OctoPrint 2', 'OctoPrint 3']);
});

describe('a change', () => {
  test('keeps the secret only if it is for the same machine', async () => {
    const { call } = printerModule();
    const { id } = await savedPrinter(call, OCTO);
    const change = (fresh: object) => call.save({ ...OCTO, id, secret: '', ...fresh });
    expect(await change({ name: 'Ruby II' })).toMatchObject({
      printer: { name: 'Ruby II', hasSecret: true },
    });
    expect(await change({ address: 'octopi.local:81' })).toEqual({
      ok: false,
      error: `Type the API key (OctoPrint: Settings > Application Keys).${AGAIN}`,
    });
    expect(await call.list()).toMatchObject({ printers: [{ address: 'octopi.local', hasSecret: true }] });

    const { id: pearl } = await savedPrinter(call, BAMBU);
    const { secret: _code, serial: _serial, ...rest } = BAMBU;
    expect(await call.save({ ...rest, id: pearl, name: 'Pearl II' })).toMatchObject({
      printer: { name: 'Pearl II', serial: '01P…5E6', hasSecret: true },
    });
    expect(await call.save({ ...rest, id: pearl, serial: '01P00A2B3C4D5E7' })).toMatchObject({
      error: expect.stringContaining("The printer's serial number changed, so type it again."),
    });
  });

  test('is possible with ten printers saved, but no eleventh printer can be added', async () => {
    const { call } = printerModule();
    for (let n = 1; n <= 10; n++) await savedPrinter(call, { ...OCTO, name: `No ${n}` });
    expect(await call.save(OCTO)).toEqual({
      ok: false,
      error: 'You can keep up to 10 printers. Remove one first.',
    });
    const { printers } = (await call.list()) as { printers: { id: string }[] };
    expect(await call.save({ ...OCTO, id: printers[3].id, name: 'Mine' })).toMatchObject({ ok: true });
    expect(await call.remove(printers[0].id)).toEqual({ ok: true });
    expect(await call.remove(printers[0].id)).toEqual({ ok: false });
    expect(((await call.list()) as { printers: unknown[] }).printers).toHaveLength(9);
  });
});

test('without the system’s encryption, no secret is saved', async () => {
  const seal = { available: () => false, seal: () => new Uint8Array(), unseal: () => '' };
  const { call } = printerModule({ seal });
  expect(await call.save(OCTO)).toMatchObject({
    ok: false,
    error: expect.stringContaining("can't keep the code safe"),
  });
  expect(await call.list()).toMatchObject({ ok: true, printers: [], encryption: false });
});

test('the last printer is remembered, and a damaged file does no harm', async () => {
  const { call, dir } = printerModule();
  const { printers } = (await call.presets()) as { printers: { id: string }[] };
  // Saved printers refer to these ids, so none may ever change.
  expect(printers.map(({ id }) => id)).toEqual(
    expect.arrayContaining(
      'ender3 k1 mk4 mini voron generic bambu_p2s bambu_a1 bambu_a1m bambu_p1s bambu_h2s bambu_h2d bambu_h2c bambu_x2d bambu_a2l bambu_h2dp bambu_x1c bambu_p1p'.split(
        ' ',
      ),
    ),
  );
  writeFileSync(join(dir, 'printers.json'), '{"printers": 3');
  expect(await call.presets()).toMatchObject({ last: { printer: 'generic' }, saved: false });
  expect(await call.remember('valueOf')).toEqual({ ok: false });
  expect(await call.remember('mini')).toEqual({ ok: true });
  expect(await call.presets()).toMatchObject({ last: { printer: 'mini' }, saved: true });
});

test('everything is made to fit one printer: the one picked last, with the plate that it has', async () => {
  const { call, api, events } = printerModule();
  expect(api.own().bed).toEqual([220, 220, 250]);
  await savedPrinter(call, { ...OCTO, model: 'mk4' });
  expect(await call.presets()).toMatchObject({ last: { printer: 'mk4' }, saved: true });
  expect(api.own().bed).toEqual([250, 210, 220]);
  await call.remember('generic', [180, 175, 170]);
  expect(api.own()).toEqual({ id: 'generic', bed: [180, 175, 170], picked: true });
  const { printers } = (await call.presets()) as { printers: { name: string }[] };
  expect(printers.map(({ name }) => name)).toContain('Other printer (180 × 175 mm)');
  expect(events.at(-1)).toEqual({ printer: 'generic', plate: [180, 175, 170], mine: null });
  await call.remember('generic', [0, 1, 2] as never);
  expect(api.own().bed).toEqual([220, 220, 250]);
});

test('models no longer have to fit a printer that was removed, or its old model', async () => {
  const { call, api, events } = printerModule();
  const mini = await savedPrinter(call, { ...OCTO, model: 'mini' });
  const large = await savedPrinter(call, { ...OCTO, model: 'voron' });
  await call.remember(mini.id);
  await call.save({ ...OCTO, id: mini.id, secret: '', model: 'mk4' });
  expect(api.own().id).toBe('mk4');
  await call.remove(mini.id);
  expect(await call.presets()).toMatchObject({ last: { printer: 'voron' }, saved: true, mine: large.id });
  await call.remove(large.id);
  expect(await call.presets()).toMatchObject({ saved: false, mine: null });
  expect(events).toContainEqual({ printer: '', plate: [220, 220, 250], mine: null });
});

test("two printers that aren't in the list each keep their own plate, and the chosen one stays chosen", async () => {
  const { call, api, events } = printerModule();
  const other = { ...OCTO, model: 'generic' };
  const tiny = await savedPrinter(call, { ...other, plate: [100, 100, 90] });
  const large = await savedPrinter(call, { ...other, plate: [420, 420, 500] });
  await call.remember(large.id);
  expect(await call.presets()).toMatchObject({ mine: large.id, plate: [420, 420, 500] });
  expect(api.presetFor(tiny.id)).toMatchObject({ bed: [100, 100, 90] });
  // The owner measures the plate again.
  await call.remember('generic', [410, 410, 500]);
  expect(api.presetFor(large.id)).toMatchObject({ bed: [410, 410, 500] });
  await call.remember('mini');
  await call.remember(tiny.id);
  expect(api.own().bed).toEqual([100, 100, 90]);
  const before = events.length;
  await call.remove(tiny.id);
  expect(await call.presets()).toMatchObject({ mine: large.id });
  expect(events.slice(before)).toContainEqual({ printer: 'generic', plate: [410, 410, 500], mine: large.id });
});
