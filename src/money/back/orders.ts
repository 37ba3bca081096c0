import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder, TakenLine } from '../core/book.js';
import { byDate, isFinished, isOpen, searched, type OrderStatus } from '../core/orders.js';
import { linkItems } from '../core/match.js';
import { removedAs } from '../core/same_order.js';
import { usedBy } from '../core/used.js';
import { printedOf } from './filament.js';
import { CAP, hundredths } from './records.js';
import { needs, takeInstead } from './stock.js';

type Orders = ShopBook['orders'];

export const GONE = "That order isn't in your list anymore.";

export function withOrder(book: ShopBook, order: ShopOrder): ShopBook {
  return { ...book, orders: book.orders.map((one) => (one.id === order.id ? order : one)) };
}

/**
 * The book with an order as it is from now on. Whatever changes about it, its stock follows here: finishing takes all that
 * it needs, once. When it goes back or is canceled, only the filament of what was printed stays gone.
 */
export function changeOrder(book: ShopBook, old: ShopOrder, changed: ShopOrder): ShopBook {
  const [stocked, order] = withStock(book, old, changed);
  return withOrder(stocked, order);
}

/** The same for one of many orders: it isn't put into the book yet. */
export function withStock(book: ShopBook, old: ShopOrder, changed: ShopOrder): [ShopBook, ShopOrder] {
  const order = { ...changed, taken: takenBy(book, old, changed) };
  return [takeInstead(book, usedBy(old), usedBy(order)), order];
}

function takenBy(book: ShopBook, old: ShopOrder, order: ShopOrder): TakenLine[] {
  const { taken } = old;
  const took = taken.length > 0;
  const [was, is] = [old, order].map(({ status, file }) => isFinished(status) && !file?.again);
  const needed = () => (areKnown(book, [...old.items, ...order.items]) ? needs(book, order) : taken);
  if (was && is) {
    if (hasUsed(old) && soldAs(old) !== soldAs(order)) return needed();
    return took || old.status === order.status ? taken : needed();
  }
  if (is) return took ? needed() : needs(book, order);
  // An order on its way takes everything at its end.
  if (!was && !took && isOpen(order.status)) return taken;
  if (was && took && soldAs(old) === soldAs(order)) return printedOf(book, order, taken);
  return !was && took && !areKnown(book, order.items) ? taken : printedOf(book, order, needs(book, order));
}

const soldAs = ({ items }: ShopOrder): string =>
  items.map(({ productId, qty }) => `${productId} ${qty}`).join();

/** Its stock comes back as when it is canceled. */
export function withoutOrder(book: ShopBook, order: ShopOrder): ShopBook {
  const canceled = changeOrder(book, order, { ...order, status: 'cancelled' });
  const gone = usedBy(canceled.orders.find(({ id }) => id === order.id)!);
  // Under the same name, two synced computers count it once.
  const name = removedAs(order);
  const spools = canceled.spools.map((spool) => {
    const grams = hundredths(gone.reduce((sum, { id, amount }) => sum + (id === spool.id ? amount : 0), 0));
    return grams ? { ...spool, refills: { ...spool.refills, [name]: -grams } } : spool;
  });
  return { ...canceled, spools, orders: book.orders.filter(({ id }) => id !== order.id) };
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
  shippedOn: order.shippedOn ?? (step === 'shipped' ? dayKey(now) : null),
  history: [...order.history, { s: step, at: now }].slice(-CAP.history),
});

/** The book whose items have found their products, and how many have: orders that have used their stock take it then. */
export function linkOrders(book: ShopBook, only?: string): { book: ShopBook; linked: number } {
  const { orders: found, linked } = linkItems(book.orders, book.products, only);
  let next = book;
  const orders = found.map((order, i) => {
    const old = book.orders[i]!;
    if (order === old) return old;
    const [stocked, changed] = withStock(next, old, order);
    next = stocked;
    return changed;
  });
  return { book: { ...next, orders }, linked };
}

/** Of a product that is gone, nobody knows anymore what it takes. */
const areKnown = (book: ShopBook, items: ShopOrder['items']): boolean =>
  items.every(({ productId }) => !productId || book.products.some(({ id }) => id === productId));

/** Whether its stock went while it was in the book: what a file brought in as shipped was printed before that. */
const hasUsed = ({ source, taken, status, history }: ShopOrder): boolean =>
  isFinished(status) &&
  (taken.length > 0 || history.some(({ s }) => isFinished(s) && (s !== 'shipped' || source === 'manual')));

/** The orders, oldest first, in one of the steps (every step without any) whose number, buyer or items hold the text, or the one with that id. */
export function findOrders(orders: Orders, steps: readonly unknown[] | null, search = ''): Orders[number][] {
  const q = searched(search);
  const holds = (text: string) => text.toLowerCase().includes(q);
  return orders
    .filter(
      ({ id, status, ref, buyer, items }) =>
        (!steps || steps.includes(status)) &&
        (q === '' || id === q || holds(ref) || holds(buyer) || items.some(({ name }) => holds(name))),
    )
    .sort(byDate);
}
