import { beforeEach, expect, test, vi } from 'vitest';
import { draw } from '../../base/page/draw.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { ReadyRow } from '../core/order_row.js';
import { own as studio } from '../../studio/page/own.js';
import { etsyFields } from './etsy.js';
import { isReady, makeFiles, openInSlicer, recallMade, renewMade, splitToFit, tally } from './make.js';
import { orderRow } from './order_row.js';
import { pieceFile } from './piece_file.js';
import { own, ST } from './state.js';

// Some modules register listeners while they are imported, so `plm` must exist before.
const listeners = vi.hoisted(() => {
  const listeners = new Map<string, () => void>();
  const on = (name: string, hear: () => void) => void listeners.set(name, hear);
  vi.stubGlobal('plm', { z48: { on } });
  return listeners;
});

const rows = Array.from(
  { length: 50 },
  (_, i) =>
    ({
      ok: true,
      kind: 'maker',
      ref: 'name_sign',
      designName: 'Tag',
      texts: [`N${i}`],
      code: `QX${i}`,
    }) as ReadyRow,
);
const MADE = { ok: true, model: { stl: 'a.stl', glb: 'a.glb' }, preview: null };
let pictured = (_picture: object) => {};
const note = vi.fn();
const run = vi.fn<(request: { title: string }) => Promise<object>>();
const stop = vi.fn(async () => true);

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  vi.stubGlobal('reportError', () => {});
  vi.stubGlobal('plm', {
    z48: { call: async () => ({ ok: true }) },
    studio: { run, stop, onProgress() {} },
    t3d: { onEditPicture: (hear: typeof pictured) => void (pictured = hear) },
  });
  Object.assign(own, { office: { note, atWork: () => () => {} } as unknown as OfficeApi, redraw() {} });
  Object.assign(ST, { open: false, making: null, made: new Map() });
});

const left = () => rows.filter(isReady).map(({ code }) => code);

test('fifty orders are made one after another while the dialog is closed, and one failure does not stop the others', async () => {
  let atOnce = 0;
  run.mockImplementation(async ({ title }) => {
    expect(++atOnce).toBe(1);
    await Promise.resolve();
    atOnce--;
    if (title === 'Tag N7') throw new Error('It broke.');
    return MADE;
  });
  await makeFiles(rows);
  expect(left()).toEqual(['QX7']);
  const others = [
    { ...rows[0], code: 'x', flagged: true },
    { ok: false as const, error: 'Typo.' },
  ];
  expect(tally([...rows, ...others])).toBe(
    "0 ready · 1 to look at · 49 made · 1 couldn't be made · 1 with a problem",
  );
  expect(ST.made.get('QX7')).toEqual({ is: 'failed', error: 'Something went wrong. Try again.' });
  expect(note).toHaveBeenCalledWith("Sell personalized: 49 print files made, 1 couldn't be made.", true);
});

test('Stop cancels the current file and keeps the finished ones', async () => {
  run.mockImplementation(async ({ title }) => {
    if (title !== 'Tag N2') return MADE;
    ST.making!.stop.abort();
    return { ok: false, stopped: true, error: 'Stopped.' };
  });
  await makeFiles(rows);
  expect(stop).toHaveBeenCalledOnce();
  expect(left()).toHaveLength(48);
  expect(ST.made.has('QX2')).toBe(false);
  expect(ST.making).toBeNull();
});

test('an order waits while the Studio is busy', async () => {
  run
    .mockResolvedValueOnce({ ok: false, busy: true, error: 'Two 3D jobs are running.' })
    .mockResolvedValue(MADE);
  const making = makeFiles(rows.slice(0, 1));
  await vi.advanceTimersByTimeAsync(10);
  expect(ST.made.get('QX0')).toMatchObject({ is: 'making', line: 'Waiting for another 3D job to end…' });
  await vi.advanceTimersByTimeAsync(5000);
  await making;
  expect(ST.made.get('QX0')).toMatchObject({ is: 'made', files: { stl: 'a.stl' } });
});

test('a flagged piece that was made already is not made again', async () => {
  const files = { dir: '', blend: 'a.blend', glb: '', stl: 'a.stl', preview: null };
  const made = await pieceFile({ ...rows[0], flagged: true, made: files }, () => {});
  expect(made).toMatchObject({ ok: true, files });
  expect(run).not.toHaveBeenCalled();
});

test('a piece from before a restart is not made again, and its picture may arrive later', () => {
  const files = { dir: '', blend: 'a.blend', glb: '', stl: 'a.stl', preview: null };
  recallMade([{ ...rows[0], made: files }, rows[1]]);
  expect(left()).toHaveLength(49);
  pictured({ blend: 'a.blend', file: 'a.png', png: 'iVBO' });
  expect(ST.made.get('QX0')).toMatchObject({ is: 'made', preview: 'iVBO', files: { preview: 'a.png' } });
});

