import { amount } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { OfficeState } from './state.js';

/** The members of the office that are lists of records, but for the counts of other months. */
type Listed = {
  [K in keyof OfficeState]-?: NonNullable<OfficeState[K]> extends readonly object[] ? K : never;
}[keyof OfficeState];

interface OfficeList {
  /** What sync calls one of its records, which it knows by their `uid`. */
  record: string;
  /** What the owner calls one, when another office is to take this one's place. */
  one: string;
  order: (a: Fields, b: Fields) => number;
}

const by = (name: string) => (a: Fields, b: Fields) => amount(a[name]) - amount(b[name]);

/** A new list doesn't compile without its line, by which it syncs and isn't replaced unasked. */
export const LISTS: Readonly<Record<Exclude<Listed, 'otherMonths'>, OfficeList>> = {
  inbox: { record: 'inbox', one: 'result', order: (a, b) => by('at')(b, a) },
  schedules: { record: 'schedule', one: 'schedule', order: by('created') },
};
