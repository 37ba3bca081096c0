import { fields, number, text } from './read.js';
import { isRecord, type Fields } from './result.js';

/** How many months or days are kept: the current one, and others that a wrong clock may have shown. */
const KEPT = 4;

/**
 * Returns the counters of what was spent per month or per day. `by` names the member that holds the month or day. The
 * first counter is for `now`, the date on the clock; the others are for dates that the clock showed before. Callers add
 * each amount to all of them. So every counter holds all that was spent since it began, and neither a wrong clock nor a
 * trip to another time zone can lower one.
 */
export function countsAt<By extends string, Count extends Record<By, string>>(
  by: By,
  now: string,
  saved: readonly Count[],
  fresh: Count,
): [Count, ...Count[]] {
  const kept = saved.filter((count) => count[by] !== '');
  const [last] = kept;
  const known = kept.find((count) => count[by] === now);
  // If the clock went back to a date without a counter, the last counter continues. If it went forward, a new one
  // begins. Otherwise a clock that was once ahead would use up the limits of later months.
  const present =
    known ?? (last && wentBack(now, last[by]) ? { ...structuredClone(last), [by]: now } : fresh);
  return [present, ...kept.filter((count) => count[by] !== now).slice(0, KEPT - 1)];
}

/**
 * Whether the clock shows an earlier date than the last counter. The counter that `countsAt` continues must then be
 * saved at once, or each following day or month would begin with the same amount again.
 */
export const wentBack = (now: string, last: unknown): boolean => now < text(last);

/** Merges the counters of two offices. The higher of each two numbers counts, because money once spent stays spent. */
export function joinedCounts(by: string, ours: readonly unknown[], theirs: readonly unknown[]): Fields[] {
  const counts = new Map<string, Fields>();
  for (const count of [...ours, ...theirs].map(fields)) {
    const when = text(count[by]);
    if (when) counts.set(when, higher(counts.get(when) ?? {}, count) as Fields);
  }
  return [...counts.values()];
}

function higher(a: unknown, b: unknown): unknown {
  if (typeof a === 'number') return Math.max(a, number(b) || 0);
  if (a !== undefined && !isRecord(a)) return a;
  const names = new Set([...Object.keys(fields(a)), ...Object.keys(fields(b))]);
  return Object.fromEntries(
    [...names].map((name) => [
      name,
      fields(a)[name] === undefined ? fields(b)[name] : higher(fields(a)[name], fields(b)[name]),
    ]),
  );
}
