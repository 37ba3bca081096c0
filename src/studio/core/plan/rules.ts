import { isRecord } from '../../../base/core/result.js';
import { asText, clamp, read } from '../values.js';

/** Functions that read the fields of an AI's plan. They never throw. */

const COLOR_NAMES = new Map(
  Object.entries({
    white: '#f7f7f5',
    'off-white': '#f2efe8',
    offwhite: '#f2efe8',
    cream: '#efe6d2',
    ivory: '#f3eedf',
    beige: '#d9ccb4',
    greige: '#c9c1b4',
    taupe: '#a39586',
    grey: '#9a9a9a',
    gray: '#9a9a9a',
    'light grey': '#cfcfcc',
    'light gray': '#cfcfcc',
    charcoal: '#3a3d40',
    black: '#1b1b1b',
    navy: '#1f3a5a',
    blue: '#3b6ea5',
    'light blue': '#a9c3cf',
    sage: '#9caf88',
    green: '#4f7a4a',
    'forest green': '#2f4f3a',
    olive: '#6b6b3a',
    teal: '#2a7a7a',
    terracotta: '#c2683e',
    rust: '#a0522d',
    red: '#9a2e2e',
    burgundy: '#6b1f2a',
    pink: '#e3b5b5',
    blush: '#e8c8c0',
    yellow: '#e8c65a',
    mustard: '#c99a2e',
    brown: '#6b4a32',
    walnut: '#5b4030',
    oak: '#b48a64',
    'light oak': '#d2b48f',
    'white oak': '#c9ab83',
    maple: '#d7b98c',
    cherry: '#7a3e26',
    espresso: '#3b2a20',
    'natural wood': '#b48a64',
    gold: '#c9a24a',
    brass: '#b8913a',
    silver: '#c0c0c0',
  }),
);
/** Longest first, so that "light oak" isn't taken for "oak". */
const BY_LENGTH = [...COLOR_NAMES].sort(([a], [b]) => b.length - a.length);

export function num<T = number>(value: unknown, low: number, high: number, otherwise: T): number | T {
  const n = read(value);
  return Number.isFinite(n) ? clamp({ min: low, max: high }, n) : otherwise;
}

export const word = (value: unknown): string =>
  asText(value)
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

export function oneOf<T extends string, D = undefined>(
  value: unknown,
  list: readonly T[],
  otherwise?: D,
): T | D {
  const wanted = word(asText(value).trim());
  const bare = (text: string) => text.replaceAll('_', '');
  return (
    list.find((one) => one === wanted) ?? list.find((one) => bare(one) === bare(wanted)) ?? (otherwise as D)
  );
}

export function str(value: unknown, max: number): string {
  return (
    asText(value)
      // eslint-disable-next-line no-control-regex
      .replace(/[\u0000-\u001f]/g, ' ')
      .trim()
      .slice(0, max)
  );
}

export function hex(value: unknown): string | undefined {
  const text = asText(value).trim().toLowerCase();
  const digits = /^#?([0-9a-f]{6}|[0-9a-f]{3})$/.exec(text)?.[1];
  if (digits) return `#${digits.length === 6 ? digits : digits.replace(/./g, '$&$&')}`;
  return COLOR_NAMES.get(text) ?? BY_LENGTH.find(([name]) => text.includes(name))?.[1];
}

/** Returns the first of the named fields that the record has. */
export function first(record: object, ...keys: string[]): unknown {
  const found = keys.find((key) => Object.hasOwn(record, key) && Reflect.get(record, key) != null);
  return found === undefined ? undefined : Reflect.get(record, found);
}

/** Maps the objects of a list. Leaves out those for which `make` returns undefined. */
export function eachOf<T>(value: unknown, make: (entry: Record<string, unknown>) => T | undefined): T[] {
  return (Array.isArray(value) ? value : []).flatMap((entry) => {
    const result = isRecord(entry) ? make(entry) : undefined;
    return result === undefined ? [] : [result];
  });
}

/** Writes a system prompt: who the AI is, what it answers, an example, and the rules. */
export function prompt(role: string, answer: string, example: object, rules: readonly string[]): string {
  return [role, answer, JSON.stringify(example), 'Rules:', ...rules.map((rule) => `- ${rule}`)].join('\n');
}

export interface PlanKind {
  system: string;
  /** Writes the AI's task from the form's values. */
  user: (values: Record<string, unknown>) => string;
  /** Throws if the answer contains no usable plan. */
  parse: (answer: unknown) => object;
}
