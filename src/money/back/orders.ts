import { createHash } from 'node:crypto';
import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { orderFinder } from '../core/find.js';
import { byDate, isShipped, type OrderStatus } from '../core/orders.js';
import { isCanceledAndMade, nextStep } from '../core/history.js';
import { isWaiting, relinker } from '../core/match.js';
import { asRemoved, broughtBack } from '../core/removed.js';
import { numberOf } from '../core/same_order.js';
import { wrote } from '../core/written.js';
import { CAP } from './records.js';
import { withGoing, withStock } from './used.js';
import { newId } from './values.js';

type Orders = ShopBook['orders'];

export const GONE = "That order isn't in your list anymore.";

export function withOrder(book: ShopBook, order: ShopOrder): ShopBook {
  return { ...book, orders: book.orders.map((one) => (one.id === order.id ? order : one)) };
}

/** The book with an order as it is from now on, and with its stock. */
export function changeOrder(book: ShopBook, old: ShopOrder, changed: ShopOrder): ShopBook {
  const [stocked, order] = withStock(book, old, changed);
  return withOrder(stocked, order);
}

/** Its stock comes back as when it is canceled. What was printed stays gone. */
export function withoutOrder(book: ShopBook, order: ShopOrder): ShopBook {
  const [stocked, gone] = withStock(book, order, asRemoved(withGoing(book, order)));
  return withoutOldest({
    ...stocked,
    orders: book.orders.filter((one) => one.id !== order.id),
    removed: [...book.removed, gone],
  });
}

/** Of orders that were removed long ago only what they had printed is kept, with the stock. */
export function withoutOldest(book: ShopBook): ShopBook {
  const [old, removed] = [book.removed.slice(0, -CAP.removed), book.removed.slice(-CAP.removed)];
  if (old.length === 0) return book;
  const prints = old.flatMap((order) => Object.entries(order.used));
  const spools = book.spools.map((spool) => {
    const used = prints.flatMap(([print, lines]) =>
      lines.flatMap(({ id, amount }) => (id === spool.id && amount !== 0 ? [[print, -amount]] : [])),
    );
    return used.length > 0 ? { ...spool, refills: { ...spool.refills, ...Object.fromEntries(used) } } : spool;
  });
  return { ...book, spools, removed };
}

/** The book with removed orders as they were, for an orders file that has them still. */
export function withRemoved(book: ShopBook, isBack: (order: ShopOrder) => boolean, now: number): ShopBook {
  // Each number comes back once, and not at all where another order has it by now.
  const last = new Map(book.removed.filter(isBack).map((order) => [numberOf(order), order]));
  if (last.size > 0) for (const order of book.orders) last.delete(numberOf(order));
  const gone = [...last.values()];
  if (gone.length === 0) return book;
  let next = book;
  const back = gone.map((order) => {
    const [stocked, one] = withStock(next, order, broughtBack(order, now));
    next = stocked;
    return one;
  });
  return {
    ...next,
    orders: [...book.orders, ...back],
    removed: book.removed.filter((order) => !gone.includes(order)),
  };
}

/** The same on every computer of the owner's, so that a marketplace's order that two of them take in stays one. */
export function newOrderId(order: Pick<ShopOrder, 'source' | 'ref'>, taken: ReadonlySet<string>): string {
  const id = `or${createHash('sha256').update(numberOf(order)).digest('hex').slice(0, 12)}`;
  return numberOf(order) === '' || taken.has(id) ? newId('or') : id;
}

export const onStep = (order: ShopOrder, step: OrderStatus, now: number): ShopOrder => ({
  ...order,
  status: step,
  // A file made before the order was canceled must not bring it back.
  byHand: [
    ...(order.byHand ?? []).filter((field) => field !== 'status'),
    ...(step === 'cancelled' ? (['status'] as const) : []),
  ],
  file: order.file && { ...order.file, again: undefined },
  shippedOn: order.shippedOn ?? (isShipped(step) ? dayKey(now) : null),
  history: nextStep(order.history, { s: step, at: now }),
});

/** The order whose owner says that it is right as it is. */
export function asDecided(order: ShopOrder, now: number): ShopOrder {
  const decided = isCanceledAndMade(order.history) ? onStep(order, order.status, now) : order;
  if (!order.doubts) return decided;
  return { ...decided, doubts: Object.fromEntries(Object.keys(order.doubts).map((doubt) => [doubt, ''])) };
}

/**
 * The book with products that go by other names, and how many items have found theirs by that: orders that have used their
 * stock take it then. `isFirst`: until now nobody had said what `only` takes, so the orders that had it already take it, too.
 * `at`: when the seller gave the answer, and `before`: when the one that it takes back.
 */
export function linkOrders(
  book: ShopBook,
  products: ShopBook['products'],
  only: readonly (string | null)[],
  { isFirst = false, at, before }: { isFirst?: boolean; at?: number; before?: number } = {},
): { book: ShopBook; linked: number } {
  const productOf = relinker(book.products, products, only, before);
  let next = { ...book, products };
  let linked = 0;
  const orders = book.orders.map((order) => {
    const items = order.items.map((item) => {
      const productId = productOf(order, item);
      if (productId === item.productId) return item;
      linked++;
      return { ...item, productId };
    });
    const old = isFirst ? only.reduce((one, id) => unlinked(one, id!), order) : order;
    const isSame = items.every((item, i) => item === order.items[i]);
    if (isSame && old === order) return order;
    // It was made without a product: that answer may be taken back.
    const told = at && !isSame && !isWaiting(order) ? wrote(order, ['products'], at) : order;
    const [stocked, changed] = withStock(next, old, { ...told, items });
    next = stocked;
    return changed;
  });
  return { book: { ...next, orders }, linked };
}

/** The order as if it had nothing of that product. */
export const unlinked = (order: ShopOrder, product: string): ShopOrder =>
  order.items.some(({ productId }) => productId === product)
    ? {
        ...order,
        items: order.items.map((item) => (item.productId === product ? { ...item, productId: null } : item)),
      }
    : order;

/** The orders, oldest first, in one of the steps (every step without any) that hold what was typed, or the one with that id. */
export function findOrders(orders: Orders, steps: readonly unknown[] | null, search = ''): Orders[number][] {
  const holds = orderFinder(search);
  return orders
    .filter((order) => (!steps || steps.includes(order.status)) && (order.id === search || holds(order)))
    .sort(byDate);
}
