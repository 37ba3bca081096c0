import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder, TakenLine } from '../core/book.js';
import { isFinished, searched, type OrderStatus } from '../core/orders.js';
import { removedAs } from '../core/same_order.js';
import { printedOf, withKept, writtenOff } from './filament.js';
import { CAP } from './records.js';
import { needs, takeInstead } from './stock.js';

type Orders = ShopBook['orders'];

export const GONE = "That order isn't in your list anymore.";

export function withOrder(book: ShopBook, order: ShopOrder): ShopBook {
  return { ...book, orders: book.orders.map((one) => (one.id === order.id ? order : one)) };
}

/**
 * What an order has of the stock once it is on that step. Finishing takes all that it needs, once. When it goes back or is
 * canceled, only the filament of what was printed stays gone.
 */
export function takenOn(book: ShopBook, order: ShopOrder, step: OrderStatus): TakenLine[] {
  const { status, taken } = order;
  const took = taken.length > 0;
  const wasFinished = isFinished(status);
  if (took && !wasFinished && !areKnown(book, order.items)) return taken;

  if (isFinished(step)) {
    const isSettled = wasFinished && (took || step === status);
    return isSettled ? taken : needs(book, order);
  }
  if (wasFinished) return printedOf(book, order, took ? taken : needs(book, order));
  // An order on its way takes everything at its end.
  const waits = !took && step !== 'cancelled';
  return waits ? taken : printedOf(book, order, needs(book, order));
}

/** The order with something else taken from stock than `before`. */
const withTaken = (book: ShopBook, before: readonly TakenLine[], order: ShopOrder): ShopBook =>
  withOrder(withKept(takeInstead(book, before, order.taken), order), order);

/** The order after its plates have changed. */
export const withPlates = (book: ShopBook, order: ShopOrder): ShopBook =>
  withTaken(book, order.taken, { ...order, taken: takenOn(book, order, order.status) });

/** Its stock comes back as when it is canceled. */
export function withoutOrder(book: ShopBook, order: ShopOrder): ShopBook {
  const taken = takenOn(book, order, 'cancelled');
  const canceled = withTaken(book, order.taken, { ...order, status: 'cancelled', taken });
  const next = writtenOff(canceled, removedAs(order), taken);
  return { ...next, orders: book.orders.filter(({ id }) => id !== order.id) };
}

export function toStep(book: ShopBook, order: ShopOrder, step: OrderStatus, now: number): ShopBook {
  return withTaken(book, order.taken, {
    ...order,
    status: step,
    taken: takenOn(book, order, step),
    // A file made before the order was canceled must not bring it back.
    byHand: [
      ...(order.byHand ?? []).filter((field) => field !== 'status'),
      ...(step === 'cancelled' ? (['status'] as const) : []),
    ],
    shippedOn: order.shippedOn ?? (step === 'shipped' ? dayKey(now) : null),
    history: [...order.history, { s: step, at: now }].slice(-CAP.history),
  });
}

/** The order with other items or their products. A finished one gives back what it took and takes anew. */
export function withItems(book: ShopBook, old: ShopOrder, order: ShopOrder): ShopBook {
  const used = (items: ShopOrder['items']) => items.map(({ productId, qty }) => `${productId} ${qty}`).join();
  const known = areKnown(book, [...old.items, ...order.items]);
  if (!hasUsed(old) || used(old.items) === used(order.items) || !known) return withOrder(book, order);
  return withTaken(book, old.taken, { ...order, taken: needs(book, order) });
}

/** Of a product that is gone, nobody knows anymore what it takes. */
const areKnown = (book: ShopBook, items: ShopOrder['items']): boolean =>
  items.every(({ productId }) => !productId || book.products.some(({ id }) => id === productId));

/** Whether its stock went while it was in the book: what a file brought in as shipped was printed before that. */
const hasUsed = ({ source, taken, status, history }: ShopOrder): boolean =>
  isFinished(status) &&
  (taken.length > 0 ||
    history.some(({ s }) => s === 'done' || s === 'packed' || (s === 'shipped' && source === 'manual')));

/** Orders in one of the steps (every step without any) whose number, buyer or items hold the text, or the one with that id. */
export function findOrders(orders: Orders, steps: readonly unknown[] | null, search = ''): Orders {
  const q = searched(search);
  const holds = (text: string) => text.toLowerCase().includes(q);
  return orders.filter(
    ({ id, status, ref, buyer, items }) =>
      (!steps || steps.includes(status)) &&
      (q === '' || id === q || holds(ref) || holds(buyer) || items.some(({ name }) => holds(name))),
  );
}
