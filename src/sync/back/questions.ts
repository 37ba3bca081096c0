import { MAX_INBOX } from '../../office/core/state.js';
import { massRemoved, type Plan } from '../core/plan.js';
import { kindOf, type Item, type Store } from '../core/records.js';
import { knownOtherwise } from '../core/shop_records.js';
import type { Memory } from './memory.js';

/** Where much was removed at once. */
type Side = 'there' | 'here';
export type Choice = 'accept' | 'keep' | 'remove' | 'restore';

interface Question {
  side: Side;
  /** How many, by the kind of record. */
  kinds: Record<string, number>;
}

/** Mass removals wait here for the owner's answer. */
export interface Questions {
  /** Takes removals out of a store's newest plan that the owner has to decide about. */
  hold(store: Store, plan: Plan, here: ReadonlyMap<string, Item>, there: ReadonlyMap<string, Item>): void;
  open(): Question | null;
  answer(choice: Choice, memory: Memory): boolean;
}

const ANSWERS: Record<Choice, { side: Side; goesOn: boolean }> = {
  accept: { side: 'there', goesOn: true },
  keep: { side: 'there', goesOn: false },
  remove: { side: 'here', goesOn: true },
  restore: { side: 'here', goesOn: false },
};

type Items = ReadonlyMap<string, Item>;

/** Removals without those that Pelmora made itself: doubles of orders, and results that went to the Inbox archive. */
function ofOwner(removed: string[], from: Items, others: Items): Map<string, null> {
  if (removed.length === 0) return new Map();
  const known = knownOtherwise(removed, from, others);
  const results = [...removed.map((key) => [key, from.get(key)] as const), ...others]
    .filter(([key]) => kindOf(key) === 'inbox')
    .toSorted(([, a], [, b]) => Number(b?.value.at) - Number(a?.value.at));
  const archived = new Set(results.slice(MAX_INBOX).map(([key]) => key));
  return new Map(removed.filter((key) => !known.has(key) && !archived.has(key)).map((key) => [key, null]));
}

export function openQuestions(): Questions {
  const held = { there: new Map<string, Store>(), here: new Map<string, Store>() };
  const agreed = { there: new Set<string>(), here: new Set<string>() };

  function sift(store: Store, side: Side, changes: Map<string, unknown>, keys: string[]): void {
    for (const key of keys) {
      if (agreed[side].has(key)) continue;
      changes.delete(key);
      held[side].set(key, store);
    }
  }

  return {
    hold(store, { take, send }, here, there) {
      for (const keys of Object.values(held))
        for (const [key, of] of keys) if (of === store) keys.delete(key);
      // Nobody can judge which uses of photos went; they follow their models.
      if (store === 'uses') return;
      const gone = [...take.keys()].filter((key) => take.get(key)!.value === null);
      sift(store, 'there', take, massRemoved(ofOwner(gone, here, there), here));
      const sent = [...send.keys()].filter((key) => send.get(key) === null);
      sift(store, 'here', send, massRemoved(ofOwner(sent, there, here), there));
    },
    open() {
      const side = held.there.size ? 'there' : 'here';
      if (!held[side].size) return null;
      const kinds: Record<string, number> = {};
      for (const key of held[side].keys()) kinds[kindOf(key)] = (kinds[kindOf(key)] ?? 0) + 1;
      return { side, kinds };
    },
    answer(choice, memory) {
      const { side, goesOn } = ANSWERS[choice];
      if (!held[side].size) return false;
      for (const [key, of] of held[side]) {
        if (goesOn) agreed[side].add(key);
        // It counts as changed on the side where it still is, and comes back.
        else memory.note({ [of]: new Map([[key, { kept: 'true' }]]) });
      }
      held[side].clear();
      memory.save();
      return true;
    },
  };
}
