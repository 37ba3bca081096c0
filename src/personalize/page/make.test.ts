import { beforeEach, expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../office/core/context.js';
import type { ReadyRow } from '../core/order_row.js';
import { own as studio } from '../../studio/page/own.js';
import { isReady, makeFiles, openInSlicer, recallMade, renewMade, splitToFit, tally } from './make.js';
import { pieceFile } from './piece_file.js';
import { own, ST } from './state.js';

// Some modules listen as soon as they are loaded.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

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
});

test('a piece larger than the printer says so, and its plates go to the slicer one by one', async () => {
  const sent: string[][] = [];
  vi.stubGlobal('plm', {
    ...plm,
    z48: {
      call: async (name: string) => ({ ok: true, ...(name.endsWith('about') && { over: '59 mm too wide' }) }),
    },
    slicer: {
      list: async () => ({ list: [{ id: 'prusa', name: 'PrusaSlicer' }], pick: null }),
      open: async ({ files }: { files: string[] }) => (sent.push(files), { ok: true }),
    },
  });
  run.mockResolvedValueOnce(MADE).mockResolvedValueOnce({
    ok: true,
    model: { stl: 'all.stl', plates: [{ stl: '1.stl' }, { stl: '2.stl' }] },
  });
  await makeFiles(rows.slice(0, 1));
  await vi.advanceTimersByTimeAsync(1);
  expect(ST.made.get('QX0')).toMatchObject({ over: '59 mm too wide' });

  const confirm = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  Object.assign(studio, { office: { confirm } });
  await splitToFit(rows[0]);
  expect(ST.made.get('QX0')).toMatchObject({ over: '59 mm too wide', files: { stl: 'a.stl' } });
  await splitToFit(rows[0]);
  expect(ST.made.get('QX0')).toMatchObject({ over: undefined });
  for (let i = 0; i < 3; i++) await openInSlicer(rows[0]);
  expect(sent).toEqual([['1.stl'], ['2.stl'], ['1.stl']]);
});
