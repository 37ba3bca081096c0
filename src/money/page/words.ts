import { fullDay, shortDay } from '../../base/core/dates.js';
import { printTime } from '../../printer/core/words.js';

const midnight = (day: string): number => new Date(`${day.slice(0, 10)}T00:00`).getTime();

/** Formats "2026-12-11" as "Dec 11, 2026". */
export const fullDayOf = (day: string): string => fullDay(midnight(day));
/** Formats "2026-12-11" as "Dec 11". Adds the year if it isn't the current one. */
export const shortDayOf = (day: string): string => shortDay(midnight(day));

/** e.g. "1 h 30 min" */
export const duration = (hours: number): string => (hours > 0 ? printTime(hours * 3600) : '0 min');

/** e.g. "1 order" or "2 orders" */
export const count = (n: number, noun: string): string =>
  `${n.toLocaleString('en-US')} ${noun}${n === 1 ? '' : 's'}`;

/** Shortens a long order number to its last digits, because the first ones are the same for months. */
export function shortRef(ref: string): string {
  if (!ref) return 'No number';
  const letters = [...ref];
  return letters.length > 8 ? `#…${letters.slice(-6).join('')}` : `#${ref}`;
}

/**
 * A warning beside fees and prices: changing one also alters the profit of past orders. These don't store the prices of
 * their day, so that a recipe added later counts for them, too.
 */
export const FOR_ALL_SALES = "It counts for all sales, past ones too. Save your accountant's file first.";
