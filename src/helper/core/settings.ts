import { isRecord } from '../../base/core/result.js';
import type { Values } from './plan_step.js';
import { has } from './tables.js';
import { numIn, PlanError } from './values.js';

/** A setting of a Library design, a 3D text or an exact part, as the AI is told about it. */
export interface Setting {
  key: string;
  label: string;
  now: string | number | boolean;
  /** The range of a number. For a text, `max` is the largest number of characters. */
  min?: number;
  max?: number;
  unit?: string;
  /** The allowed values, if only some are. */
  options?: readonly string[];
}

const COLOR = /^#[0-9a-f]{6}$/i;

/** Checks the new values. Returns them with a description for the owner. */
export function checkSettings(given: unknown, own: readonly Setting[]): { values: Values; text: string } {
  const wanted = isRecord(given) ? Object.keys(given) : [];
  if (!isRecord(given) || !wanted.length) throw new PlanError('Which setting should change?');
  const values: Values = {};
  const said = wanted.map((key) => {
    const setting = own.find((one) => one.key === key);
    if (!setting || !has(given, key)) throw new PlanError("That part doesn't have such a setting.");
    const value = (values[key] = checkValue(given[key], setting));
    const { label, unit } = setting;
    const words = typeof value === 'boolean' ? (value ? 'yes' : 'no') : value;
    return `${label}: ${COLOR.test(String(value)) ? 'another color' : words}${unit ? ` ${unit}` : ''}`;
  });
  return { values, text: said.join(', ') };
}

function checkValue(value: unknown, { label, now, min = -1e5, max = 1e5, options }: Setting) {
  if (typeof now === 'number') return numIn(value, min, max, label.toLowerCase());
  const fits =
    typeof now === 'boolean'
      ? typeof value === 'boolean'
      : typeof value === 'string' &&
        (options ? options.includes(value) : COLOR.test(now) ? COLOR.test(value) : value.length <= max);
  if (!fits && typeof value === 'string' && value.length > max)
    throw new PlanError(`The ${label.toLowerCase()} takes up to ${max} characters.`);
  if (!fits) throw new PlanError(`I can't set the ${label.toLowerCase()} to that.`);
  return value as string | boolean;
}