test('a piece that was changed in the 3D Workshop replaces the one that was made', async () => {
  const files = { dir: '', blend: 'model.blend', glb: '', stl: 'model.stl', preview: null };
  recallMade([{ ...rows[0], made: files }]);
  const changed = { ...files, blend: 'model_v2.blend', stl: 'model_v2.stl' };
  vi.stubGlobal('plm', { ...plm, z48: { call: async () => ({ ok: true, files: [changed] }) } });
  await renewMade();
  expect(ST.made.get('QX0')).toMatchObject({ is: 'made', files: changed });

  // Its files were deleted, so it can be made again.
  vi.stubGlobal('plm', { ...plm, z48: { call: async () => ({ ok: true, files: [null] }) } });
  await renewMade();
  expect(left()).toContain('QX0');
});

test('a piece that is too large for the printer can be split, and its plates are opened in the slicer one by one', async () => {
  const sent: string[][] = [];
  let over = '59 mm too wide';
  const about = (file: string) => ({ needs: [], over: file === 'a.stl' ? over : '' });
  const last = { printer: 'ender3' };
  vi.stubGlobal('plm', {
    ...plm,
    z48: {
      call: async (name: string, file: string) => ({
        ok: true,
        ...(name.endsWith('about') ? about(file) : { last }),
      }),
    },
    slicer: {
      list: async () => ({ list: [{ id: 'prusa', name: 'PrusaSlicer' }], pick: null }),
      open: async ({ files }: { files: string[] }) => (sent.push(files), { ok: true }),
    },
  });
  const row = { ...rows[0], summary: [] } as unknown as ReadyRow;
  const isTooLarge = async () => {
    own.redraw = () => draw(document.body, orderRow(row, 'a'));
    own.redraw();
    await vi.advanceTimersByTimeAsync(1);
    return document.body.textContent.includes("It's 59 mm too wide for your printer.");
  };
  run.mockResolvedValueOnce({ ...MADE, preview: 'iVBO' }).mockResolvedValueOnce({
    ok: true,
    model: { stl: 'all.stl', plates: [{ stl: '1.stl' }, { stl: '2.stl' }] },
  });
  await makeFiles([row]);
  expect(await isTooLarge()).toBe(true);
  // The owner chooses a larger printer, and then the first one again.
  for (const now of ['', over]) {
    over = now;
    listeners.get('z48:printer:chosen')!();
    expect(await isTooLarge()).toBe(now !== '');
  }

  const confirm = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  Object.assign(studio, { office: { confirm } });
  await splitToFit(rows[0]);
  expect(await isTooLarge()).toBe(true);
  await splitToFit(rows[0]);
  expect(await isTooLarge()).toBe(false);
  for (let i = 0; i < 3; i++) await openInSlicer(rows[0]);
  expect(sent).toEqual([['1.stl'], ['2.stl'], ['1.stl']]);
});

test('if a set needs two plates, the seller is told to arrange them in the slicer', async () => {
  const files = { dir: '', blend: 'a.blend', glb: '', stl: 'a.stl', preview: null };
  recallMade([{ ...rows[0], made: files }]);
  // The slicer was just installed, so only a new search finds it.
  const list = async (anew?: boolean) => ({
    list: anew ? [{ id: 'prusa', name: 'PrusaSlicer' }] : [],
    pick: null,
  });
  vi.stubGlobal('plm', { ...plm, slicer: { list, open: async () => ({ ok: true, plates: 2 }) } });
  await openInSlicer(rows[0]);
  expect(ST.made.get('QX0')).toMatchObject({ news: expect.stringContaining('2 plates: click "Arrange"') });
});

test('the questions can be loaded again after an error, and the offer stays selected when a newer one is saved', async () => {
  const row = { ok: false, error: 'Typo.' };
  const call = vi.fn().mockResolvedValue({ ok: true, fields: [], extra: [], instructions: '', row });
  call.mockResolvedValueOnce({ ok: false, error: 'Wait a moment and try again.' });
  vi.stubGlobal('plm', { z48: { call } });
  own.redraw = () => draw(document.body, etsyFields());
  const old = { id: 'old', title: 'Gifts', designs: [{ name: 'Tag' }] };
  ST.offers = [old] as unknown as typeof ST.offers;
  own.redraw();
  await vi.advanceTimersByTimeAsync(1);
  const last = () => [...document.querySelectorAll('button')].at(-1)!;
  last().click();
  await vi.advanceTimersByTimeAsync(1);
  expect(last().textContent).toBe('Read it');

  last().click();
  ST.offers = [{ ...ST.offers[0]!, id: 'new', title: 'More gifts' }, ...ST.offers];
  own.redraw();
  expect(document.querySelector('select')!.value).toBe('old');
});

test('an offer and its edited copy have different names in the list', () => {
  const offer = { id: 'first', title: 'Keychains', created: 0, designs: [{ name: 'Keychain' }] };
  Object.assign(ST, { offers: [{ ...offer, id: 'copy', created: 60_000 }, offer] });
  draw(document.body, etsyFields());
  const [copy, first] = document.querySelectorAll('option');
  expect(copy!.textContent).not.toBe(first!.textContent);
});
