import { afterEach, expect, test, vi } from 'vitest';
import { openPage } from '../../base/fixtures/page.js';
import { clean, designIds, MAX_IDS, placed, type Usage } from './usage_counts.js';
import { registerUsage, sender } from './usage.js';

const ids = [...designIds()];
const many = (n: number, count: number) => Object.fromEntries(ids.slice(0, n).map((id) => [id, count]));
const usage = (counts: Usage['counts'], share = true): Usage => ({ share, counts, sentDay: '' });

test('only designs are counted, and no more than the server accepts in a day', () => {
  const after = (start: Usage, id: string, times = 1) => {
    let now: Usage | null = start;
    for (let i = 0; i < times; i++) now = now && placed(now, id);
    return now?.counts[id];
  };
  expect(after(usage({}), 'name_keychain', 25)).toBe(20);
  for (const [start, id] of [
    [usage({}), 'crown'],
    [usage({}, false), 'name_keychain'],
    [usage(many(MAX_IDS, 1)), ids[MAX_IDS]],
    [usage(many(10, 20)), ids[10]],
  ] as const)
    expect(after(start, id)).toBeUndefined();
});

test('invalid stored counts are repaired', () => {
  const [a, b, c] = ids;
  const stored = { share: 0, counts: { [a]: 7.9, [b]: -1, [c]: 'x', crown: 3 }, sentDay: 'today' };
  expect(clean(stored)).toEqual(usage({ [a]: 7 }));
  expect(clean({ ...stored, share: false }).counts).toEqual({});
  expect(clean('x')).toEqual(usage({}));
});

test("if the file can't be read, the owner's choice isn't shown as the default", async () => {
  const readJSON = (_from: unknown, ...fallback: unknown[]) => {
    if (fallback.length === 0) throw new Error('held');
    return fallback[0];
  };
  const page = openPage();
  registerUsage({ ...page, readJSON, log() {} } as never);
  expect(await page.call('z48:designs:get')).toEqual({ ok: false });
});

afterEach(() => vi.unstubAllGlobals());

test.each([
  { status: 204, arrived: true, left: 1 },
  { status: 413, arrived: false, left: 1 },
  { status: 500, arrived: false, left: 3 },
  { status: 0, arrived: false, left: 3 },
])(
  'after a response with status $status, $left are left for the next day',
  async ({ status, arrived, left }) => {
    let now = usage({ name_keychain: 2 });
    let day = Date.UTC(2026, 2, 1, 23);
    const fetched = vi.fn(async () => {
      now = placed(now, 'name_keychain')!;
      if (!status) throw new Error('offline');
      return { status };
    });
    vi.stubGlobal('fetch', fetched);
    const send = sender(
      { app: { packaged: true } as never, log() {} },
      () => now,
      (next) => (now = next),
      () => day,
    );
    expect(await send()).toBe(arrived);
    expect(now).toEqual({ share: true, counts: { name_keychain: left }, sentDay: '2026-03-01' });
    await send();
    expect(fetched).toHaveBeenCalledOnce();
    day += 3_600_000;
    await send();
    expect(fetched).toHaveBeenCalledTimes(2);
  },
);
