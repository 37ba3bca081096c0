import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError, call } from '../../ai/back/api.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { OfficeApi } from '../../office/core/context.js';
import { PRINTERS_CHANGED, type PrinterView } from '../../printer/core/channels.js';
import { TIMING } from '../core/plan.js';
import { PH, PW } from '../core/precheck.js';
import type { Reason, Status } from '../core/verdict.js';
import { rng } from '../../vector/core/quantize.js';
import { watching } from '../back/api.js';
import { openWatch } from '../fixtures/open_watch.js';
import type { Shot } from './pictures.js';
import type { TargetView } from './state.js';

vi.mock('../../ai/back/api.js', async (real) => ({ ...(await real<object>()), call: vi.fn() }));
vi.mock('./camera.js', () => ({
  Busy: class extends Error {},
  closeWebcam: vi.fn(),
  grab: (target: TargetView) => grab(target.id),
}));

const MIN = 60_000;
const HOUR = 60 * MIN;
const START = new Date(2026, 11, 20, 22).getTime();
const JPEG = await sharp({ create: { width: 768, height: 576, channels: 3, background: 'teal' } })
  .jpeg()
  .toBuffer();

/** A camera: how bright its picture is, what the AI sees in it, and whether it is broken, each at a time of the night. */
interface Camera {
  id: string;
  name: string;
  gray(t: number): number;
  verdict(t: number): [Status, Reason, number];
  broken?(t: number): boolean;
}
/** A print that grows: the picture changes a little all the time. */
const growing = (t: number) => 90 + 4 * (Math.floor(t / MIN) % 8);
/** Nothing changes but the noise of a working camera. */
const steady = (t: number) => 90 + (Math.floor(t / 1000) % 3);
const fine = (): [Status, Reason, number] => ['ok', 'none', 0.95];
const camera = (i: number, name: string, more: Partial<Camera> = {}): Camera => ({
  id: `pr${String(i).padStart(12, '0')}`,
  name,
  gray: growing,
  verdict: fine,
  ...more,
});

let cameras: Camera[] = [];
let watch: ReturnType<typeof openWatch>;
/** How many more times the printer answers that it is busy. */
let busy = 0;
/** The Wi-Fi to the printers is gone until this time of the night. */
let offlineUntil = 0;
let offlineCode = 'TIMEOUT';
/** How many stops a printer without Developer mode has refused. Null for a printer that takes them. */
let refused: number | null = null;
const stops: string[] = [];
/** The prints that look failed to the record of prints. */
const failed = new Set<string>();
let printersChanged: (printers: PrinterView[]) => void;
/** The print that each printer is at; empty for none. */
let printOn = (id: string) => `${id} tonight`;
let printerState = 'Printing';
const night = () => Date.now() - START;
const find = (id: unknown) => cameras.find((one) => one.id === id)!;

async function grab(id: string): Promise<Shot> {
  if (!find(id)) throw new PlainError('gone');
  const { gray, broken } = find(id);
  const at = night();
  if (broken?.(at)) {
    await new Promise((done) => setTimeout(done, 45_000));
    throw new PlainError("The camera didn't send a picture.");
  }
  return {
    gray: () => new Uint8Array(PW * PH).fill(gray(at)),
    view: () => document.createElement('canvas'),
    // The bytes after the end of the JPEG tell the stand-in for the AI which camera it comes from.
    forAi: () => `data:image/jpeg;base64,${Buffer.concat([JPEG, Buffer.from(`#${id}`)]).toString('base64')}`,
    thumb: () => 'data:image/jpeg;base64,AAAA',
    done() {},
  };
}

const ai = vi.mocked(call);
const phone = vi.fn((..._sent: unknown[]) => Promise.resolve(true));

function printer(name: string, id: string, print?: unknown): unknown {
  if (name === 'looks_failed') return print ? failed.add(id) : failed.delete(id);
  if (id.startsWith('pr') && !find(id)) return { ok: false, code: 'GONE', error: 'not in your list' };
  if (night() < offlineUntil && ['status', 'stop_print'].includes(name))
    return {
      ok: false,
      code: offlineCode,
      error: 'The printer took too long to answer.',
      atWork: printOn(id) !== '',
    };
  switch (name) {
    case 'list':
      return {
        ok: true,
        printers: cameras.map((one) => ({ id: one.id, name: one.name, kind: 'octoprint', model: 'ender3' })),
      };
    case 'presets':
      return { ok: true, printers: [] };
    case 'status':
      return {
        ok: true,
        status: {
          printing: printOn(id) !== '' && !stops.includes(id),
          state: printerState,
          progress: 10,
          file: 'a.gcode',
          print: printOn(id) ? { id: printOn(id), own: true } : null,
        },
      };
    case 'stop_print':
      if (busy-- > 0)
        return { ok: false, code: 'BUSY', error: 'The printer is still answering the last request.' };
      if (refused !== null) return { ok: false, code: 'DEVELOPER', error: `No. ${refused++}` };
      if (print !== undefined && print !== printOn(id))
        return { ok: false, code: 'OTHER_PRINT', error: 'over' };
      stops.push(id);
      return { ok: true };
    default:
      throw new Error(name);
  }
}

