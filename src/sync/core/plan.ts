import { isEdited, merge } from './merge.js';
import { kindOf, sameMarks, type Item, type Marks, type Rec } from './records.js';

export interface Taken {
  /** What this computer should have from now on. Null: the record is removed here. */
  value: Rec | null;
  /** The new base: what the head has. */
  base: Marks | null;
  copy?: Rec;
  lost?: Rec;
}

export interface Plan {
  /** Records that are the same on both sides, with their new base. */
  agreed: Map<string, Marks | null>;
  /** Changed here only; null: removed here. */
  send: Map<string, Item | null>;
  /** Changed there, or on both sides. */
  take: Map<string, Taken>;
}

type Side = ReadonlyMap<string, Item>;

/**
 * Compares this computer's records with the head's and with the base, and decides what to send and what to take.
 * Records that are `unsure` are left alone, because their state here isn't known right now.
 */
export function plan(
  base: ReadonlyMap<string, Marks>,
  here: Side,
  there: Side,
  unsure: (key: string) => boolean = () => false,
): Plan {
  const result: Plan = { agreed: new Map(), send: new Map(), take: new Map() };
  for (const key of new Set([...base.keys(), ...here.keys(), ...there.keys()])) {
    if (unsure(key)) continue;
    const [before, mine, theirs] = [base.get(key), here.get(key), there.get(key)];
    if (sameMarks(mine?.marks, theirs?.marks)) {
      if (!sameMarks(before, theirs?.marks)) result.agreed.set(key, theirs?.marks ?? null);
      continue;
    }
    // A schedule that only ran on one side counts as unchanged there, so the other side can remove it.
    const isUnchanged = (side?: Item, otherSide?: Item) =>
      sameMarks(side?.marks, before) || (before && side && !otherSide && !isEdited(key, before, side.marks));
    if (isUnchanged(theirs, mine) || (mine && !theirs && !isUnchanged(mine))) {
      result.send.set(key, mine ?? null);
    } else if (mine && theirs && !sameMarks(mine.marks, before)) {
      result.take.set(key, { ...merge(key, before, mine, theirs), base: theirs.marks });
    } else {
      result.take.set(key, { value: theirs?.value ?? null, base: theirs?.marks ?? null });
    }
  }
  return result;
}

const MASS = 10;

/**
 * Of the removed records, those that may have disappeared by accident: at least ten of a kind, and half or more of
 * all that there were.
 */
export function massRemoved(
  removed: ReadonlyMap<string, unknown>,
  before: ReadonlyMap<string, unknown>,
): string[] {
  const byKind = new Map<string, string[]>();
  for (const key of removed.keys()) {
    const keys = byKind.get(kindOf(key));
    if (keys) keys.push(key);
    else byKind.set(kindOf(key), [key]);
  }
  return [...byKind].flatMap(([kind, keys]) => {
    if (keys.length < MASS) return [];
    const total = [...before.keys()].filter((key) => kindOf(key) === kind).length;
    return keys.length * 2 >= total ? keys : [];
  });
}
