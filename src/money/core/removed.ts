import { fields, list, text } from '../../base/core/read.js';
import type { ShopOrder } from './book.js';
import { withEdits } from './edits.js';

/*
 * A removed order is kept with a list of everything that had been done to it (`forgone`). If another computer has
 * done anything else to it, the order comes back.
 */

/** Returns a name for each thing that was done to an order: steps and edits by the seller, and prints. */
function changesOf(order: object): string[] {
  const { history, written, used, doubts } = fields(order);
  return [
    ...list(history).flatMap((step) => {
      const { s, at, file } = fields(step);
      return file === true ? [] : [`${text(s)} ${Number(at)}`];
    }),
    ...Object.entries(fields(written)).flatMap(([field, times]) =>
      list(times).map((at) => `${field} ${Number(at)}`),
    ),
    ...Object.keys(fields(used)),
    // An edit that was replaced by another computer's is only noted in `doubts`.
    ...Object.keys(fields(doubts)).filter((doubt) => /^[a-z]+ \d/i.test(doubt)),
  ];
}

export function isRemoved(order: object): boolean {
  const { forgone } = fields(order);
  if (!Array.isArray(forgone)) return false;
  const before = new Set(forgone);
  return changesOf(order).every((change) => before.has(change));
}

export const asRemoved = <O extends { forgone?: string[] }>(order: O): O => ({
  ...order,
  forgone: [...new Set([...(order.forgone ?? []), ...changesOf(order)])].sort(),
});

/**
 * Returns a removed order that the seller wants back. The edit "back" isn't in `forgone`, so the order counts as an
 * existing one again.
 */
export const asRestored = <O extends ShopOrder>(order: O, now: number): O => withEdits(order, ['back'], now);
