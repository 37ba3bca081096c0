import { fields, number, text } from './read.js';
import { isRecord, type Fields } from './result.js';

/** How many months or days are kept: the clock's own, and those that it may have jumped from. */
const KEPT = 4;

/**
 * What was counted, by month or by day; `by` names the member that says which. First comes `now`, what the clock says,
 * then the others that it has shown lately. Whoever counts adds to all of them. So each holds what was spent since it
 * began, and a clock that was wrong for a while, or that travels, takes nothing out of any.
 */
export function countsAt<By extends string, Count extends Record<By, string>>(
  by: By,
  now: string,
  saved: readonly Count[],
  fresh: Count,
): [Count, ...Count[]] {
  const kept = saved.filter((one) => one[by] !== '');
  const [last] = kept;
  const known = kept.find((one) => one[by] === now);
  // Back in a time that isn't kept, what was counted last counts on. Later it doesn't: a clock that was once ahead holds
  // back no month that follows.
  const present =
    known ?? (last && wentBack(now, last[by]) ? { ...structuredClone(last), [by]: now } : fresh);
  return [present, ...kept.filter((one) => one[by] !== now).slice(0, KEPT - 1)];
}

/**
 * Whether the clock went back since. What counts on has to be written at once then: it would begin each later day or
 * month, too.
 */
export const wentBack = (now: string, last: unknown): boolean => now < text(last);

/** What two offices have counted: the higher of each number, since money once spent stays spent. */
export function joinedCounts(by: string, here: readonly unknown[], next: readonly unknown[]): Fields[] {
  const counts = new Map<string, Fields>();
  for (const one of [...here, ...next].map(fields)) {
    const when = text(one[by]);
    if (when) counts.set(when, higher(counts.get(when) ?? {}, one) as Fields);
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
