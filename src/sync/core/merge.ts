import type { Json } from '../../base/core/result.js';
import { kindOf, type Item, type Marks, type Rec } from './records.js';

/** Stock goes down on both computers at once: both changes count. */
const COUNTS: Record<string, string> = { spools: 'grams', parts: 'qty', packaging: 'qty' };
/** Of two times of the last run the later one is right. */
const LATEST: Record<string, string> = { schedule: 'lastRun' };
/** Where these differ, two versions of a result or a file are two of them. */
const CONTENT: Record<string, string[]> = { inbox: ['text', 'turns'], docs: ['parts'], photos: ['parts'] };

export interface Merged {
  value: Rec;
  /** This computer's version, where one record can't hold both. */
  copy?: Rec;
  /** Values of this computer that another one took the place of. */
  lost: Rec;
}

/** Puts together two versions of a record that changed on both sides since `base`. */
export function merge(key: string, base: Marks | undefined, here: Item, there: Item): Merged {
  const kind = kindOf(key);
  const both = (field: string) =>
    (here.marks[field] !== there.marks[field] || COUNTS[kind] === field) &&
    here.marks[field] !== base?.[field] &&
    there.marks[field] !== base?.[field];

  if (CONTENT[kind]?.some(both)) return { value: there.value, copy: here.value, lost: {} };

  const value: Rec = {};
  const lost: Rec = {};
  for (const field of new Set([...Object.keys(there.value), ...Object.keys(here.value)])) {
    const [mine, theirs] = [here.value[field], there.value[field]];
    let chosen = theirs;
    if (there.marks[field] === base?.[field]) chosen = mine;
    else if (both(field)) {
      const settled = settle(kind, field, base?.[field], mine, theirs);
      if (settled !== undefined) chosen = settled;
      // Which computer runs a schedule, and how a list is sorted, is nothing the owner wrote.
      else if (field !== 'host' && kind !== 'order' && mine !== undefined && mine !== null && mine !== '')
        lost[field] = mine;
    }
    if (chosen !== undefined) value[field] = chosen;
  }
  return { value, lost };
}

/** Both sides hold the same, but each took its own piece from the stock to get there. */
export function countedTwice(key: string, base: Marks | undefined, now: Marks | undefined): boolean {
  const field = COUNTS[kindOf(key)];
  return !!field && !!base && !!now && base[field] !== now[field];
}

function settle(
  kind: string,
  field: string,
  mark: string | undefined,
  mine: Json | undefined,
  theirs: Json | undefined,
): number | undefined {
  if (typeof mine !== 'number' || typeof theirs !== 'number') return undefined;
  if (LATEST[kind] === field) return Math.max(mine, theirs);
  const before = mark === undefined ? NaN : Number(mark);
  if (COUNTS[kind] !== field || Number.isNaN(before)) return undefined;
  return Math.round((theirs + mine - before) * 100) / 100;
}
