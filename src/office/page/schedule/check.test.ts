import { beforeEach, expect, test, vi } from 'vitest';
import type { InboxItem, Schedule } from '../../core/state.js';
import { provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';

vi.useFakeTimers({ now: new Date(2026, 11, 21, 15) });
const back = fakeBack();
const started: string[] = [];
let prompt: string | undefined;
const { S } = await import('../state/office.js');
const { checkSchedules, runNow } = await import('./check.js');
let problem = '';
const notes: string[] = [];
provide({
  note: (message) => void notes.push(message),
  whyNotWork: () => problem,
  working: () => {},
  assign: (_id, task, _files, extra) => {
    started.push(task);
    prompt = extra?.prompt;
    return 'started';
  },
});

const schedule = (task: string, more: Partial<Schedule> = {}): Schedule => ({
  uid: task,
  agent: '01',
  task,
  freq: 'daily',
  time: '09:00',
  dow: '1',
  created: 0,
  lastRun: 0,
  ...more,
});

beforeEach(() => {
  started.length = 0;
  back.emit('sync.onStatus', { on: false });
});

test('a due schedule starts once', () => {
  S.schedules = [
    schedule('due'),
    schedule('paused', { paused: true }),
    schedule('restored', { restored: true }),
    schedule('later', { time: '16:00' }),
  ];
  checkSchedules();
  checkSchedules();
  expect(started).toEqual(['due']);
});

test('when the clock is changed, a schedule neither runs twice on a day nor skips the next day', () => {
  S.schedules = [schedule('daily')];
  const days = [
    [2026, 11, 21, 1],
    [2019, 4, 3, 0],
    [2026, 11, 21, 0],
    [2040, 0, 15, 1],
    [2026, 11, 21, 0],
    [2026, 11, 20, 0],
    [2026, 11, 22, 1],
    [2026, 11, 23, 1],
  ] as const;
  for (const [year, month, day, runs] of days) {
    started.length = 0;
    vi.setSystemTime(new Date(year, month, day, 15));
    checkSchedules();
    vi.advanceTimersByTime(60_000);
    checkSchedules();
    expect([year, day, started.length]).toEqual([year, day, runs]);
  }
  vi.setSystemTime(new Date(2026, 11, 21, 15));
});

test('a repeated task gets its last three results, without the notes to the owner', () => {
  const result = (text: string, more = {}) =>
    ({ uid: text, id: '01', task: 'Post', files: [], at: 1, status: 'new', text, ...more }) as InboxItem;
  S.schedules = [schedule('Post')];
  S.inbox = [];
  checkSchedules();
  expect(prompt).toBeUndefined();

  const results = ['Tuesday\n\nFor you:\nnotes', 'Monday', 'Sunday', 'Saturday'].map((text) => result(text));
  S.inbox = [result('failed', { error: true }), result('other', { task: 'Plan' }), ...results];
  runNow(schedule('Post'));
  expect(prompt).toMatch(/^Post\n[^]*Tuesday[^]*Monday[^]*Sunday/);
  expect(prompt).not.toMatch(/notes|failed|other\n|Saturday/);
  S.inbox = [];
});

test('with sync on, a schedule runs on one computer only', () => {
  S.schedules = [schedule('mine', { host: 'here' }), schedule('theirs', { host: 'there' }), schedule('new')];
  back.emit('sync.onStatus', { on: true, host: 'here' });
  checkSchedules();
  expect(started).toEqual(['mine']);
  expect(S.schedules[2]!.host).toBeUndefined();

  back.emit('sync.onStatus', { on: true, host: 'here', last: 1 });
  checkSchedules();
  expect(started).toEqual(['mine', 'new']);
  expect(S.schedules[2]!.host).toBe('here');
});

test('a double click on "Run now" starts one task', () => {
  const plan = schedule('plan');
  runNow(plan);
  runNow(plan);
  vi.advanceTimersByTime(2000);
  runNow(plan);
  expect(started).toEqual(['plan', 'plan']);

  problem = 'Monthly limit of $20 reached.';
  const refused = schedule('refused');
  runNow(refused);
  expect([notes.at(-1), refused.lastRun]).toEqual([problem, 0]);
  problem = '';

  runNow(schedule('under a clock that ran ahead', { lastRun: Date.now() + 864e5 }));
  expect(started).toHaveLength(3);
});
