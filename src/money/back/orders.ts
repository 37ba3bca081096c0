import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { FINISHED, searched, type OrderStatus } from '../core/orders.js';
import { CAP } from './records.js';
import { moveStock, needs } from './stock.js';

type Orders = ShopBook['orders'];

export const GONE = "That order isn't in your list anymore.";

export function withOrder(book: ShopBook, order: ShopOrder): ShopBook {
  return { ...book, orders: book.orders.map((one) => (one.id === order.id ? order : one)) };
}

/** The order on another step. Finishing takes its stock, once; going back returns what was taken. */
export function toStep(book: ShopBook, order: ShopOrder, step: OrderStatus, now: number): ShopBook {
  const took = order.taken.length > 0;
  const finished = FINISHED.includes(step);
  const taken = !finished ? [] : took ? order.taken : needs(book, order);
  let next = book;
  if (finished && !took) next = moveStock(book, taken, -1);
  if (took && !finished) next = moveStock(book, order.taken, 1);
  return withOrder(next, {
    ...order,
    status: step,
    taken,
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
  // Of a product that is gone, nobody knows anymore what it takes.
  const known = [...old.items, ...order.items].every(
    ({ productId }) => !productId || book.products.some(({ id }) => id === productId),
  );
  if (!hasUsed(old) || used(old.items) === used(order.items) || !known) return withOrder(book, order);
  const taken = needs(book, order);
  return withOrder(moveStock(moveStock(book, old.taken, 1), taken, -1), { ...order, taken });
}

/** Whether its stock went while it was in the book: what a file brought in as shipped was printed before that. */
const hasUsed = ({ source, taken, status, history }: ShopOrder): boolean =>
  taken.length > 0 ||
  (FINISHED.includes(status) &&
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
