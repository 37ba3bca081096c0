import { dayKey } from '../../base/core/dates.js';
import type { WeekRange } from '../core/channels.js';

const short = (date: Date) => date.toLocaleDateString('en-US', { month: 'short', day: 'numeric' });

/** The seven full days before today. */
export function lastWeek(now: Date): WeekRange {
  const day = (back: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - back);
  const [from, to] = [day(7), day(1)];
  return { from: dayKey(from), to: dayKey(to), fromText: short(from), toText: short(to) };
}
