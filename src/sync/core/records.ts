import { SYNCED } from '../../base/core/data_file.js';
import type { Json } from '../../base/core/result.js';

/** Everything that syncs is a record: a key and a few fields. */
export type Rec = Record<string, Json>;

/** What stands for each field's value in a comparison: short values themselves, long ones a fingerprint. */
export type Marks = Record<string, string>;

export interface Item {
  value: Rec;
  marks: Marks;
}

export const STORES = [...SYNCED, 'files'] as const;
export type Store = (typeof STORES)[number];

/** New values for some records; null: the record goes. */
export type Changes<T = Rec> = Map<string, T | null>;

const SHORT = 60;
/**
 * They tell the owner something, but not whether a record is another one: an agent's limit and AI service (`AgentTerms`) stay
 * on each computer, and a new one begins with them.
 */
const UNCOMPARED = ['mtime', 'left', 'cameIn', 'budget', 'provider'];

export function item(value: Rec, digest: (text: string) => string): Item {
  const marks: Marks = {};
  for (const [field, content] of Object.entries(value)) {
    if (UNCOMPARED.includes(field) || content === undefined) continue;
    const text = canonical(content);
    marks[field] = text.length <= SHORT ? text : `#${digest(text)}`;
  }
  return { value, marks };
}

export function sameMarks(a: Marks | undefined, b: Marks | undefined): boolean {
  if (!a || !b) return a === b;
  const fields = Object.keys(a);
  return fields.length === Object.keys(b).length && fields.every((field) => a[field] === b[field]);
}

/** JSON whose text doesn't depend on the order in which fields were written. */
export function canonical(value: Json): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join()}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const fields = Object.keys(value).filter((name) => value[name] !== undefined);
  return `{${fields
    .sort()
    .map((name) => `${JSON.stringify(name)}:${canonical(value[name]!)}`)
    .join()}}`;
}

/** The kind of a record is what its key begins with: `inbox/a1b2c3d4`. */
export function kindOf(key: string): string {
  return key.slice(0, key.indexOf('/'));
}