beforeEach(async () => {
  vi.resetModules();
  document.body.replaceChildren();
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    now: START,
  });
  watch = openWatch();
  busy = 0;
  offlineUntil = 0;
  offlineCode = 'TIMEOUT';
  refused = null;
  printerState = 'Printing';
  printOn = (id) => `${id} tonight`;
  stops.length = 0;
  failed.clear();
  phone.mockClear();
  ai.mockReset().mockImplementation(async ({ attachments }) => {
    await new Promise((done) => setTimeout(done, 4000));
    const id = Buffer.from(attachments![0]!.data, 'base64').toString('latin1').split('#').at(-1);
    const [status, reason, confidence] = find(id).verdict(night());
    const text = JSON.stringify({ status, reason, confidence });
    return { text, inTok: 1000, outTok: 50, searches: 0 };
  });
  vi.stubGlobal('plm', {
    platform: 'win32',
    app: { info: () => Promise.resolve({ store: false }) },
    // This is the answer if the phone link is missing.
    phone: { list: () => Promise.resolve({ ok: false }), send: phone },
    z48: {
      on(channel: string, listener: typeof printersChanged) {
        if (channel === PRINTERS_CHANGED.channel) printersChanged = listener;
      },
      call: (channel: string, ...args: unknown[]) =>
        channel.startsWith('z48:printer:')
          ? Promise.resolve(printer(channel.slice(12), String(args[0]), args[1]))
          : watch.call(channel, ...args),
    },
  });
  vi.stubGlobal('PLM_AI', {
    limit: () => '',
    left: () => 20,
    pays: (call: () => unknown) => call(),
    model: () => 'claude-sonnet-5-5',
    rates: () => ({ in: 2, out: 10 }),
  });
});

async function begin(all: Camera[], more: object = {}) {
  cameras = all;
  const targets = Object.fromEntries(all.map(({ id }) => [id, { on: true, cam: 'printer', autoStop: true }]));
  await watch.calls.settings({ seen: true, targets: targets as never, ...more });
  const { own, run } = await import('./state.js');
  const KS = { anthropic: true };
  own.office = { KS, refreshKeys: () => Promise.resolve(KS) } as unknown as OfficeApi;
  await (await import('./start.js')).start();
  return { run };
}
/** Restarts the computer, so that everything is lost that only the page knew. */
function restart(): void {
  vi.clearAllTimers();
  vi.resetModules();
  document.body.replaceChildren();
}
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const state = async () => {
  const answer = await watch.calls.state();
  if (!answer.ok) throw new Error(answer.error);
  return answer;
};

/** Reads the headings and buttons of the first printer's tile. */
async function firstTile() {
  const { tile } = await import('./tile.js');
  const { targets } = await import('./state.js');
  const { draw } = await import('../../base/page/draw.js');
  return () => {
    const place = document.createElement('div');
    draw(place, tile(targets()[0]!));
    return [...place.querySelectorAll('h4, button')].map(({ textContent }) => textContent);
  };
}

