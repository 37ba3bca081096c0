import { dayKey } from '../../base/core/dates.js';
import { countsAt } from '../../base/core/spent.js';
import type { Schedule } from './state.js';

export const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const;

/** "09:00" as the owner's system writes it. */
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
/** A newer Pelmora may share others. */
const frequency = (freq: Schedule['freq']): Frequency => FREQUENCIES[freq] ?? FREQUENCIES.weekly;

export function whenText({ freq, dow, time }: Pick<Schedule, 'freq' | 'dow' | 'time'>): string {
  return `${frequency(freq).text(dow)} at ${fmtTime(time)}`;
}

/** Two clicks on Run now are one, whatever has been done to the clock since. */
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

/** The days on which the clock has started it lately; first today, when it has run or not. */
function runDays({ ranOn, ranBefore = [], created }: Schedule, today: string) {
  // A clock that went back behind the schedule's own beginning makes it no more due than one that it ran under.
  const last = ranOn ?? (dayKey(created) > today ? dayKey(created) : '');
  const days = [last, ...ranBefore].map((day) => ({ day, ran: true }));
  return countsAt('day', today, days, { day: today, ran: false });
}

/** Notes that it has run today. */
export function noteRun(schedule: Schedule, now: Date): void {
  const [today, ...others] = runDays(schedule, dayKey(now));
  schedule.ranOn = today.day;
  schedule.ranBefore = others.map(({ day }) => day);
}

/** When the clock went back, today counts as a day on which it ran. It has to be noted, or it would never run again. */
export function noteClock(schedule: Schedule, now: Date): boolean {
  const today = dayKey(now);
  if (schedule.ranOn === today || !runDays(schedule, today)[0].ran) return false;
  noteRun(schedule, now);
  return true;
}

/** Whether it has to run now. A time missed on an earlier day is not made up for. */
export function isDue(schedule: Schedule, now: Date): boolean {
  const due = lastDue(schedule, now);
  if (!due || due.toDateString() !== now.toDateString()) return false;
  // Whoever travels west has the same hour twice in a day.
  if (runDays(schedule, dayKey(now))[0].ran) return false;
  const last = schedule.lastRun || schedule.created;
  // Written under a clock that ran ahead: it must not keep the schedule waiting until that day has come.
  const ahead = last > now.getTime() && dayKey(last) !== dayKey(now);
  return ahead || due.getTime() > last;
}

/**
 * What an office has one of goes on as one schedule, by the name under which all synced computers know it. Offices of
 * earlier versions have several where each was made on a computer of its own, or came with a backup: all would run.
 */
export function oneOf(uid: string, schedules: Schedule[], isIt: (one: Schedule) => boolean): Schedule[] {
  const all = schedules.filter(isIt);
  const [first] = all;
  if (!first || (all.length === 1 && first.uid === uid)) return schedules;
  const named = (one: Schedule) => Number(one.uid === uid);
  const isWaiting = (one: Schedule) => Number(one.restored === true);
  // Each computer has to find the same one, and what runs goes on when a backup comes.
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

/** Not paused, nor waiting for its owner's yes because it came with a backup. */
export const runsByItself = ({ paused, restored }: Schedule): boolean => !paused && !restored;

/** What sync says about this computer. */
export interface SyncView {
  on: boolean;
  /** This computer's id; empty until sync reports it. */
  host: string;
  /** The other computer's schedules are here, or none are to come. */
  settled: boolean;
}

/** The schedule runs on the owner's other computer, never here. */
export function otherHost(schedule: Pick<Schedule, 'host'>, sync: SyncView): boolean {
  return sync.on && sync.host !== '' && !!schedule.host && schedule.host !== sync.host;
}
