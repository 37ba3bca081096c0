import { randomBytes } from 'node:crypto';
import { r2 } from '../core/moneycalc.js';

/**
 * Control characters, and characters that change the writing direction. Joiners are allowed, because some emoji need
 * them.
 */
const UNSEEN = /[\0-\b\v\f\x0e-\x1f\x7f\u202a-\u202e\u2066-\u2069]/g;
const ID = /^[a-z]{1,3}[0-9a-f]{8,16}$/;
export const DAY = /^\d{4}-\d\d-\d\d$/;
/** Latest time that is accepted, in milliseconds. */
export const LATEST = 9e15;

export function str(value: unknown, cap = 120): string {
  if (typeof value !== 'string' && !(typeof value === 'number' && Number.isFinite(value))) return '';
  return String(value).replace(UNSEEN, '').trim().slice(0, cap).trimEnd();
}

/**
 * Returns a number within the bounds, or the fallback if the value isn't a number. Null and an empty text count as 0.
 */
export function within<F>(value: unknown, low: number, high: number, fallback: F): number | F {
  const n = typeof value === 'object' && value !== null ? NaN : Number(value);
  return Number.isFinite(n) ? Math.min(high, Math.max(low, n)) : fallback;
}

export function whole(value: unknown, low: number, high: number, fallback: number): number {
  return Math.round(within(value, low, high, fallback));
}

export function amount(value: unknown, high = 1e8, fallback = 0, low = 0): number {
  return r2(within(value, low, high, fallback));
}

/** Returns null if the value is missing, null or an empty text. */
export function maybe(value: unknown, read: (value: unknown) => number | null): number | null {
  return value === undefined || value === null || value === '' ? null : read(value);
}

export function day(value: unknown): string | null {
  // If the seller types 12/31/26 into a date field, the browser returns the year 0026.
  return typeof value === 'string' && DAY.test(value) ? value.replace(/^00/, '20') : null;
}

export function oneOf<T extends string>(value: unknown, choices: readonly T[], fallback: T): T {
  return choices.includes(value as T) ? (value as T) : fallback;
}

/** Whether a value looks like the id of a record. The record needn't exist. */
export function isId(value: unknown): value is string {
  return typeof value === 'string' && ID.test(value);
}

export function newId(prefix: string): string {
  return prefix + randomBytes(6).toString('hex');
}

export function ownId(value: unknown, prefix: string): string {
  return isId(value) && value.startsWith(prefix) ? value : newId(prefix);
}
