import { writeFileSync } from 'node:fs';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { AiError, ApiError, call, declined } from '../../ai/back/api.js';
import type { CheckRequest } from '../core/channels.js';
import { openWatch } from '../fixtures/open_watch.js';
import { webcam } from './api.js';

vi.mock('../../ai/back/api.js', async (real) => ({ ...(await real<object>()), call: vi.fn() }));
const ai = vi.mocked(call);

const RUBY = 'pr00000000000a';
const PEARL = 'pr00000000000b';
const picture = async (width: number, height: number) =>
  (
    await sharp({ create: { width, height, channels: 3, background: 'teal' } })
      .jpeg()
      .toBuffer()
  ).toString('base64');
const image = await picture(768, 576);
const FINE = '{"status":"ok","reason":"none","confidence":0.9}';
const answers = (text = FINE, inTok = 1000, outTok = 50) => ({ text, inTok, outTok, searches: 0 });
const request = (more: Partial<CheckRequest> = {}): CheckRequest => ({
  target: RUBY,
  provider: 'anthropic',
  model: 'claude-sonnet-5-5',
  image,
  rates: { in: 2, out: 10 },
  left: 10,
  ...more,
});

let watch: ReturnType<typeof openWatch>;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 20, 22) });
  ai.mockReset().mockImplementation(() => Promise.resolve(answers()));
  watch = openWatch();
});

const state = async () => {
  const answer = await watch.calls.state();
  if (!answer.ok) throw new Error(answer.error);
  return answer;
};

test('a check sends one small picture, and its price is counted', async () => {
  expect(await watch.calls.check(request())).toMatchObject({
    ok: true,
    verdict: { status: 'ok', reason: 'none', confidence: 0.9 },
    cost: 0.0025,
  });
  expect(ai.mock.calls[0]![0]).toMatchObject({
    key: 'key',
    attachments: [{ name: 'camera.jpg', mime: 'image/jpeg', data: image }],
    web: false,
  });
  ai.mockResolvedValue(answers('It looks like spaghetti!', 0, 0));
  expect(await watch.calls.check(request())).toMatchObject({ ok: true, verdict: null, unreadable: true });
  const { spend, day } = await state();
  expect(spend).toMatchObject({ checks: 2, inTok: 1000, cost: expect.closeTo(0.0025 + 0.00282) });
  expect(day.checks).toBe(2);
});

test.each([
  [{ target: 'pr1' }, {}, "That printer isn't being watched."],
  [{ provider: 'deepseek' as never }, { needAi: true }, 'Pick which AI'],
  [{ provider: 'grok' as const }, { needKey: true }, 'Add your Grok key'],
  [{ image: await picture(640, 480) }, {}, "The camera picture couldn't be read."],
  [{ image: `${image.slice(0, 400)}<` }, {}, "The camera picture couldn't be read."],
  [{ left: 0.004 }, { budget: 'office' }, 'app-wide'],
])('refused before it costs anything: case %#', async (more, flags, words) => {
  expect(await watch.calls.check(request(more))).toMatchObject({
    ok: false,
    error: expect.stringContaining(words),
    ...flags,
  });
  expect(ai).not.toHaveBeenCalled();
});

test("checks that run at the same time can't pass a limit together", async () => {
  await watch.calls.settings({ cap: 0.01 });
  const waiting: ((answer: ReturnType<typeof answers>) => void)[] = [];
  ai.mockImplementation(() => new Promise((done) => waiting.push(done)));
  // Each of them may cost 0.00423 dollars.
  const running = [RUBY, PEARL].map((target) => watch.calls.check(request({ target })));
  await expect.poll(() => waiting).toHaveLength(2);
  expect(await watch.calls.check(request())).toMatchObject({ busy: true });
  expect(await watch.calls.check(request({ target: 'usb0000000c' }))).toMatchObject({ budget: 'cap' });
  for (const done of waiting) done(answers());
  await Promise.all(running);
  ai.mockResolvedValue(answers());
  expect(await watch.calls.check(request({ target: 'usb0000000c' }))).toMatchObject({ ok: true });
});

test('a printer gets at most thirty checks an hour, and all of them together what the owner allows for a day', async () => {
  for (let i = 0; i < 30; i++) expect(await watch.calls.check(request())).toMatchObject({ ok: true });
  expect(await watch.calls.check(request())).toMatchObject({ ok: false, hour: true });
  await watch.calls.settings({ perDay: 31 });
  expect(await watch.calls.check(request({ target: PEARL }))).toMatchObject({ ok: true });
  expect(await watch.calls.check(request({ target: PEARL }))).toMatchObject({ budget: 'day' });
  vi.setSystemTime(new Date(2026, 11, 21, 7));
  expect(await watch.calls.check(request())).toMatchObject({ ok: true });
});

test('the limits hold even if the clock is changed, but never longer than their month', async () => {
  const spent = { cost: 12, checks: 4000, inTok: 1, outTok: 1 };
  const day = { date: '2040-03-01', checks: 400 };
  writeFileSync(
    watch.file('watch.json'),
    JSON.stringify({ v: 1, spend: { month: '2040-03', ...spent }, day }),
  );
  expect(await watch.calls.check(request())).toMatchObject({ budget: 'cap' });
  vi.setSystemTime(new Date(2027, 0, 1, 7));
  expect(await watch.calls.check(request())).toMatchObject({ ok: true });
  vi.setSystemTime(new Date(2026, 11, 31, 23));
  expect(await watch.calls.check(request())).toMatchObject({ budget: 'cap' });
});

