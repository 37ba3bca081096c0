import { expect, test } from 'vitest';
import { isDue, lastDue, otherHost, whenText } from './schedule.js';
import type { Schedule } from './state.js';

/** A time in the week that starts on Monday, December 14, 2026. */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 11, 13 + day, hour, minute);
const [SUN, MON, FRI, SAT] = [0, 1, 5, 6];

const schedule = (more: Partial<Schedule>): Schedule => ({
  uid: 's1',
  agent: '01',
  task: 't',
  freq: 'daily',
  time: '09:00',
  dow: '1',
  created: at(SUN, 0).getTime() - 30 * 864e5,
  lastRun: 0,
  ...more,
});

test.each<[string, Partial<Schedule>, Date, boolean]>([
  ['late the same day', {}, at(MON, 17), true],
  ['before its time', {}, at(MON, 8), false],
  ['once a day', { lastRun: at(MON, 9).getTime() }, at(MON, 17), false],
  ['again the next day', { lastRun: at(MON, 17).getTime() }, at(2, 9), true],
  ['made after the time', { created: at(MON, 10).getTime() }, at(MON, 11), false],
  ['weekdays on Friday', { freq: 'weekdays' }, at(FRI, 9), true],
  ["Friday's, seen on Saturday", { freq: 'weekdays' }, at(SAT, 10), false],
  ['weekly on Sunday', { freq: 'weekly', dow: '0' }, at(SUN, 9), true],
  ['weekly on Monday', { freq: 'weekly', dow: '0' }, at(MON, 9), false],
  ['after a clock that ran a month ahead', { lastRun: at(30, 9).getTime() }, at(MON, 9), true],
  ['after a clock that ran an hour ahead', { lastRun: at(MON, 10).getTime() }, at(MON, 9, 30), false],
  ['a time that is none', { time: 'soon' }, at(MON, 12), false],
])('%s', (_name, more, now, due) => {
  expect(isDue(schedule(more), now)).toBe(due);
});

test('lastDue() looks back a whole week for a weekly schedule', () => {
  const weekly = { freq: 'weekly', dow: '1', time: '09:00' } as const;
  expect(lastDue(weekly, at(MON, 8))).toEqual(at(MON - 7, 9));
});

test('says when it runs', () => {
  expect(whenText(schedule({ freq: 'weekly', dow: '0' }))).toMatch(/^Every Sunday at 0?9[:.]00/);
});

test.each([
  [true, 'me', 'other', true],
  [true, 'me', 'me', false],
  [true, '', 'other', false],
  [false, 'me', 'other', false],
  [true, 'me', undefined, false],
])('sync %s, here %j, schedule of %j: runs elsewhere %s', (on, here, host, elsewhere) => {
  expect(otherHost({ host }, { on, host: here, settled: true })).toBe(elsewhere);
});