test('eight hours of watching: only the failing print is stopped, and the checks cost what the rules say', async () => {
  const dry = (t: number) => t > 5 * HOUR && t < 5.5 * HOUR;
  const good = camera(1, 'Ruby');
  const failing = camera(2, 'Pearl', {
    verdict(t) {
      if (t < 3 * HOUR) return fine();
      if (t < 3.4 * HOUR) return ['warning', 'stringing', 0.7];
      // Not sure enough yet.
      return t < 3.6 * HOUR ? ['failed', 'spaghetti', 0.5] : ['failed', 'spaghetti', 0.9];
    },
  });
  const dark = camera(3, 'Olive', {
    gray: (t) => (t > HOUR ? 3 : growing(t)),
    verdict: (t) => (t > HOUR ? ['warning', 'camera_blocked', 0.9] : fine()),
  });
  const hanging = camera(4, 'Onyx', { broken: (t) => t > 2 * HOUR && t < 2.5 * HOUR });
  const answered = ai.getMockImplementation()!;
  ai.mockImplementation((request) =>
    dry(night()) ? Promise.reject(new ApiError('no credit', 429)) : answered(request),
  );
  busy = 6;
  const { run } = await begin([good, failing, dark, hanging]);

  await pass(3.6 * HOUR);
  expect(stops).toEqual([]);
  // At most three minutes to the next check, one to the second, and then the printer is busy for a while.
  await pass(5 * MIN);
  expect(stops).toEqual([failing.id]);
  // Two cameras that see nothing anymore, and the print that failed.
  const notices = [
    expect.stringMatching(/^Olive: There is no clear picture/),
    expect.stringMatching(/^Onyx: There is no clear picture/),
    'Pearl: Loose tangled strands of plastic ("spaghetti"). Pelmora stopped the print.',
  ];
  expect(watch.notices.map(({ body }) => body)).toEqual(notices);
  expect(phone).toHaveBeenCalledTimes(3);
  expect((await state()).history.slice(0, 2).map(({ kind }) => kind)).toEqual(['stopped', 'alert']);

  await pass(5.2 * HOUR - night());
  expect(run(good.id).aiErr).toContain('your credit is used up');
  await pass(6 * HOUR - night());
  expect(run(good.id).aiErr).toBe('');

  // The computer sleeps for an hour and a half. Then the watch goes on at once.
  vi.setSystemTime(Date.now() + 1.5 * HOUR);
  const before = ai.mock.calls.length;
  await pass(15_000);
  expect(ai.mock.calls.length - before).toBeGreaterThanOrEqual(2);
  await pass(8 * HOUR - night());
  // While the credit was used up, nobody could check Ruby, nor Onyx, whose camera works again.
  expect(stops).toEqual([failing.id]);
  expect(watch.notices.slice(notices.length).map(({ body }) => body)).toEqual([
    expect.stringMatching(/^Ruby: The AI doesn't answer/),
    expect.stringMatching(/^Onyx: The AI doesn't answer/),
  ]);

  const { spend } = await state();
  const asked = (id: string) =>
    ai.mock.calls.filter(([{ attachments }]) =>
      Buffer.from(attachments![0]!.data, 'base64').toString('latin1').endsWith(id),
    ).length;
  // Twenty checks an hour while the computer is awake, but only four if the picture stays dark.
  expect(asked(good.id)).toBeGreaterThan(6.5 * 18);
  expect(asked(good.id)).toBeLessThanOrEqual(6.5 * 20 + 1);
  expect(asked(dark.id)).toBeLessThanOrEqual(20 + 5.5 * 4 + 4);
  expect(asked(failing.id)).toBeLessThanOrEqual(3.7 * 20 + 2);
  expect(spend.cost).toBeCloseTo(spend.checks * 0.0025);
});

test('the daily limit pauses the checks with one notice, and raising it resumes them', async () => {
  const { run } = await begin([camera(1, 'Ruby')], { perDay: 10 });
  // It is still the same day.
  await pass(1.5 * HOUR);
  expect(ai).toHaveBeenCalledTimes(10);
  const { ST } = await import('./state.js');
  expect(ST.day.checks).toBe(10);
  expect(watch.notices.map(({ title }) => title)).toEqual(['Print watch paused for today']);
  expect(phone.mock.calls).toMatchObject([[null, {}, { notice: { title: 'Print watch paused for today' } }]]);
  expect(document.querySelector('#pwPause')?.textContent).toContain("Today's 10 AI checks are used up");
  expect(run(camera(1, '').id).capped).toBe(true);
  const { saveSettings } = await import('./loop.js');
  await saveSettings({ perDay: 11 });
  await pass(TIMING.frame + 10_000);
  expect(ai).toHaveBeenCalledTimes(11);
  expect(document.querySelector('#pwPause')?.textContent).toBe('');
  await pass(20 * MIN);
  expect(watch.notices.map(({ title }) => title)).toEqual(Array(2).fill('Print watch paused for today'));
});

test('an AI that fails after a limit is over is reported, too', async () => {
  await begin([camera(1, 'Ruby')], { perDay: 10 });
  await pass(1.5 * HOUR);
  phone.mockClear();
  ai.mockRejectedValue(new ApiError('Credit balance is too low', 400));
  await pass(50 * MIN);
  expect(phone.mock.calls).toMatchObject([
    [null, {}, { notice: { title: "Print watch can't check your print" } }],
  ]);
});

test('the owner gets a notice each time that a print can no longer be judged', async () => {
  const ruby = camera(1, 'Ruby');
  await begin([ruby]);
  for (const count of [1, 2]) {
    ruby.gray = () => 0;
    await pass(HOUR);
    expect(watch.notices).toHaveLength(count);
    ruby.gray = growing;
    await pass(10 * MIN);
  }
});

test("a printer that can't be reached is reported as that, not as a dark room", async () => {
  const ruby = camera(1, 'Ruby', { broken: (t) => t < offlineUntil });
  await begin([ruby]);
  await pass(10 * MIN);
  offlineUntil = HOUR;
  await pass(HOUR);
  expect(watch.notices.map(({ title }) => title)).toEqual(["Print watch can't reach your printer"]);
});

test('a paused print in the dark raises no notice when its printer misses a minute now and then', async () => {
  await begin([camera(1, 'Ruby', { gray: () => 0 })]);
  printerState = 'Paused';
  for (let i = 0; i < 12; i++) {
    await pass(9 * MIN);
    offlineUntil = night() + MIN;
    await pass(MIN);
  }
  expect(watch.notices).toEqual([]);
});

test("a printer that can't be reached after a restart of the computer is reported, too", async () => {
  const ruby = camera(1, 'Ruby', { broken: (t) => t < offlineUntil });
  await begin([ruby]);
  await pass(5 * MIN);
  restart();
  offlineUntil = 9 * HOUR;
  await begin([ruby]);
  await pass(HOUR);
  expect(watch.notices.map(({ title }) => title)).toEqual(["Print watch can't reach your printer"]);
});

test('keys that another program locked while the computer restarted are found later', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  await begin([ruby]);
  const { own } = await import('./state.js');
  const keys = own.office.KS;
  const held = START + 2 * MIN;
  Object.defineProperty(own.office, 'KS', { value: {}, writable: true });
  own.office.refreshKeys = () =>
    Promise.resolve(Date.now() < held ? {} : Object.assign(own.office, { KS: keys }).KS);
  await pass(10 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('closing Pelmora asks about printers that are printing, not about idle ones', async () => {
  const [ruby, pearl] = [camera(1, 'Ruby'), camera(2, 'Pearl')];
  printOn = (id) => (id === ruby.id ? 'tonight' : '');
  await begin([ruby, pearl]);
  await pass(MIN);
  expect(watching.prints).toBe(1);
  printOn = () => '';
  await pass(2 * MIN);
  expect(watching.prints).toBe(0);
});

test('a clock that is set back before the first picture doesn’t delay the watch', async () => {
  vi.setSystemTime(START + 2 * HOUR);
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9], broken: () => true });
  await begin([ruby]);
  await pass(MIN);
  vi.setSystemTime(Date.now() - 2 * HOUR);
  ruby.broken = undefined;
  await pass(6 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('printers that are switched on in quick succession are all watched', async () => {
  const [ruby, pearl, olive] = ['Ruby', 'Pearl', 'Olive'].map((name, i) => camera(i + 1, name));
  await begin([ruby!, pearl!, olive!]);
  const { targets } = await import('./state.js');
  const { toggle } = await import('./actions.js');
  for (const target of targets()) await toggle(target, false);
  const slow = watch.call;
  watch.call = async (...all) => {
    const answer = await slow(...all);
    await new Promise((done) => setTimeout(done, 300));
    return answer;
  };
  for (const name of ['Ruby', 'Pearl', 'Olive']) {
    void toggle(
      targets().find((target) => target.name === name)!,
      true,
    );
    await pass(200);
  }
  await pass(1000);
  expect(targets().map(({ cfg }) => cfg.on)).toEqual([true, true, true]);
  const { settings } = await state();
  expect(Object.values(settings.targets).map(({ on }) => on)).toEqual([true, true, true]);
});

test('a stop that a busy printer never takes is given up after half a minute, and the owner is told', async () => {
  busy = 1000;
  await begin([camera(1, 'Ruby', { verdict: () => ['failed', 'blob', 0.8] })]);
  await pass(2 * MIN);
  expect(stops).toEqual([]);
  expect((await state()).history[0]).toMatchObject({
    kind: 'stop_failed',
    error: 'The printer is still answering the last request.',
  });
  expect(watch.notices[0]!.body).toContain('Check the printer now.');
  // The owner hasn't looked yet, but isn't told again.
  const rows = (await state()).history.length;
  await pass(HOUR);
  expect((await state()).history.length).toBe(rows);
});

test.each(['TIMEOUT', 'EHOSTUNREACH'])(
  'a stop that the Wi-Fi swallowed (%s) is repeated until it reaches the printer',
  async (code) => {
    offlineCode = code;
    const ruby = camera(1, 'Ruby', {
      verdict: (t) => (t < 5 * MIN ? fine() : ['failed', 'spaghetti', 0.9]),
    });
    await begin([ruby]);
    await pass(4 * MIN);
    offlineUntil = 15 * MIN;
    await pass(10 * MIN);
    expect(stops).toEqual([]);
    expect(phone.mock.lastCall).toMatchObject([
      null,
      { item: { text: expect.stringContaining('keeps trying to stop the print') } },
      {},
    ]);
    await pass(2 * MIN);
    expect(stops).toEqual([ruby.id]);
    expect((await state()).history.map(({ kind }) => kind)).toEqual([
      'stopped',
      'stop_failed',
      'alert',
      'check',
    ]);
    expect(phone.mock.lastCall).toMatchObject([
      null,
      {},
      { notice: { body: expect.stringContaining('The print was stopped.') } },
    ]);
    await pass(HOUR);
    expect(stops).toEqual([ruby.id]);
  },
);

// After such a gap, the owner may have started the same file again. No status tells that from the print that failed.
test.each([
  ['sleep', ['ok', 'none', 0.9], 'over'],
  ['no Wi-Fi', ['ok', 'none', 0.9], 'over'],
  ['sleep', ['warning', 'camera_blocked', 0.9], 'open'],
  ['sleep', ['failed', 'spaghetti', 0.9], 'stopped'],
] as const)('after %s and a check that says %j, an old alert is %s', async (gap, verdict, then) => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const { run } = await begin([ruby]);
  const buttons = await firstTile();
  await pass(30_000);
  offlineUntil = HOUR;
  await pass(2 * MIN);
  const { alert } = run(ruby.id);
  expect(alert).toMatchObject({ stopped: false });

  ruby.verdict = () => [...verdict];
  if (gap === 'sleep') vi.setSystemTime(Date.now() + HOUR + MIN);
  else {
    ruby.broken = (t) => t < HOUR;
    await pass(HOUR + MIN - night());
  }
  await pass(40_000);
  expect(buttons().includes('Stop the print')).toBe(then === 'open');
  expect(stops).toEqual(then === 'stopped' ? [ruby.id] : []);
  await pass(HOUR);
  expect(stops).toEqual(then === 'stopped' ? [ruby.id] : []);

  // The question whether to stop the print was on the screen all the time.
  const { stopAlerted } = await import('./alerts.js');
  const { targets } = await import('./state.js');
  await stopAlerted(targets()[0]!, alert!);
  expect(stops).toEqual(then === 'over' ? [] : [ruby.id]);
});

test('a paused print is left to the owner, because it can go on with a new spool', async () => {
  printerState = 'Paused';
  await begin([camera(1, 'Ruby', { verdict: () => ['failed', 'nothing_printing', 0.9] })]);
  await pass(HOUR);
  expect(stops).toEqual([]);
  expect(watch.notices.map(({ body }) => body)).toEqual([expect.stringContaining('Check the printer now.')]);
});

test.each([
  ['fails on', ['failed', 'nothing_printing', 0.9], 1],
  ['is mended', ['ok', 'none', 0.9], 0],
] as const)('a print that was resumed after its alert and %s', async (_, verdict, stopped) => {
  printerState = 'Paused';
  const ruby = camera(1, 'Ruby', { gray: steady, verdict: () => ['failed', 'nothing_printing', 0.9] });
  await begin([ruby]);
  await pass(HOUR);
  printerState = 'Printing';
  // It heats up, and nothing comes out yet.
  await pass(2 * MIN);
  ruby.verdict = () => [...verdict];
  await pass(10 * MIN);
  expect(stops).toHaveLength(stopped);
  // A print that is stopped after all raises a second notice, because the owner may no longer be looking.
  expect(watch.notices).toHaveLength(1 + stopped);
});

test('the record of prints knows which ones look failed, until they look fine or the owner says so', async () => {
  const bad = (): [Status, Reason, number] => ['failed', 'spaghetti', 0.9];
  const [ruby, pearl, olive] = ['Ruby', 'Pearl', 'Olive'].map((name, i) =>
    camera(i + 1, name, { verdict: bad }),
  ) as [Camera, Camera, Camera];
  const cfg = { on: true, cam: 'printer', autoStop: false };
  await begin([ruby, pearl, olive], {
    targets: Object.fromEntries([ruby, pearl, olive].map(({ id }) => [id, cfg])),
  });
  await pass(5 * MIN);
  expect([...failed]).toEqual([ruby, pearl, olive].map(({ id }) => `${id} tonight`));
  ruby.verdict = fine;
  const { dismiss, falseAlarm } = await import('./alerts.js');
  const { run } = await import('./state.js');
  await falseAlarm(run(pearl.id).alert!.entry!, pearl.id);
  dismiss(olive.id);
  await pass(16 * MIN);
  expect([...failed]).toEqual([`${olive.id} tonight`]);
});

test('an unsure AI checks again soon, even if the picture stays the same', async () => {
  const ruby = camera(1, 'Ruby', {
    gray: steady,
    verdict: (t) => (t < 5 * MIN ? ['warning', 'other', 0.5] : ['failed', 'spaghetti', 0.9]),
  });
  await begin([ruby]);
  await pass(9 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('a stop that never reached the printer is dropped when auto-stop is switched off, and comes back with it', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const { run } = await begin([ruby]);
  const { askAutoStop } = await import('./actions.js');
  const { own, targets } = await import('./state.js');
  own.office.confirm = () => Promise.resolve(true);
  await pass(30_000);
  offlineUntil = 4 * MIN;
  await pass(3 * MIN);
  expect(run(ruby.id).alert).toMatchObject({ stopped: false });
  await askAutoStop(targets()[0]!, false);
  await pass(HOUR);
  expect(stops).toEqual([]);
  await askAutoStop(targets()[0]!, true);
  await pass(2 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('when auto-stop is switched on after an alert, a new check comes first, because the print may be fixed by now', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  await begin([ruby], { targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } } });
  await pass(10 * MIN);
  ruby.verdict = fine;
  const { askAutoStop } = await import('./actions.js');
  const { own, targets } = await import('./state.js');
  own.office.confirm = () => Promise.resolve(true);
  await askAutoStop(targets()[0]!, true);
  await pass(HOUR);
  expect(stops).toEqual([]);
  // The print is known to be fine by now. Switching auto-stop on again doesn't bring the alert back.
  await askAutoStop(targets()[0]!, true);
  const buttons = await firstTile();
  expect(buttons()).not.toContain('Stop the print');
});

test('switching auto-stop on also starts the watch, so that a failing print is stopped', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  // Auto-stop was still on when the watch was turned off.
  await begin([ruby], { targets: { [ruby.id]: { on: false, cam: 'printer', autoStop: true } } });
  const { askAutoStop } = await import('./actions.js');
  const { own, targets } = await import('./state.js');
  const { tile } = await import('./tile.js');
  const { draw } = await import('../../base/page/draw.js');
  const place = document.createElement('div');
  draw(place, tile(targets()[0]!));
  expect(place.querySelector(':checked')).toBeNull();
  own.office.confirm = () => Promise.resolve(true);
  await askAutoStop(targets()[0]!, true);
  await pass(10 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test("the owner's stop reaches the printer, whatever the AI sees meanwhile", async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const { run } = await begin([ruby], {
    targets: { [ruby.id]: { on: true, cam: 'usb', autoStop: false } },
  });
  await pass(3 * MIN);
  ruby.verdict = fine;
  await pass(16 * MIN);
  offlineUntil = night() + 4 * MIN;
  const { stopAlerted } = await import('./alerts.js');
  const { targets } = await import('./state.js');
  await stopAlerted(targets()[0]!, run(ruby.id).alert!);
  await pass(6 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('a print that the owner called fine is stopped only if it fails after it looked fine to the AI, too', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const { run } = await begin([ruby]);
  await pass(30_000);
  offlineUntil = 4 * MIN;
  await pass(3 * MIN);
  const { falseAlarm } = await import('./alerts.js');
  await falseAlarm(run(ruby.id).alert!.entry!, ruby.id);
  const { askAutoStop } = await import('./actions.js');
  const { own, targets } = await import('./state.js');
  own.office.confirm = () => Promise.resolve(true);
  await askAutoStop(targets()[0]!, true);
  // The alert doesn't come back as soon as the owner has called it false.
  await pass(14 * MIN);
  expect(run(ruby.id).alert).toBe(null);
  await pass(HOUR);
  expect([stops, run(ruby.id).alert]).toMatchObject([[], { stopped: null }]);
  // For a moment, the printer can't say what it is doing.
  const print = printOn;
  [printerState, printOn] = ['Not connected to the printer', () => ''];
  await pass(2 * MIN);
  [printerState, printOn] = ['Printing', print];
  await pass(HOUR);
  expect(stops).toEqual([]);
  ruby.verdict = fine;
  await pass(16 * MIN);
  ruby.verdict = () => ['failed', 'detached', 0.9];
  await pass(5 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test("a print that the owner called fine isn't stopped after a pause, as for another color", async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const { run } = await begin([ruby], {
    targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } },
  });
  await pass(5 * MIN);
  const { falseAlarm } = await import('./alerts.js');
  await falseAlarm(run(ruby.id).alert!.entry!, ruby.id);
  await (await import('./loop.js')).setTarget(ruby.id, { autoStop: true });
  printerState = 'Paused';
  await pass(20 * MIN);
  printerState = 'Printing';
  await pass(HOUR);
  expect(stops).toEqual([]);
});

test('at 10 %, the plate may still be empty, because a small print is still heating up', async () => {
  const answered = ai.getMockImplementation()!;
  const ruby = camera(1, 'Ruby');
  ai.mockImplementation((request) => {
    const isFailure = request.task.includes('an empty plate is not "ok"');
    ruby.verdict = () => (isFailure ? ['failed', 'nothing_printing', 0.9] : fine());
    return answered(request);
  });
  const off = { targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } } };
  await begin([ruby], off);
  await pass(14 * MIN);
  expect(failed).toEqual(new Set());
  await pass(10 * MIN);
  expect(failed).toEqual(new Set([printOn(ruby.id)]));
  // A print that was knocked off the plate still counts as failed after a restart of the computer.
  restart();
  await begin([ruby], off);
  await pass(HOUR);
  expect(failed).toEqual(new Set([printOn(ruby.id)]));
  expect(watch.notices).toHaveLength(1);
});

test('a print is still watched while its printer can’t say what it is doing', async () => {
  const ruby = camera(1, 'Ruby');
  await begin([ruby]);
  await pass(10 * MIN);
  [printerState, printOn] = ['Not connected to the printer', () => ''];
  await pass(10 * MIN);
  expect(watching.prints).toBe(1);
  ruby.broken = () => true;
  await pass(HOUR);
  expect(watch.notices.map(({ title }) => title)).toEqual(["Print watch can't reach your printer"]);
});

test('what the owner says about a print holds after a restart of the computer, even if they say it only then', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const pearl = camera(2, 'Pearl', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const off = { on: true, cam: 'printer', autoStop: false };
  await begin([ruby, pearl], { targets: { [ruby.id]: off, [pearl.id]: off } });
  await pass(3 * MIN);
  const { falseAlarm } = await import('./alerts.js');
  const alertOf = async (id: string) =>
    (await state()).history.find(({ kind, target }) => kind === 'alert' && target === id)!.id;
  await falseAlarm(await alertOf(ruby.id), ruby.id);

  restart();
  await begin([ruby, pearl], { targets: { [ruby.id]: { ...off, autoStop: true }, [pearl.id]: off } });
  await pass(20_000);
  const again = await import('./alerts.js');
  await again.falseAlarm(await alertOf(pearl.id), pearl.id);
  await (await import('./loop.js')).setTarget(pearl.id, { autoStop: true });
  await pass(14 * MIN);
  expect(watch.notices).toHaveLength(2);
  await pass(HOUR);
  expect(stops).toEqual([]);
  printOn = (id) => `${id} next`;
  await pass(10 * MIN);
  expect(stops.sort()).toEqual([ruby.id, pearl.id]);
});

test('a failure that the owner knows of is rarely checked, but once it is fixed, the next one is reported as fast as ever', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  await begin([ruby], { targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } } });
  const { dismiss } = await import('./alerts.js');
  await pass(5 * MIN);
  for (const look of [() => {}, () => dismiss(ruby.id)]) {
    look();
    const before = ai.mock.calls.length;
    await pass(2 * HOUR);
    expect(ai.mock.calls.length - before).toBeLessThanOrEqual(9);
  }
  expect(watch.notices).toHaveLength(1);
  ruby.verdict = fine;
  await pass(16 * MIN);
  ruby.verdict = () => ['failed', 'detached', 0.9];
  await pass(5 * MIN);
  expect(watch.notices).toHaveLength(2);
});

test('an alert is on the screen again after a restart, until the owner has seen it', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const off = { targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } } };
  const banner = () => document.querySelector('#pwBanner b')?.textContent;
  await begin([ruby], off);
  await pass(10 * MIN);
  restart();
  await begin([ruby], off);
  await pass(HOUR);
  expect(banner()).toBe('Ruby: your print may have failed');
  expect(watch.notices).toHaveLength(1);
  const { dismiss } = await import('./alerts.js');
  dismiss(ruby.id);
  restart();
  await begin([ruby], off);
  expect(banner()).toBeUndefined();
});

