import { createHash } from 'node:crypto';
import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { orderFinder } from '../core/find.js';
import { byDate, isShipped, type OrderStatus } from '../core/orders.js';
import { isCanceledAndMade, nextStep } from '../core/history.js';
import { isUntouched, productRelinker } from '../core/match.js';
import { asRemoved, asRestored } from '../core/removed.js';
import { numberOf } from '../core/same_order.js';
import { withEdits } from '../core/edits.js';
import { CAP } from './records.js';
import { withRunningPrints, updateStock } from './enter_stock.js';
import { newId } from './values.js';

type Orders = ShopBook['orders'];

export const ORDER_GONE = "That order isn't in your list anymore.";

export function withOrder(book: ShopBook, order: ShopOrder): ShopBook {
  return { ...book, orders: book.orders.map((one) => (one.id === order.id ? order : one)) };
}

/** Returns the book with a changed order and the stock that is left after this change. */
export function changeOrder(book: ShopBook, old: ShopOrder, changed: ShopOrder): ShopBook {
  const [stocked, order] = updateStock(book, old, changed);
  return withOrder(stocked, order);
}

/** Removes an order and returns its stock, except the filament that its prints used. */
export function withoutOrder(book: ShopBook, order: ShopOrder): ShopBook {
  const [stocked, gone] = updateStock(book, order, asRemoved(withRunningPrints(book, order)));
  return withoutOldest({
    ...stocked,
    orders: book.orders.filter((one) => one.id !== order.id),
    removed: [...book.removed, gone],
  });
}

/**
 * Forgets removed orders, except the newest 200. The filament that the others had printed is kept as negative refills
 * of its spools, because sync calculates the stock that is left from refills and orders.
 */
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

/** Restores removed orders that `isBack` accepts. The seller has typed them again, or an orders file still has them. */
export function withRestored(book: ShopBook, isBack: (order: ShopOrder) => boolean, now: number): ShopBook {
  // If several removed orders have the same order number, only the last one is restored. If another order has that
  // number now, none is.
  const byNumber = new Map(book.removed.filter(isBack).map((order) => [numberOf(order), order]));
  if (byNumber.size > 0) for (const order of book.orders) byNumber.delete(numberOf(order));
  const wanted = [...byNumber.values()];
  if (wanted.length === 0) return book;
  let next = book;
  const restored = wanted.map((order) => {
    const [stocked, one] = updateStock(next, order, asRestored(order, now));
    next = stocked;
    return one;
  });
  return {
    ...next,
    orders: [...book.orders, ...restored],
    removed: book.removed.filter((order) => !wanted.includes(order)),
  };
}

/**
 * Returns an id for a new order. A marketplace's order gets the same id on all of the seller's computers, so that it
 * stays one order if two of them import it.
 */
export function newOrderId(order: Pick<ShopOrder, 'source' | 'ref'>, taken: ReadonlySet<string>): string {
  const id = `or${createHash('sha256').update(numberOf(order)).digest('hex').slice(0, 12)}`;
  return numberOf(order) === '' || taken.has(id) ? newId('or') : id;
}

export const atStep = (order: ShopOrder, step: OrderStatus, now: number): ShopOrder => ({
  ...order,
  status: step,
  // Notes that the seller canceled the order. Otherwise an older orders file would reopen it.
  byHand: [
    ...(order.byHand ?? []).filter((field) => field !== 'status'),
    ...(step === 'cancelled' ? (['status'] as const) : []),
  ],
  file: order.file && { ...order.file, again: undefined },
  shippedOn: order.shippedOn ?? (isShipped(step) ? dayKey(now) : null),
  history: nextStep(order.history, { s: step, at: now }),
});

/** Returns the order with all its doubts settled. Doubts are questions that only the seller can answer. */
export function withDoubtsSettled(order: ShopOrder, now: number): ShopOrder {
  const decided = isCanceledAndMade(order.history) ? atStep(order, order.status, now) : order;
  if (!order.doubts) return decided;
  return { ...decided, doubts: Object.fromEntries(Object.keys(order.doubts).map((doubt) => [doubt, ''])) };
}

interface Relinking {
  /**
   * Whether a changed product has just got its first recipe. Then finished orders that were linked to it before take
   * their stock now, too.
   */
  hasFirstRecipe?: boolean;
  /** When the seller picked the product for an item. */
  answeredAt?: number;
  /** When the seller made the wrong pick that they correct now. */
  correctedAt?: number;
}

/**
 * Returns the book with changed products, after linking the items of all orders to products again. Finished orders
 * take the stock for newly linked items now. `changed`: the ids of the products that were changed. `linked`: how many
 * items got another product.
 */
export function linkOrders(
  book: ShopBook,
  products: ShopBook['products'],
  changed: readonly (string | null)[],
  { hasFirstRecipe = false, answeredAt, correctedAt }: Relinking = {},
): { book: ShopBook; linked: number } {
  const productOf = productRelinker(book.products, products, changed, correctedAt);
  let next = { ...book, products };
  let linked = 0;
  const orders = book.orders.map((order) => {
    const items = order.items.map((item) => {
      const productId = productOf(order, item);
      if (productId === item.productId) return item;
      linked++;
      return { ...item, productId };
    });
    // `old` loses its links to the product, so that `updateStock` sees them as new and takes the product's stock now.
    const old = hasFirstRecipe ? changed.reduce((before, id) => unlinked(before, id!), order) : order;
    const isSame = items.every((item, i) => item === order.items[i]);
    if (isSame && old === order) return order;
    // If work on the order has begun, the time of the pick is noted. With it, a later correction finds the orders that
    // got their product by this pick.
    const isNoted = answeredAt && !isSame && !isUntouched(order);
    const noted = isNoted ? withEdits(order, ['products'], answeredAt) : order;
    const [stocked, relinked] = updateStock(next, old, { ...noted, items });
    next = stocked;
    return relinked;
  });
  return { book: { ...next, orders }, linked };
}

/** Returns the order without its items' links to this product. */
export const unlinked = (order: ShopOrder, product: string): ShopOrder =>
  order.items.some(({ productId }) => productId === product)
    ? {
        ...order,
        items: order.items.map((item) => (item.productId === product ? { ...item, productId: null } : item)),
      }
    : order;

/**
 * Returns orders, the oldest first: those that contain the search text, or the one with that id. `steps`: null for
 * orders at every step.
 */
export function findOrders(orders: Orders, steps: readonly unknown[] | null, search = ''): Orders[number][] {
  const matches = orderFinder(search);
  return orders
    .filter((order) => (!steps || steps.includes(order.status)) && (order.id === search || matches(order)))
    .sort(byDate);
}