test.each([
  [new ApiError('x', 401), "Claude didn't accept your key.", 1, 0],
  [new ApiError('no credit', 403, undefined, 'limit'), 'your credit is used up', 1, 0],
  [new ApiError('bad', 400), 'Pick a model that can see pictures', 1, 0],
  [new ApiError('x', 529), 'Claude is busy right now', 1, 0],
  [new AiError('Cut off.', 'offline'), "Couldn't reach the AI.", 0, 0],
  [
    Object.assign(new AiError('Lost.', 'offline'), { sent: true, used: { inTok: 2200, outTok: 1500 } }),
    'its price is counted',
    1,
    0.00282,
  ],
  [Object.assign(declined('anthropic', { inTok: 1000, outTok: 0 })), "couldn't check the picture", 1, 0.002],
])('a failed check says why, and counts what was billed: %s', async (error, words, checks, cost) => {
  ai.mockRejectedValue(error);
  expect(await watch.calls.check(request())).toMatchObject({
    ok: false,
    error: expect.stringContaining(words),
  });
  expect(await state()).toMatchObject({ day: { checks }, spend: { cost } });
});

test('settings are cleaned, and a change touches only what it names', async () => {
  const many = Object.fromEntries(
    Array.from({ length: 41 }, (_, i) => [`pr${String(i).padStart(12, '0')}`, { on: true }]),
  );
  await watch.calls.settings({ targets: many as never });
  expect(Object.keys((await state()).settings.targets)).toHaveLength(40);
  await watch.calls.settings({
    cap: 7.505,
    perDay: 5,
    targets: {
      usb1234abcd: { on: true, cam: 'printer', autoStop: true, hours: 100, name: ' <b>\u202eOld\n\nEnder  ' },
      __proto__x: { on: true },
    } as never,
  });
  expect((await state()).settings).toMatchObject({
    cap: 7.51,
    perDay: 10,
    phone: true,
    targets: { usb1234abcd: { on: true, cam: 'usb', autoStop: false, hours: 48, name: 'bOld Ender' } },
  });
  await watch.calls.settings({ phone: 'yes' as never, cap: 'lots' as never });
  expect((await state()).settings).toMatchObject({ phone: false, cap: 7.51 });
});

test('only valid rows are kept in the history, and a false alarm is counted once', async () => {
  const verdict = { status: 'failed', reason: 'blob', confidence: 0.876 } as const;
  const row = { target: RUBY, name: '', kind: 'check', thumb: 'data:image/png;base64,AAAA' } as const;
  expect(await watch.calls.history_add({ ...row, verdict: null })).toEqual({ ok: false });
  const added = await watch.calls.history_add({ ...row, verdict });
  expect(added).toMatchObject({
    item: { name: 'Printer', thumb: null, verdict: { confidence: 0.88 }, falseAlarm: false },
  });
  const { id } = (added as { item: { id: string } }).item;
  expect(await watch.calls.false_alarm(id)).toMatchObject({ ok: true, feedback: { blob: 1 } });
  expect(await watch.calls.false_alarm(id)).toEqual({ ok: false });
  expect((await state()).history).toMatchObject([{ id, falseAlarm: true }]);
  await watch.calls.history_clear();
  expect((await state()).history).toEqual([]);
});

test('every alert is shown, but the notice of a limit only once for its month or day', async () => {
  const alert = { target: RUBY, name: 'Ruby', reason: 'spaghetti', stopped: false } as const;
  await watch.calls.alert(alert);
  expect(watch.notices[0]!.body).toBe(
    'Ruby: Loose tangled strands of plastic ("spaghetti"). Check the printer now.',
  );
  watch.notices[0]!.onClick?.();
  expect(watch.events).toEqual([{ target: RUBY }]);
  expect(await watch.calls.paused('day')).toEqual({ ok: true, news: true });
  expect(await watch.calls.paused('day')).toEqual({ ok: true, news: false });
  vi.setSystemTime(new Date(2026, 11, 21, 7));
  expect(await watch.calls.paused('day')).toEqual({ ok: true, news: true });
  expect(await watch.calls.paused('toString' as never)).toEqual({ ok: false });
});

test("a damaged file doesn't stop the watch", async () => {
  writeFileSync(watch.file('watch.json'), '{"v":1,"spend":{"mon');
  expect(await state()).toMatchObject({ settings: { cap: 12 }, spend: { cost: 0 } });
});

test('a webcam can be opened only while one is used or being picked', async () => {
  const allowed = () => webcam.allows(true, false, 'linux');
  expect(allowed()).toBe(false);
  await watch.calls.active(true, true, 1);
  expect([allowed(), webcam.allows(true, true, 'linux'), webcam.allows(true, false, 'darwin')]).toEqual([
    true,
    false,
    false,
  ]);
  watch.reset();
  expect(allowed()).toBe(false);
  await watch.calls.camera_pick();
  expect(allowed()).toBe(true);
  vi.setSystemTime(Date.now() + 121_000);
  expect(allowed()).toBe(false);
});