test("one wrong check after a restart doesn't stop a print that was fixed since its alert", async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const set = (autoStop: boolean) => ({ targets: { [ruby.id]: { on: true, cam: 'printer', autoStop } } });
  await begin([ruby], set(false));
  await pass(5 * MIN);
  restart();
  let looks = 0;
  ruby.verdict = () => (looks++ ? fine() : ['failed', 'spaghetti', 0.9]);
  await begin([ruby], set(true));
  await pass(HOUR);
  expect(stops).toEqual([]);
});

test.each(['fine', 'paused', 'off', 'known'])(
  'one answer of the AI that is lost or unreadable raises no notice: a print that is %s',
  async (how) => {
    const lost = [
      () => Promise.reject(new ApiError('Overloaded', 529)),
      () => Promise.resolve({ text: 'Looks good!', inTok: 1000, outTok: 9, searches: 0 }),
    ];
    const ruby = camera(1, 'Ruby', { verdict: () => (how === 'known' ? ['failed', 'blob', 0.9] : fine()) });
    await begin([ruby], { targets: { [ruby.id]: { on: true, cam: 'usb', autoStop: false } } });
    await pass(10 * MIN);
    if (how === 'paused') printerState = 'Paused';
    if (how === 'off') offlineUntil = 8 * HOUR;
    ruby.gray = steady;
    await pass(20 * MIN);
    const count = watch.notices.length;
    for (const answer of lost) {
      ai.mockImplementationOnce(answer);
      // Somebody passes with a lamp, so that the picture changes.
      ruby.gray = () => 150;
      await pass(50_000);
      ruby.gray = steady;
      await pass(2 * HOUR);
    }
    expect(watch.notices).toHaveLength(count);
  },
);

