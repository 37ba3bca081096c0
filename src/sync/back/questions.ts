import { MAX_INBOX } from '../../office/core/state.js';
import { massRemoved, type Plan } from '../core/plan.js';
import { kindOf, type Item, type Store } from '../core/records.js';
import { ordersInBoth } from '../core/shop_records.js';
import type { Memory } from './memory.js';

/** Where many records were removed at once: on another computer, or on this one. */
type Side = 'there' | 'here';
export type Choice = 'accept' | 'keep' | 'remove' | 'restore';

interface Question {
  side: Side;
  /** How many were removed, by the kind of record. */
  kinds: Record<string, number>;
}

/** Mass removals wait here until the owner has confirmed them. */
export interface Questions {
  /** Takes mass removals out of a store's newest plan, until the owner has decided about them. */
  hold(store: Store, plan: Plan, here: ReadonlyMap<string, Item>, there: ReadonlyMap<string, Item>): void;
  open(): Question | null;
  answer(choice: Choice, memory: Memory): boolean;
}

const ANSWERS: Record<Choice, { side: Side; removes: boolean }> = {
  accept: { side: 'there', removes: true },
  keep: { side: 'there', removes: false },
  remove: { side: 'here', removes: true },
  restore: { side: 'here', removes: false },
};

type Items = ReadonlyMap<string, Item>;

/**
 * Leaves out the records that Pelmora removed by itself: double orders, and results that moved from a full Inbox
 * to its archive.
 */
function removedByOwner(removed: string[], from: Items, others: Items): Map<string, null> {
  if (removed.length === 0) return new Map();
  const doubles = ordersInBoth(removed, from, others);
  const results = [...removed.map((key) => [key, from.get(key)] as const), ...others]
    .filter(([key]) => kindOf(key) === 'inbox')
    .toSorted(([, a], [, b]) => Number(b?.value.at) - Number(a?.value.at));
  const archived = new Set(results.slice(MAX_INBOX).map(([key]) => key));
  return new Map(removed.filter((key) => !doubles.has(key) && !archived.has(key)).map((key) => [key, null]));
}

export function openQuestions(): Questions {
  const held = { there: new Map<string, Store>(), here: new Map<string, Store>() };
  const confirmed = { there: new Set<string>(), here: new Set<string>() };

  function holdBack(store: Store, side: Side, changes: Map<string, unknown>, keys: string[]): void {
    for (const key of keys) {
      if (confirmed[side].has(key)) continue;
      changes.delete(key);
      held[side].set(key, store);
    }
  }

  return {
    hold(store, { take, send }, here, there) {
      for (const keys of Object.values(held))
        for (const [key, heldStore] of keys) if (heldStore === store) keys.delete(key);
      // The uses of photos follow their models. The owner couldn't answer a question about them.
      if (store === 'uses') return;
      const removedThere = [...take.keys()].filter((key) => take.get(key)!.value === null);
      holdBack(store, 'there', take, massRemoved(removedByOwner(removedThere, here, there), here));
      const removedHere = [...send.keys()].filter((key) => send.get(key) === null);
      holdBack(store, 'here', send, massRemoved(removedByOwner(removedHere, there, here), there));
    },
    open() {
      const side = held.there.size ? 'there' : 'here';
      if (!held[side].size) return null;
      const kinds: Record<string, number> = {};
      for (const key of held[side].keys()) kinds[kindOf(key)] = (kinds[kindOf(key)] ?? 0) + 1;
      return { side, kinds };
    },
    answer(choice, memory) {
      const { side, removes } = ANSWERS[choice];
      if (!held[side].size) return false;
      for (const [key, heldStore] of held[side]) {
        if (removes) confirmed[side].add(key);
        // With a base that equals neither side, the record counts as changed where it still exists. So it comes back
        // on the other side.
        else memory.note({ [heldStore]: new Map([[key, { kept: 'true' }]]) });
      }
      held[side].clear();
      memory.save();
      return true;
    },
  };
}
