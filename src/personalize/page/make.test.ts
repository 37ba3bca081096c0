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

// Some modules listen as soon as they are loaded.
const hears = vi.hoisted(() => {
  const hears = new Map<string, () => void>();
  const on = (name: string, hear: () => void) => void hears.set(name, hear);
  vi.stubGlobal('plm', { z48: { on } });
  return hears;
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

test('fifty orders are made one after another, also behind a closed window; a failed one holds up nobody', async () => {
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

test('Stop ends the file that is being made and keeps those before it', async () => {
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

test('while the Studio is full an order waits for its turn', async () => {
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

test('a held-back piece that the seller has made is used as it is', async () => {
  const files = { dir: '', blend: 'a.blend', glb: '', stl: 'a.stl', preview: null };
  const made = await pieceFile({ ...rows[0], flagged: true, made: files }, () => {});
  expect(made).toMatchObject({ ok: true, files });
  expect(run).not.toHaveBeenCalled();
});

test('what was made before the last restart is not made again, and its picture may come later', () => {
  const files = { dir: '', blend: 'a.blend', glb: '', stl: 'a.stl', preview: null };
  recallMade([{ ...rows[0], made: files }, rows[1]]);
  expect(left()).toHaveLength(49);
  pictured({ blend: 'a.blend', file: 'a.png', png: 'iVBO' });
  expect(ST.made.get('QX0')).toMatchObject({ is: 'made', preview: 'iVBO', files: { preview: 'a.png' } });
});

test('a piece changed in the 3D Workshop meanwhile is the one that goes to the slicer', async () => {
  const files = { dir: '', blend: 'model.blend', glb: '', stl: 'model.stl', preview: null };
  recallMade([{ ...rows[0], made: files }]);
  const changed = { ...files, blend: 'model_v2.blend', stl: 'model_v2.stl' };
  vi.stubGlobal('plm', { ...plm, z48: { call: async () => ({ ok: true, files: [changed] }) } });
  await renewMade();
  expect(ST.made.get('QX0')).toMatchObject({ is: 'made', files: changed });

  // Deleted there: it can be made again.
  vi.stubGlobal('plm', { ...plm, z48: { call: async () => ({ ok: true, files: [null] }) } });
  await renewMade();
  expect(left()).toContain('QX0');
});

test('a piece larger than the printer says so, and its plates go to the slicer one by one', async () => {
  const sent: string[][] = [];
  let over = '59 mm too wide';
  const about = (file: string) => ({ needs: [], over: file === 'a.stl' ? over : '' });
  vi.stubGlobal('plm', {
    ...plm,
    z48: {
      call: async (name: string, file: string) => ({ ok: true, ...(name.endsWith('about') && about(file)) }),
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
  // Another printer is chosen, and then this one again.
  for (const now of ['', over]) {
    over = now;
    hears.get('z48:printer:chosen')!();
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

test('who opens a set that one plate has no room for hears that its pieces lie beside it', async () => {
  const files = { dir: '', blend: 'a.blend', glb: '', stl: 'a.stl', preview: null };
  recallMade([{ ...rows[0], made: files }]);
  // It was installed a moment ago: the last look around found none.
  const list = async (anew?: boolean) => ({
    list: anew ? [{ id: 'prusa', name: 'PrusaSlicer' }] : [],
    pick: null,
  });
  vi.stubGlobal('plm', { ...plm, slicer: { list, open: async () => ({ ok: true, plates: 2 }) } });
  await openInSlicer(rows[0]);
  expect(ST.made.get('QX0')).toMatchObject({ news: expect.stringContaining('2 plates: click "Arrange"') });
});

test("a listing's questions can be asked for again, and its orders are still read when a newer offer comes", async () => {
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

test('an offer and its edited copy, which has its title, are told apart', () => {
  const offer = { id: 'first', title: 'Keychains', created: 0, designs: [{ name: 'Keychain' }] };
  Object.assign(ST, { offers: [{ ...offer, id: 'copy', created: 60_000 }, offer] });
  draw(document.body, etsyFields());
  const [copy, first] = document.querySelectorAll('option');
  expect(copy!.textContent).not.toBe(first!.textContent);
});
