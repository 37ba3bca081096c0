import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { offerPrinters, type PrinterApi } from '../../printer/back/api.js';
import type { PrinterStatus } from '../../printer/core/channels.js';
import { PlainError } from '../../base/core/plain_error.js';
import { good, openShop } from '../fixtures/open_shop.js';

const PRINTER = 'pr000000000001';
const OTHER = 'pr000000000002';
const status = vi.fn<(id: string) => Promise<Partial<PrinterStatus>>>();
let shop: ReturnType<typeof openShop>;

beforeEach(() => {
  vi.useFakeTimers();
  status.mockReset();
  const named = { name: 'Bench', kind: 'moonraker', model: '' };
  offerPrinters({
    list: () => [PRINTER, OTHER].map((id) => ({ id, ...named })),
    presetFor: () => null,
    status,
  } as unknown as PrinterApi);
  shop = openShop();
});
afterEach(() => {
  shop.quit();
  vi.useRealTimers();
});

const printing = { state: 'Printing', printing: true, progress: 40, minutesLeft: 9 } as const;
async function sent(printer = PRINTER) {
  const { id } = good(await shop.calls.order_save({ items: [{ name: 'Vase' }] })).order;
  good(await shop.calls.order_sent(id, printer));
  return id;
}
const seen = async (id: string) => good(await shop.calls.orders(id)).orders[0]!;
/** Seconds from one question to the next, for as many as are wanted. */
async function pauses(count: number): Promise<number[]> {
  const found: number[] = [];
  for (let last = performance.now(); found.length < count;) {
    const asked = status.mock.calls.length;
    while (status.mock.calls.length === asked) await vi.advanceTimersByTimeAsync(500);
    found.push((performance.now() - last) / 1000);
    last = performance.now();
  }
  return found;
}

test('a printer is asked at a steady pace, more and more rarely while it fails, soon when it was busy', async () => {
  status.mockResolvedValue(printing);
  const id = await sent();
  expect(await pauses(3)).toEqual([1.5, 20, 20]);
  status.mockRejectedValue(new PlainError('No answer.'));
  expect(await pauses(6)).toEqual([20, 40, 80, 160, 300, 300]);
  expect((await seen(id)).live).toMatchObject({ error: 'No answer.', fails: 6, progress: 40 });
  status.mockRejectedValue(Object.assign(new Error(), { code: 'BUSY' }));
  expect(await pauses(2)).toEqual([300, 10]);
  status.mockResolvedValue(printing);
  expect(await pauses(2)).toEqual([10, 20]);
});

test.each([
  ['finished', { state: 'Finished', printing: false, progress: 100 }, 'done', undefined],
  [
    'at its end, where a printer knows no other',
    { state: 'Ready', printing: false, progress: 99.6 },
    'done',
    undefined,
  ],
  ['stopped', { state: 'Stopped', printing: false, progress: 60 }, 'printing', true],
  [
    'canceled, after which some printers are just ready',
    { state: 'Ready', printing: false },
    'printing',
    true,
  ],
  ['paused', { state: 'Paused', printing: true, progress: 60 }, 'printing', false],
] as const)('a print that was seen running and is %s', async (_, last, step, problem) => {
  const ids = [await sent(), await sent()];
  const elsewhere = await sent(OTHER);
  status.mockImplementation((id) =>
    Promise.resolve(id === OTHER || status.mock.calls.length < 3 ? printing : last),
  );
  await vi.advanceTimersByTimeAsync(22_000);
  for (const id of ids) {
    const order = await seen(id);
    expect([order.status, order.live?.problem]).toEqual([step, problem]);
  }
  expect((await seen(elsewhere)).status).toBe('printing');
  if (step === 'done')
    expect(shop.events).toContainEqual({ what: 'changed', order: ids[0], status: 'done', auto: true });
});

test('"Finished" moves no order that was not seen printing, nor one that the seller has moved meanwhile', async () => {
  let answer!: (status: Partial<PrinterStatus>) => void;
  status.mockResolvedValueOnce({ state: 'Finished', printing: false, progress: 100 });
  status.mockResolvedValueOnce(printing);
  status.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const id = await sent();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await seen(id)).toMatchObject({ status: 'printing', live: { seen: false, idle: false } });
  await vi.advanceTimersByTimeAsync(40_000);
  good(await shop.calls.order_status(id, 'file'));
  answer({ state: 'Finished', printing: false, progress: 100 });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await seen(id)).toMatchObject({ status: 'file', live: null });
  expect(status).toHaveBeenCalledTimes(3);
});

test('a print that ended while Pelmora was closed is not followed for ever', async () => {
  status.mockResolvedValue({ state: 'Ready', printing: false });
  const id = await sent();
  await vi.advanceTimersByTimeAsync(22_000);
  expect((await seen(id)).live).toMatchObject({ idle: true, problem: false });
  // Started at the printer's own screen.
  status.mockResolvedValue(printing);
  await vi.advanceTimersByTimeAsync(20_000);
  expect((await seen(id)).live).toMatchObject({ idle: false, seen: true });
});

test('a canceled print is not done when the next one on that printer is, unless it was at its end', async () => {
  const print = (file: string, minutesLeft: number) => ({ ...printing, file, minutesLeft });
  status.mockResolvedValue(print('a.gcode', 9));
  const id = await sent();
  await vi.advanceTimersByTimeAsync(2000);
  status.mockResolvedValue(print('b.gcode', 0));
  await vi.advanceTimersByTimeAsync(20_000);
  status.mockResolvedValue({ state: 'Finished', printing: false, progress: 100, file: 'b.gcode' });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await seen(id)).toMatchObject({ status: 'printing', live: { state: 'Stopped', problem: true } });

  status.mockResolvedValue(print('a.gcode', 0));
  await vi.advanceTimersByTimeAsync(20_000);
  status.mockResolvedValue(print('c.gcode', 30));
  await vi.advanceTimersByTimeAsync(20_000);
  expect((await seen(id)).status).toBe('done');
});
