import { dayKey, monthKey } from './dates.js';
import { fields, number } from './read.js';
import { isRecord, type Fields } from './result.js';

/** The higher of each number in two records: money once spent stays spent. */
export function higher(a: unknown, b: unknown): unknown {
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

/** What two offices counted in this month, or today. `period` names the member that says when that was. */
export function higherOf(
  period: 'month' | 'day' | 'date',
  here: unknown,
  next: unknown,
  counted?: readonly string[],
): Fields {
  const now = period === 'month' ? monthKey() : dayKey();
  const records = [here, next]
    .map(fields)
    .filter((one) => one[period] === now)
    .map((one) => (counted ? Object.fromEntries(counted.map((name) => [name, one[name]])) : one));
  return { ...records.reduce((a, b) => higher(a, b) as Fields, {}), [period]: now };
}
