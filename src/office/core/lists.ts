import { amount } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { OfficeState } from './state.js';

/** Names of the office's members that are lists of records. */
type Listed = {
  [K in keyof OfficeState]-?: NonNullable<OfficeState[K]> extends readonly object[] ? K : never;
}[keyof OfficeState];

interface OfficeList {
  /** Name of such a record in sync, which identifies records by their `uid`. */
  record: string;
  /** Word for one record when the owner is asked whether another office may replace this one: "12 results". */
  one: string;
  order: (a: Fields, b: Fields) => number;
}

const by = (name: string) => (a: Fields, b: Fields) => amount(a[name]) - amount(b[name]);

/**
 * Every list of the office needs a line here to compile. It makes the list sync, and the owner is asked before
 * the list is replaced.
 */
export const LISTS: Readonly<Record<Exclude<Listed, 'otherMonths'>, OfficeList>> = {
  inbox: { record: 'inbox', one: 'result', order: (a, b) => by('at')(b, a) },
  schedules: { record: 'schedule', one: 'schedule', order: by('created') },
};