test('a failing print is stopped soon after the AI was busy for half an hour', async () => {
  await begin([camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] })]);
  await pass(30_000);
  const answers = ai.getMockImplementation()!;
  ai.mockRejectedValue(new ApiError('Overloaded', 529));
  await pass(32 * MIN);
  ai.mockImplementation(answers);
  await pass(6 * MIN);
  expect(stops).toHaveLength(1);
});

test("a lamp that goes on and off all the time doesn't use up the checks", async () => {
  const ruby = camera(1, 'Ruby', {
    gray: (t) => (Math.floor(t / MIN) % 2 ? 150 : 40) + (Math.floor(t / 1000) % 3),
    verdict: (t) => (t < 31 * MIN ? fine() : ['failed', 'spaghetti', 0.9]),
  });
  await begin([ruby]);
  await pass(40 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test("a night full of unsure checks at one printer doesn't push the alert of another one out of the history", async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  const dim = camera(2, 'Pearl', { verdict: () => ['warning', 'other', 0.5] });
  const off = { on: true, cam: 'printer', autoStop: false };
  const settings = { targets: { [ruby.id]: off, [dim.id]: off } };
  await begin([ruby, dim], settings);
  await pass(8 * HOUR);
  restart();
  await begin([ruby, dim], settings);
  await pass(MIN);
  expect(document.querySelector('#pwBanner b')?.textContent).toBe('Ruby: your print may have failed');
  expect((await state()).history).toHaveLength(120);
});

test.each(['is off', 'is paused'])(
  'a printer that %s costs nothing, even if a webcam goes on watching it',
  async (how) => {
    const ruby = camera(1, 'Ruby');
    await begin([ruby], { targets: { [ruby.id]: { on: true, cam: 'usb', autoStop: false } } });
    await pass(10 * MIN);
    const before = ai.mock.calls.length;
    if (how === 'is off') offlineUntil = 8 * HOUR;
    else printerState = 'Paused';
    ruby.gray = steady;
    await pass(7 * HOUR);
    expect(ai.mock.calls.length - before).toBeLessThanOrEqual(2);
  },
);

test('a printer that refuses a stop is asked only once, and again when auto-stop is switched on anew', async () => {
  refused = 0;
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  await begin([ruby]);
  const { askAutoStop } = await import('./actions.js');
  const { own, targets } = await import('./state.js');
  own.office.confirm = () => Promise.resolve(true);
  await pass(HOUR);
  expect([refused, watch.notices.length]).toEqual([1, 1]);
  refused = null;
  await askAutoStop(targets()[0]!, false);
  await askAutoStop(targets()[0]!, true);
  await pass(5 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('an alert shows the new name of its printer, and disappears when the printer is removed', async () => {
  const ruby = camera(1, 'Ruby', { verdict: () => ['failed', 'spaghetti', 0.9] });
  await begin([ruby, camera(2, 'Pearl')], {
    targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } },
  });
  await pass(5 * MIN);
  const { ST } = await import('./state.js');
  printersChanged(ST.printers.map((one) => ({ ...one, name: one.name.replace('Ruby', 'Rubina') })));
  await pass(1000);
  expect(document.querySelector('#pwBanner')?.textContent).toContain('Rubina');
  cameras.shift();
  await pass(2 * MIN);
  expect(document.querySelector('#pwBanner')?.textContent).toBe('');
});

test('what was seen of one print never stops the next one', async () => {
  const bad = { until: 20 * MIN };
  const ruby = camera(1, 'Ruby', {
    verdict: (t) => (t < bad.until ? ['failed', 'spaghetti', 0.9] : fine()),
  });
  const { run } = await begin([ruby], {
    targets: { [ruby.id]: { on: true, cam: 'printer', autoStop: false } },
  });
  const { targets } = await import('./state.js');
  const buttons = await firstTile();
  await pass(10 * MIN);
  expect(buttons()).toContain('Stop the print');
  const { alert } = run(ruby.id);

  // The owner doesn't react, and the printer goes on to its next print.
  await pass(20 * MIN);
  printOn = (id) => `${id} morning`;
  await pass(2 * MIN);
  expect(buttons()).toContain('An earlier print may have failed');
  const banner = () => document.querySelector('#pwBanner b')?.textContent;
  expect(banner()).toBe('Ruby: an earlier print may have failed');
  printOn = () => '';
  await pass(2 * MIN);
  expect(banner()).toBe('Ruby: an earlier print may have failed');
  printOn = (id) => `${id} morning`;
  await pass(2 * MIN);
  expect(buttons()).not.toContain('Stop the print');
  const { stopNow } = await import('./actions.js');
  const { own } = await import('./state.js');
  own.office.confirm = () => Promise.resolve(true);
  await stopNow(targets()[0]!, alert!);
  expect(stops).toEqual([]);

  // Two bad checks don't confirm each other if the computer slept through the night in between.
  bad.until = Infinity;
  const { setTarget } = await import('./loop.js');
  await setTarget(ruby.id, { autoStop: true });
  while (run(ruby.id).seen.looks !== 'suspect') await pass(5000);
  vi.setSystemTime(Date.now() + 8 * HOUR);
  const before = ai.mock.calls.length;
  while (ai.mock.calls.length === before) await pass(5000);
  await pass(6000);
  expect(stops).toEqual([]);
  await pass(3 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test('a camera that hangs on the picture of a failed print never stops the next one, and the owner is told', async () => {
  const ruby = camera(1, 'Ruby', { gray: () => 100, verdict: () => ['failed', 'spaghetti', 0.9] });
  const { run } = await begin([ruby]);
  await pass(HOUR);
  const { step } = await import('./loop.js');
  const { targets } = await import('./state.js');
  const checkNow = async () => {
    const looked = step(targets()[0]!, true);
    await pass(5000);
    await looked;
  };
  await checkNow();
  expect([stops, ai.mock.calls.length]).toEqual([[], 2]);
  expect(run(ruby.id).camErr).toContain('same picture');
  expect(watch.notices.map(({ title }) => title)).toEqual(["Print watch can't see your print"]);

  // A check from before the print began says nothing about it, whatever lay on the plate.
  ruby.gray = growing;
  printOn = () => '';
  await pass(2 * MIN);
  await checkNow();
  const before = ai.mock.calls.length;
  printOn = () => 'next';
  while (ai.mock.calls.length === before) await pass(5000);
  await pass(6000);
  expect(stops).toEqual([]);
  await pass(3 * MIN);
  expect(stops).toEqual([ruby.id]);
});

test.each([1, 2, 3, 4, 5, 6])(
  'whatever happens in random night %i, prints that keep failing are stopped, and no fine one is',
  async (seed) => {
    const random = rng(seed);
    const dice = (sides: number) => Math.floor(random() * sides);
    let print = 0;
    let bad = false;
    let dark = false;
    let erred = false;
    const ruby = camera(1, 'Ruby', {
      verdict() {
        if (dark) return ['warning', 'camera_blocked', 0.9];
        // The AI is wrong now and then, but never twice in a row.
        erred = !erred && dice(5) === 0;
        if (bad !== erred) return ['failed', 'spaghetti', 0.9];
        return bad ? ['failed', 'other', 0.5] : fine();
      },
    });
    printOn = (id) => `${id} ${print}`;
    const log: string[] = [];
    const goOn = async (minutes: number) => {
      log.push(`${minutes} min`);
      await pass(minutes * MIN);
      expect(stops.length > 0 && !bad, `stopped a fine one: ${log.join(', ')}`).toBe(false);
    };
    const happenings: Record<string, () => unknown> = {
      async pause() {
        // As when the filament runs out. The owner comes, and fixes the print or doesn't.
        printerState = 'Paused';
        bad ||= dice(2) > 0;
        offlineUntil = 0;
        await goOn(2 + dice(30));
        if (stops.length === 0 && dice(2)) bad = false;
        printerState = 'Printing';
      },
      'no Wi-Fi': () => (offlineUntil = night() + dice(15) * MIN),
      sleep: () => vi.setSystemTime(Date.now() + dice(90) * MIN),
      light: () => (dark = !dark),
      failure: () => (bad = true),
    };

    await begin([ruby]);
    for (; print < 4; print++) {
      log.push('NEXT PRINT');
      stops.length = 0;
      bad = false;
      for (let i = 0; i < 5; i++) {
        const what = Object.keys(happenings)[dice(5)]!;
        log.push(what);
        await happenings[what]!();
        await goOn(1 + dice(8));
      }
      offlineUntil = 0;
      dark = false;
      await goOn(20);
      expect(stops.length, `missed or stopped twice: ${log.join(', ')}`).toBe(bad ? 1 : 0);
    }
  },
);
