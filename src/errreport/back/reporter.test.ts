import { beforeEach, expect, test } from 'vitest';
import { PlainError } from '../../base/core/plain_error.js';
import type { ErrorReport } from '../core/report.js';
import { fromError } from '../core/report.js';
import { createReporter, type Reporter } from './reporter.js';

const env = { user: '', host: '', exact: [], known: new Set(['vault.js']) };
const MINUTE = 60_000;

let time: number;
let timers: { at: number; f: () => void }[];
let file: unknown;
let sent: ErrorReport[][];
let full: boolean;
let locked: boolean;
let unopened: boolean;
let answer: { status: number; retryAfter?: number };
let reporter: Reporter;

beforeEach(() => {
  time = Date.UTC(2026, 4, 1, 10);
  timers = [];
  file = { on: true };
  sent = [];
  full = locked = unopened = false;
  answer = { status: 204 };
  reporter = createReporter(() => env, {
    now: () => time,
    later: (f, ms) => void timers.push({ at: time + ms, f }),
  });
});

const start = () =>
  reporter.start({
    data: {
      readJSON: <T>(_file: unknown, ...fallback: T[]) => {
        unopened = locked;
        if (!locked) return file as T;
        if (fallback.length === 0) throw new PlainError('The file is locked.');
        return fallback[0]!;
      },
      writeJSON(_file, value) {
        if (full || unopened) throw new Error('ENOSPC');
        file = structuredClone(value);
      },
      log() {},
    },
    post: async (reports) => {
      sent.push(reports);
      return answer;
    },
  });

const fail = (message = 'Took 12 ms', line = 20) => {
  const error = new Error(message);
  error.stack = `Error: x\n    at Vault.read (/x/vault.js:${line}:3)`;
  return reporter.add((e) => fromError('main', error, e));
};

async function pass(ms: number): Promise<void> {
  const end = time + ms;
  for (;;) {
    const next = timers.toSorted((a, b) => a.at - b.at)[0];
    if (!next || next.at > end) break;
    timers.splice(timers.indexOf(next), 1);
    time = next.at;
    next.f();
    for (let i = 0; i < 10; i++) await Promise.resolve();
  }
  time = end;
}

test('failures that differ only in their numbers are counted in one report', async () => {
  fail('Took 7 ms', 99);
  start();
  expect(fail()).toBe(true);
  await pass(2 * MINUTE);
  expect(sent).toEqual([
    [
      {
        sig: expect.stringMatching(/^[0-9a-f]{16}$/),
        area: 'main/vault',
        name: 'Error',
        message: 'Took 7 ms',
        stack: 'at Vault.read (vault.js:99:3)',
        count: 2,
      },
    ],
  ]);
  expect(file).toMatchObject({ pending: [], sent: [sent[0]![0]!.sig] });

  // The same failure is sent only once a day.
  fail();
  await pass(60 * MINUTE);
  expect(sent).toHaveLength(1);
  await pass(24 * 60 * MINUTE);
  expect(sent).toHaveLength(2);
});

test('while reports are off, nothing is kept or sent', async () => {
  start();
  fail();
  reporter.turn(false);
  expect(fail()).toBe(false);
  reporter.turn(true);
  expect(file).toMatchObject({ on: true, pending: [] });
  await pass(60 * MINUTE);
  expect(sent).toEqual([]);
});

test('at most twenty reports are sent a day', async () => {
  start();
  const word = (n: number) => String.fromCharCode(97 + n, 97 + n, 97 + n);
  for (let n = 0; n < 26; n++) fail(`Wrong ${word(n)}`);
  await pass(5 * 60 * MINUTE);
  expect(sent.flat()).toHaveLength(20);
  await pass(24 * 60 * MINUTE);
  expect(sent.flat()).toHaveLength(26);
});

test.each([
  [{ status: 429, retryAfter: 0 }, MINUTE],
  [{ status: 429, retryAfter: 100_000 }, 26 * 60 * MINUTE],
  [{ status: 500 }, 30 * MINUTE],
  [{ status: 0 }, 30 * MINUTE],
])('after the answer %o, the reports are sent again later', async (refusal, wait) => {
  start();
  fail();
  answer = refusal;
  expect(await reporter.send()).toMatchObject({ sent: 0, status: refusal.status });
  answer = { status: 204 };
  time += wait - 1;
  expect(await reporter.send()).toEqual({ ok: true, sent: 0, wait: true });
  time += 1;
  expect(await reporter.send()).toMatchObject({ sent: 1 });
});

test('after the clock was set back, no timer is so long that Node would fire it at once', async () => {
  start();
  fail();
  answer = { status: 0 };
  await pass(MINUTE);
  time -= 365 * 24 * 60 * MINUTE;
  timers = [];
  await reporter.send();
  expect(timers.filter(({ at }) => at - time >= 2 ** 31)).toEqual([]);
});

test('a failure during a request is kept, and an endless loop of failures is cut off', async () => {
  start();
  fail();
  const sending = reporter.send();
  fail();
  await sending;
  expect(file).toMatchObject({ pending: [{ count: 1 }] });
  let kept = 0;
  for (let i = 0; i < 500; i++) if (fail()) kept++;
  expect(kept).toBe(198);
});

test("the owner's choice is saved as soon as a full disk has space again", async () => {
  start();
  full = true;
  reporter.turn(false);
  await pass(3 * MINUTE);
  expect(file).toEqual({ on: true });
  full = false;
  await pass(MINUTE);
  expect(file).toMatchObject({ on: false });
});

test('reports that are turned off while the file is locked stay off after a restart', async () => {
  locked = true;
  start();
  reporter.turn(false);
  expect(reporter.unsaved()).toBe('The file is locked.');
  locked = false;
  await pass(MINUTE);
  expect(file).toMatchObject({ on: false });
  expect(reporter.unsaved()).toBe('');
});
