import { expect, test, vi } from 'vitest';
import { ONE_RUN, type StudioRequest } from '../core/channels.js';
import type { OfficeApi } from '../../office/core/context.js';
import { own } from './own.js';
import { onPlates } from './plates.js';

test('all pieces of an order are arranged on plates, however many there are', async () => {
  const made: NonNullable<StudioRequest['models']> = [];
  let runs = 0;
  const run = ({ models = [] }: StudioRequest) => {
    expect(models.length).toBeLessThanOrEqual(ONE_RUN.models);
    for (const { count } of models) expect(count).toBeLessThanOrEqual(ONE_RUN.copies);
    // This engine fails with more than 30 dragons at once.
    const dragons = models.filter(({ stl }) => stl === '/dragon.stl');
    if (dragons.reduce((sum, { count }) => sum + count, 0) > 30)
      return Promise.resolve({ ok: false, error: 'Too much.', tooMuch: true });
    made.push(...models);
    runs++;
    return Promise.resolve({ ok: true, model: { plates: [{ stl: `/run ${runs}/plate_1.stl` }] } });
  };
  vi.stubGlobal('plm', {
    studio: { run, onProgress() {} },
    z48: { call: async () => ({ ok: true, over: '' }) },
  });
  const names = Array.from({ length: 60 }, (_, i) => ({ stl: `/${i}.stl`, name: `Name ${i}`, count: 1 }));
  const pieces = [{ stl: '/vase.stl', name: 'Vase', count: 130 }, ...names];
  const answer = await onPlates(pieces, { title: 'order 8001' }, () => {});
  expect(answer).toEqual({ ok: true, plates: [1, 2].map((n) => ({ stl: `/run ${n}/plate_1.stl` })) });
  const dragons = { stl: '/dragon.stl', name: 'Dragon', count: 70 };
  pieces.push(dragons);
  expect(await onPlates([dragons], { title: 'order 8002' }, () => {})).toMatchObject({ ok: true });
  for (const { stl, count } of pieces)
    expect(made.filter((one) => one.stl === stl).reduce((sum, one) => sum + one.count, 0)).toBe(count);
});

test('pieces in another material or color get their own plate', async () => {
  const run = ({ models = [] }: StudioRequest) =>
    Promise.resolve({
      ok: true,
      model: { plates: [{ stl: `/${models.map(({ name }) => name).join()}.stl` }] },
    });
  vi.stubGlobal('plm', {
    studio: { run, onProgress() {} },
    z48: { call: async () => ({ ok: true, over: '' }) },
  });
  const piece = (name: string, material: string, color: string) => ({
    stl: `/${name}.stl`,
    name,
    count: 2,
    material,
    color,
  });
  const pieces = [
    piece('key', 'PLA', 'Teal'),
    piece('pot', 'PETG', 'Teal'),
    piece('bowl', 'PLA', 'Red'),
    piece('tag', 'PLA', 'Teal'),
  ];
  const arranged = (count: number) => onPlates(pieces.slice(0, count), { title: 'order 8001' }, () => {});
  expect(await arranged(4)).toEqual({
    ok: true,
    plates: [
      { stl: '/key,tag.stl', material: 'PLA', color: 'Teal' },
      { stl: '/pot.stl', material: 'PETG', color: 'Teal' },
      { stl: '/bowl.stl', material: 'PLA', color: 'Red' },
    ],
  });
  expect(await arranged(1)).toEqual({ ok: true, plates: [{ stl: '/key.stl', material: 'PLA' }] });
});

test.each([
  [true, [true, '/run/plate_1.stl']],
  [false, [undefined, '/sign.stl']],
])('a piece that is larger than its plate is cut if the owner agrees: %s', async (agrees, [split, stl]) => {
  const confirm = vi.fn(async () => agrees);
  own.office = { confirm } as unknown as OfficeApi;
  const run = vi.fn(async (_request: StudioRequest) => ({
    ok: true,
    model: { plates: [{ stl: '/run/plate_1.stl' }] },
  }));
  const call = async () => ({ ok: true, needs: [], over: '59 mm too wide' });
  vi.stubGlobal('plm', { studio: { run, onProgress() {} }, z48: { call } });
  const piece = { stl: '/sign.stl', name: 'Sign', count: 1 };
  const answer = await onPlates(
    [piece],
    { title: 'order 8003', bed: [180, 180, 180], printer: 'Minnie' },
    () => {},
  );
  expect(confirm).toHaveBeenCalledWith(expect.objectContaining({ title: "It doesn't fit on Minnie" }));
  expect(run.mock.calls[0]?.[0].params?.split).toBe(split);
  expect(answer).toMatchObject({ ok: true, plates: [{ stl }] });
});

test('names the printer for which a piece is too large, if the owner has several and picked none', async () => {
  const confirm = vi.fn(async () => false);
  own.office = { confirm } as unknown as OfficeApi;
  const call = async (channel: string) =>
    channel === 'z48:printer:about'
      ? { ok: true, needs: [], over: '5 mm too wide' }
      : { ok: true, last: { printer: 'ender3' }, plate: [220, 220, 250] };
  vi.stubGlobal('plm', { z48: { call } });
  await onPlates([{ stl: '/bowl.stl', name: 'Bowl', count: 1 }], { title: 'order 8005' }, () => {});
  const text = expect.stringContaining('Bowl is 5 mm too wide for your Creality Ender-3.');
  expect(confirm).toHaveBeenCalledWith(expect.objectContaining({ text }));
});

test('a kit that is wider than the plate is rearranged, and nothing is cut', async () => {
  const run = vi.fn(async (_request: StudioRequest) => ({
    ok: true,
    model: { plates: [1, 2].map((n) => ({ stl: `/run/plate_${n}.stl` })) },
  }));
  const call = async () => ({ ok: true, needs: [], over: '', spread: true });
  vi.stubGlobal('plm', { studio: { run, onProgress() {} }, z48: { call } });
  const answer = await onPlates(
    [{ stl: '/kit.stl', name: 'Kit', count: 1 }],
    { title: 'order 8004' },
    () => {},
  );
  expect(answer).toMatchObject({ plates: [{ stl: '/run/plate_1.stl' }, { stl: '/run/plate_2.stl' }] });
  expect(run.mock.calls[0]?.[0].params).toEqual({ as_sold: true });
});
