import { fullDay, shortDay } from '../../base/core/dates.js';
import { printTime } from '../../printer/core/words.js';

const midnight = (day: string): number => new Date(`${day.slice(0, 10)}T00:00`).getTime();

/** "Dec 11, 2026" of "2026-12-11" */
export const when = (day: string): string => fullDay(midnight(day));
/** The same without the year that goes on now. */
export const shortWhen = (day: string): string => shortDay(midnight(day));

/** "1 h 30 min" */
export const hm = (hours: number): string => (hours > 0 ? printTime(hours * 3600) : '0 min');

/** "1 order", "2 orders" */
export const count = (n: number, one: string): string =>
  `${n.toLocaleString('en-US')} ${one}${n === 1 ? '' : 's'}`;

/** The last digits tell orders apart; the first ones are the same for months. */
export function shortRef(ref: string): string {
  if (!ref) return 'No number';
  const letters = [...ref];
  return letters.length > 8 ? `#…${letters.slice(-6).join('')}` : `#${ref}`;
}

/** Fees and prices aren't kept with each order, so that a recipe typed in later reaches the earlier ones too. */
export const FOR_ALL_SALES = "It counts for all sales, past ones too. Save your accountant's file first.";
