import { isRecord, type Fields } from './result.js';

/** These functions read JSON that came from outside. A value of another type gives an empty result. */
export function fields(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

export function list(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** Returns a number, also if it is written as text. Anything else gives NaN. */
export function number(value: unknown): number {
  return typeof value === 'number' || typeof value === 'string' ? Number(value) : NaN;
}

/** Returns a whole number of things, at least 0. */
export function count(value: unknown): number {
  return typeof value === 'number' && value > 0 && Number.isFinite(value) ? Math.round(value) : 0;
}

/** Returns an amount of money or the like. Anything but a number above 0 gives 0. */
export function amount(value: unknown): number {
  return typeof value === 'number' && value > 0 && Number.isFinite(value) ? value : 0;
}

/**
 * Returns a cleaned record without the fields that are undefined. Optional fields have to be named too, or it doesn't
 * compile: the data of a forgotten one would be gone at the next start.
 */
export function everyField<T extends object>(record: NoInfer<{ [K in keyof Required<T>]: T[K] }>): T {
  const clean: Partial<T> = {};
  // Object.fromEntries() would take three times as long, which owners of large shops would notice.
  for (const key in record) if (record[key] !== undefined) clean[key] = record[key];
  return clean as T;
}
