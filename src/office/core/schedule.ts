import { dayKey } from '../../base/core/dates.js';
import { countsAt } from '../../base/core/spent.js';
import type { Schedule } from './state.js';

export const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const;

/** Formats a time like "09:00" as the owner's system does: "9:00 AM". */
export function fmtTime(time: string): string {
  const [hour, minute] = time.split(':').map(Number);
  return new Date(2000, 0, 1, hour, minute).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' });
}

interface Frequency {
  choice: string;
  text: (dow: string) => string;
  isOn: (date: Date, dow: string) => boolean;
}

export const FREQUENCIES: Readonly<Record<Schedule['freq'], Frequency>> = {
  daily: { choice: 'Every day at…', text: () => 'Every day', isOn: () => true },
  weekdays: {
    choice: 'Weekdays at…',
    text: () => 'Weekdays',
    isOn: (date) => date.getDay() > 0 && date.getDay() < 6,
  },
  weekly: {
    choice: 'Every week on…',
    text: (dow) => `Every ${DAYS[Number(dow)]}`,
    isOn: (date, dow) => String(date.getDay()) === String(dow),
  },
};
/** Unknown frequencies, synced from a newer Pelmora, count as weekly. */
const frequency = (freq: Schedule['freq']): Frequency => FREQUENCIES[freq] ?? FREQUENCIES.weekly;

export function whenText({ freq, dow, time }: Pick<Schedule, 'freq' | 'dow' | 'time'>): string {
  return `${frequency(freq).text(dow)} at ${fmtTime(time)}`;
}

/**
 * Whether the schedule has started within the last second, so that a double click on "Run now" starts it once.
 * `Math.abs` is for a clock that was set back.
 */
export const justRan = ({ lastRun }: Pick<Schedule, 'lastRun'>): boolean =>
  Math.abs(Date.now() - lastRun) < 1000;

type Times = Pick<Schedule, 'freq' | 'dow' | 'time'>;

/** The latest moment, at or before `now`, at which the schedule was due. */
export function lastDue({ freq, dow, time }: Times, now: Date): Date | undefined {
  const [hour = NaN, minute = NaN] = time.split(':').map(Number);
  for (let back = 0; back <= 7; back++) {
    const due = new Date(now.getFullYear(), now.getMonth(), now.getDate() - back, hour, minute);
    if (frequency(freq).isOn(due, dow) && due <= now) return due;
  }
  return undefined;
}

/**
 * The days on which the schedule has run by itself lately. The first entry is always today, and its `ran` says
 * whether the schedule ran.
 */
function runDays({ ranOn, ranBefore = [], created }: Schedule, today: string) {
  // If the clock was set back to a day before the schedule was made, the schedule counts as one that ran on the
  // day it was made. countsAt() then treats today as a day on which it ran.
  const last = ranOn ?? (dayKey(created) > today ? dayKey(created) : '');
  const days = [last, ...ranBefore].map((day) => ({ day, ran: true }));
  return countsAt('day', today, days, { day: today, ran: false });
}

export function noteRun(schedule: Schedule, now: Date): void {
  const [today, ...others] = runDays(schedule, dayKey(now));
  schedule.ranOn = today.day;
  schedule.ranBefore = others.map(({ day }) => day);
}

/**
 * If the clock was set back, today counts as a day on which the schedule ran. That has to be stored, or every
 * later day would count too, and the schedule would never run again. Returns true if the office has to be
 * saved.
 */
export function noteClock(schedule: Schedule, now: Date): boolean {
  const today = dayKey(now);
  if (schedule.ranOn === today || !runDays(schedule, today)[0].ran) return false;
  noteRun(schedule, now);
  return true;
}

/** Whether the schedule has to run now. A run that was missed on an earlier day is skipped. */
export function isDue(schedule: Schedule, now: Date): boolean {
  const due = lastDue(schedule, now);
  if (!due || due.toDateString() !== now.toDateString()) return false;
  // Somebody who travels west has the same hour twice in one day, and the schedule must run only once.
  if (runDays(schedule, dayKey(now))[0].ran) return false;
  const last = schedule.lastRun || schedule.created;
  // `last` may lie in the future, if the clock was ahead when it was stored. The schedule must not wait for
  // that day.
  const ahead = last > now.getTime() && dayKey(last) !== dayKey(now);
  return ahead || due.getTime() > last;
}

/**
 * Merges schedules that an office should have only once, such as the weekly report, into one with a fixed
 * `uid`. Earlier versions may have made one on each computer, or restored another from a backup, and all of
 * them would run.
 */
export function oneOf(uid: string, schedules: Schedule[], matches: (one: Schedule) => boolean): Schedule[] {
  const all = schedules.filter(matches);
  const [first] = all;
  if (!first || (all.length === 1 && first.uid === uid)) return schedules;
  const named = (one: Schedule) => Number(one.uid === uid);
  const isWaiting = (one: Schedule) => Number(one.restored === true);
  // All synced computers have to choose the same schedule. One that already runs comes before one from a
  // backup.
  const newest = all.toSorted(
    (a, b) =>
      isWaiting(a) - isWaiting(b) || b.created - a.created || named(b) - named(a) || (a.uid < b.uid ? -1 : 1),
  )[0]!;
  const lastRun = Math.max(...all.map((one) => one.lastRun));
  const ranOn =
    all
      .map((one) => one.ranOn ?? '')
      .sort()
      .at(-1) || undefined;
  const joined: Schedule = { ...newest, uid, lastRun, ranOn };
  return schedules.flatMap((one) => (one === first ? joined : all.includes(one) ? [] : one));
}

/**
 * Whether the schedule runs by itself: it isn't paused, and isn't waiting for the owner to allow it after a
 * backup was restored.
 */
export const runsByItself = ({ paused, restored }: Schedule): boolean => !paused && !restored;

export interface SyncView {
  on: boolean;
  /** This computer's id; empty until sync reports it. */
  host: string;
  /** The other computers' schedules have arrived, or there are none to wait for. */
  settled: boolean;
}

/** Whether the schedule belongs to another of the owner's computers, and must not run here. */
export function otherHost(schedule: Pick<Schedule, 'host'>, sync: SyncView): boolean {
  return sync.on && sync.host !== '' && !!schedule.host && schedule.host !== sync.host;
}
