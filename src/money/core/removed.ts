import { fields, list, text } from '../../base/core/read.js';
import type { ShopOrder } from './book.js';
import { wrote } from './written.js';

/*
 * A removed order is kept with the names of all that was done to it until then. Whatever else another computer does to it,
 * or has done meanwhile, brings it back.
 */

/** Everything that was done to an order by hand, or printed of it. */
function deedsOn(order: object): string[] {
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
    // What the other computer had written is only there anymore.
    ...Object.keys(fields(doubts)).filter((doubt) => /^[a-z]+ \d/i.test(doubt)),
  ];
}

export function isRemoved(order: object): boolean {
  const { forgone } = fields(order);
  if (!Array.isArray(forgone)) return false;
  const known = new Set(forgone);
  return deedsOn(order).every((deed) => known.has(deed));
}

/** The order as one that is removed, knowing all of this. */
export const asRemoved = <O extends { forgone?: string[] }>(order: O): O => ({
  ...order,
  forgone: [...new Set([...(order.forgone ?? []), ...deedsOn(order)])].sort(),
});

/** A removed order that is wanted again: that is a deed, too. */
export const broughtBack = <O extends ShopOrder>(order: O, now: number): O => wrote(order, ['back'], now);
