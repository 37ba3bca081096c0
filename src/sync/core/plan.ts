import { isWritten, merge } from './merge.js';
import { kindOf, sameMarks, type Item, type Marks, type Rec } from './records.js';

export interface Taken {
  /** What this computer should hold from now on; null: nothing. */
  value: Rec | null;
  /** What the head holds, and so the new base. */
  base: Marks | null;
  copy?: Rec;
  lost?: Rec;
}

export interface Plan {
  /** Both sides hold the same: the new base. */
  agreed: Map<string, Marks | null>;
  /** Changed here only; null: removed here. */
  send: Map<string, Item | null>;
  /** Changed there, or on both sides. */
  take: Map<string, Taken>;
}

type Side = ReadonlyMap<string, Item>;

/**
 * Compares this computer, the head and what they last had in common. `unsure` names records whose state here
 * can't be told just now: they are left alone.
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
    // What only ran there was removed all the same.
    const isAsBefore = (one?: Item, other?: Item) =>
      sameMarks(one?.marks, before) || (before && one && !other && !isWritten(key, before, one.marks));
    if (isAsBefore(theirs, mine) || (mine && !theirs && !isAsBefore(mine))) {
      result.send.set(key, mine ?? null);
    } else if (mine && theirs && !sameMarks(mine.marks, before)) {
      result.take.set(key, { ...merge(key, before, mine, theirs), base: theirs.marks });
    } else {
      result.take.set(key, { value: theirs?.value ?? null, base: theirs?.marks ?? null });
    }
  }
  return result;
}

const FEW = 10;

/** Of removed records those that would all disappear at once: half or more of their kind. */
export function massRemoved(
  removed: ReadonlyMap<string, unknown>,
  from: ReadonlyMap<string, unknown>,
): string[] {
  const gone = new Map<string, string[]>();
  for (const key of removed.keys()) {
    const keys = gone.get(kindOf(key));
    if (keys) keys.push(key);
    else gone.set(kindOf(key), [key]);
  }
  return [...gone].flatMap(([kind, keys]) => {
    if (keys.length < FEW) return [];
    const all = [...from.keys()].filter((key) => kindOf(key) === kind).length;
    return keys.length * 2 >= all ? keys : [];
  });
}
