import { dayKey } from '../../base/core/dates.js';
import { count, fields, list, text } from '../../base/core/read.js';
import { countsAt } from '../../base/core/spent.js';
import { cleanCap, type JobCount } from './jobs.js';
import { fin } from './values.js';

const TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/;
const MOST_DONE = 80;
const DAY_MS = 86_400_000;

/** A finished job. The title never contains a text by a buyer. */
export interface Done {
  at: number;
  title: string;
  /** The result of `jobKey`, so that later plans don't suggest the job again. */
  job?: string;
  /**
   * The text of an ordinary task, which is logged when a teammate gets it. If the task fails later, the Inbox has an
   * error with the same text.
   */
  task?: string;
  /**
   * The job was done outside the Business Manager. It isn't suggested again, but the weekly report doesn't count it.
   */
  elsewhere?: true;
}

/** The Business Manager's settings, which are saved with the office. */
export interface ManagerSettings extends JobCount {
  on: boolean;
  /** The morning plan's local time, HH:MM. */
  time: string;
  cap: number;
  /** The local date that `used` belongs to. */
  day: string;
  used: number;
  otherDays: { day: string; used: number }[];
  done: Done[];
}

/**
 * Whether a setting syncs with the owner's other computers, and whether it stays as it is when a backup is restored.
 * The backup may be somebody else's.
 */
const WHOSE: Record<keyof ManagerSettings, readonly ('sync' | 'stay')[]> = {
  on: ['sync'],
  time: ['sync'],
  cap: ['sync', 'stay'],
  day: ['stay'],
  used: ['stay'],
  otherDays: ['stay'],
  done: [],
};

export const managerSettingsThat = (what: 'sync' | 'stay') =>
  (Object.keys(WHOSE) as (keyof ManagerSettings)[]).filter((name) => WHOSE[name].includes(what));

export const isTime = (value: unknown): value is string => typeof value === 'string' && TIME.test(value);

/**
 * Reads the settings from the office, and repairs them there. Call this each time and don't keep the result, because
 * sync and backups replace the settings.
 */
export function settingsOf(office: { biz?: Record<string, unknown> }): ManagerSettings {
  const saved = (office.biz = fields(office.biz));
  const done = list(saved.done)
    .map(fields)
    .filter(({ at, title }) => typeof title === 'string' && Number.isFinite(at));
  const day = dayKey();
  const days = [saved, ...list(saved.otherDays)].map(fields).map((one) => ({
    day: text(one.day).slice(0, 10),
    used: count(fin(one.used)),
  }));
  const [today, ...otherDays] = countsAt('day', day, days, { day, used: 0 });
  return Object.assign(saved, {
    on: saved.on === true,
    time: isTime(saved.time) ? saved.time : '08:00',
    cap: cleanCap(saved.cap),
    ...today,
    otherDays,
    done: done.slice(-MOST_DONE) as unknown as Done[],
  });
}

export function logDone(settings: ManagerSettings, done: Omit<Done, 'at'>): void {
  const entry = { ...done, at: Date.now(), title: done.title.slice(0, 80) };
  settings.done = [...settings.done, entry].slice(-MOST_DONE);
}

export function doneSince(settings: ManagerSettings, days: number, now = Date.now()): Done[] {
  return settings.done.filter(({ at }) => at > now - days * DAY_MS);
}

/** The weekly report comes 15 minutes after the plan, but never on the next day. */
export function reportTime(plan: string): string {
  const [hour = 0, minute = 0] = plan.split(':').map(Number);
  const two = (n: number) => String(n).padStart(2, '0');
  return `${two(Math.min(23, hour + (minute >= 45 ? 1 : 0)))}:${two((minute + 15) % 60)}`;
}
