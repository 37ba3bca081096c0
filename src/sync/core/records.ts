import { SYNCED } from '../../base/core/data_file.js';
import type { Json } from '../../base/core/result.js';

/*
 * The words of sync. docs/sync.md has the whole story.
 *
 * record  Everything that syncs is one: a key and a few fields, such as an order or a file.
 * store   The records of one kind of data: office, shop, uses (which models use which Library photos) or files.
 * head    The list of all records on the server. Every change replaces it by a new version.
 * base    The version of each record that this computer and the head last had in common.
 * here    On this computer. The opposite is `there`: in the head, and so on the other computers.
 * pass    One exchange with the server. There is one every minute.
 * room    Everything that the server keeps for one sync code.
 * blob    One encrypted part of a room: a pack of records, or a piece of a file.
 */

/** A record's fields by their names. */
export type Rec = Record<string, Json>;

/** Each field's value in a form that is quick to compare: a short value itself, or the fingerprint of a long one. */
export type Marks = Record<string, string>;

export interface Item {
  value: Rec;
  marks: Marks;
}

export const STORES = [...SYNCED, 'files'] as const;
export type Store = (typeof STORES)[number];

/** New values for some records. Null: the record is removed. */
export type Changes<T = Rec> = Map<string, T | null>;

const SHORT = 60;
/**
 * Fields that travel with a record, but don't count when records are compared. An agent's limit and AI service, for
 * example, differ between computers, and only a new computer starts with those of the others.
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
