import { expect, test, vi } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import type { CallHandler } from '../../base/back/context.js';
import type { Remote } from '../../base/core/channels.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { good, openShop } from '../../money/fixtures/open_shop.js';
import type { ManagerCalls } from '../core/channels.js';
import { register } from './bizmgr.js';
import { lastWeek } from './last_week.js';

const CODES = ['QX1-AAAA-1-Theo-V5', 'qx1-aaaa-1-mila-v5'];

/** The manager's back end as after a start, on a folder that outlives it. */
function start(dir: string) {
  const handlers = new Map<string, CallHandler>();
  const logged: unknown[][] = [];
  const { readJSON, writeJSON } = openDataFolder(() => dir);
  const log = (...parts: unknown[]) => void logged.push(parts);
  register({ handle: (channel, handler) => void handlers.set(channel, handler), log, readJSON, writeJSON });
  const calls = new Proxy({} as Remote<ManagerCalls>, {
    get:
      (_, name: string) =>
      async (...args: unknown[]) =>
        handlers.get(`z48:bizmgr:${name}`)!({ url: '', reply() {} }, ...args),
  });
  return { calls, logged };
}

test('without My shop it says so and fails nothing', async () => {
  const { calls } = start(tempDir());
  expect(await calls.status()).toEqual({ ok: true, money: false });
  expect(await calls.today()).toMatchObject({ ok: true, money: false, orders: [] });
  expect(await calls.ordermade('or1', CODES[0]!)).toEqual({ ok: true, moved: false, reason: 'money' });
});

test('an order moves on once all its files are made, and never back', async () => {
  const shop = openShop();
  const dir = tempDir();
  const item = (note: string) => ({
    buyer: 'Kate Miller',
    note,
    items: [{ name: 'Sign for Kate Miller', qty: 1 }],
  });
  const two = good(await shop.calls.order_save(item(CODES.join(' and ')))).order;
  const shipped = good(await shop.calls.order_save(item(CODES[0]!))).order;
  const { calls } = start(dir);
  expect(await calls.ordermade(two.id, CODES[0]!)).toEqual({
    ok: false,
    error: "That order isn't on today's list.",
  });
  const today = good(await calls.today());
  expect(today.orders.find(({ id }) => id === two.id)).toMatchObject({ title: 'Sign for', codes: CODES });
  expect(JSON.stringify(today)).not.toContain('Miller');

  expect(await calls.ordermade(two.id, CODES[0]!)).toEqual({ ok: true, moved: false, reason: 'more' });
  // The next morning, after a restart, only the other one is left.
  const next = start(dir);
  const left = good(await next.calls.today()).orders.find(({ id }) => id === two.id);
  expect(left!.codes).toEqual([CODES[1]]);
  expect(await next.calls.ordermade(two.id, CODES[1]!.toUpperCase())).toEqual({ ok: true, moved: true });

  await shop.calls.order_status(shipped.id, 'shipped');
  expect(await next.calls.ordermade(shipped.id, CODES[0]!)).toEqual({
    ok: true,
    moved: false,
    reason: 'board',
  });
  const orders = good(await shop.calls.orders()).orders;
  expect(new Map(orders.map(({ id, status }) => [id, status]))).toEqual(
    new Map([
      [two.id, 'file'],
      [shipped.id, 'shipped'],
    ]),
  );
  shop.quit();
});

test.each([
  ['Thank Kate for her order.', true],
  ["kate miller's sign comes first.", true],
  ['Print the mill and a skate ramp.', false],
])('%s names a buyer: %s', async (text, named) => {
  const shop = openShop();
  await shop.calls.order_save({ buyer: 'Kate Miller', items: [{ name: 'Sign', qty: 1 }] });
  expect(await start(tempDir()).calls.named(text)).toEqual({ ok: true, named });
  shop.quit();
});

test('the week ends yesterday', () => {
  vi.stubEnv('TZ', 'America/New_York');
  expect(lastWeek(new Date(2026, 9, 26, 9))).toEqual({
    from: '2026-10-19',
    to: '2026-10-25',
    fromText: 'Oct 19',
    toText: 'Oct 25',
  });
  expect(lastWeek(new Date(2026, 2, 1)).to).toBe('2026-02-28');
});
