import { createHash } from 'node:crypto';
import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder, TakenLine } from '../core/book.js';
import { byDate, isFinished, searched, type OrderStatus } from '../core/orders.js';
import { linkItems } from '../core/match.js';
import { isPrinted } from '../core/plates.js';
import { numberOf } from '../core/same_order.js';
import { usedBy } from '../core/used.js';
import { withPrinted } from './filament.js';
import { CAP } from './records.js';
import { moveStock, needs, takeInstead, withMore } from './stock.js';
import { newId } from './values.js';

type Orders = ShopBook['orders'];

export const GONE = "That order isn't in your list anymore.";

export function withOrder(book: ShopBook, order: ShopOrder): ShopBook {
  return { ...book, orders: book.orders.map((one) => (one.id === order.id ? order : one)) };
}

/**
 * The book with an order as it is from now on. Whatever changes about it, its stock follows here: finishing takes all that
 * it needs, once. Before that, and when it goes back or is canceled, only the filament of what was printed is gone.
 */
export function changeOrder(book: ShopBook, old: ShopOrder, changed: ShopOrder): ShopBook {
  const [stocked, order] = withStock(book, old, changed);
  return withOrder(stocked, order);
}

/** The same for one of many orders: it isn't put into the book yet. */
export function withStock(book: ShopBook, old: ShopOrder, changed: ShopOrder): [ShopBook, ShopOrder] {
  const printed = withPrinted(book, madeAgain(changed));
  const order = { ...printed, taken: takenBy(book, old, printed) };
  return [takeInstead(book, usedBy(old), usedBy(order)), order];
}

/** What was made once more for an order that is sent has used its parts and its box when all of it is printed. */
const madeAgain = (order: ShopOrder): ShopOrder =>
  order.file?.again && isFinished(order.status) && isPrinted(order.file)
    ? { ...order, file: { ...order.file, again: undefined } }
    : order;

function takenBy(book: ShopBook, old: ShopOrder, order: ShopOrder): TakenLine[] {
  const [was, is] = [old, order].map(({ status, file }) => isFinished(status) && !file?.again);
  if (!is) return [];
  if (!was) return needs(book, order);
  const { taken } = old;
  const isSame = taken.length > 0 && soldAs(old) === soldAs(order);
  const isKnown = areKnown(book, [...old.items, ...order.items]);
  return !isSame && isKnown && hasUsed(order) ? needs(book, order) : taken;
}

/** The book with the stock of those orders that sync has made of two computers'. */
export function settled(book: ShopBook): ShopBook {
  let next = book;
  const orders = book.orders.map((merged) => {
    if (!merged.unsettled) return merged;
    const { unsettled: _, ...order } = merged;
    const isAnew =
      isFinished(order.status) && !order.file?.again && hasUsed(order) && areKnown(book, order.items);
    const whole = withPrinted(book, isAnew ? { ...order, taken: needs(book, order) } : order);
    next = takeInstead(next, usedBy(order), usedBy(whole));
    return whole;
  });
  return { ...next, orders };
}

const soldAs = ({ items }: ShopOrder): string =>
  items.map(({ productId, qty }) => `${productId} ${qty}`).join();

/** Its stock comes back as when it is canceled. What was printed stays gone, under the same names on every computer. */
export function withoutOrder(book: ShopBook, order: ShopOrder): ShopBook {
  const canceled = changeOrder(book, order, { ...order, status: 'cancelled' });
  const { prints = {} } = canceled.orders.find(({ id }) => id === order.id)!;
  const spools = canceled.spools.map((spool) => {
    const used = Object.entries(prints).flatMap(([print, lines]) =>
      lines.flatMap(({ id, amount }) => (id === spool.id && amount > 0 ? [[print, -amount]] : [])),
    );
    return used.length > 0 ? { ...spool, refills: { ...spool.refills, ...Object.fromEntries(used) } } : spool;
  });
  return {
    ...canceled,
    spools,
    orders: book.orders.filter((one) => one.id !== order.id),
    removed: [...book.removed, { ...order, prints }].slice(-CAP.removed),
  };
}

/** The book with removed orders as they were, for an orders file that has them still. */
export function withRemoved(book: ShopBook, isBack: (order: ShopOrder) => boolean): ShopBook {
  const back = book.removed.filter(isBack);
  const prints = new Set(back.flatMap((order) => Object.keys(order.prints ?? {})));
  const spools = book.spools.map((spool) => {
    const [own, others] = [true, false].map((isOwn) =>
      Object.entries(spool.refills ?? {}).filter(([name]) => prints.has(name) === isOwn),
    ) as [[string, number][], [string, number][]];
    const used = own.reduce((sum, [, grams]) => sum + grams, 0);
    return own.length > 0 ? { ...withMore(spool, -used), refills: Object.fromEntries(others) } : spool;
  });
  const stocked = moveStock({ ...book, spools }, back.flatMap(usedBy), -1);
  return withOrders(stocked, [...book.orders, ...back]);
}

/** The same on every computer of the owner's, so that a marketplace's order that two of them take in stays one. */
export function newOrderId(order: Pick<ShopOrder, 'source' | 'ref'>, taken: ReadonlySet<string>): string {
  const id = `or${createHash('sha256').update(numberOf(order)).digest('hex').slice(0, 12)}`;
  return numberOf(order) === '' || taken.has(id) ? newId('or') : id;
}

/** The book with new orders. One that was removed before is wanted again. */
export function withOrders(book: ShopBook, orders: ShopBook['orders']): ShopBook {
  const there = new Set(book.removed.length > 0 ? orders.map(({ id }) => id) : []);
  return { ...book, orders, removed: book.removed.filter(({ id }) => !there.has(id)) };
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
  history: nextStep(order, { s: step, at: now }),
});

/** Each step is later than the one before, whatever the clocks say. */
export const nextStep = ({ history }: ShopOrder, step: ShopOrder['history'][number]): ShopOrder['history'] =>
  [...history, { ...step, at: Math.max(step.at, (history.at(-1)?.at ?? 0) + 1) }].slice(-CAP.history);

/**
 * The book whose items have found that product, and how many have: orders that have used their stock take it then.
 * `isFirst`: until now nobody had said what the product takes, so the orders that had it already take it, too.
 */
export function linkOrders(
  book: ShopBook,
  only: string,
  isFirst = false,
): { book: ShopBook; linked: number } {
  const { orders: found, linked } = linkItems(book.orders, book.products, only);
  let next = book;
  const orders = found.map((order, i) => {
    const before = book.orders[i]!;
    const old = isFirst ? unlinked(before, only) : before;
    if (order === old) return old;
    const [stocked, changed] = withStock(next, old, order);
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

/** Of a product that is gone, nobody knows anymore what it takes. */
const areKnown = (book: ShopBook, items: ShopOrder['items']): boolean =>
  items.every(({ productId }) => !productId || book.products.some(({ id }) => id === productId));

/**
 * Whether its stock went while it was in the book: what a file brought in as shipped was printed before that. Orders of
 * earlier versions, which have no `cameIn`, don't say who shipped them.
 */
export const hasUsed = (order: ShopOrder): boolean =>
  usedBy(order).length > 0 ||
  order.history.some(
    ({ s, file }) =>
      isFinished(s) &&
      (s !== 'shipped' || order.source === 'manual' || (order.cameIn !== undefined && !file)),
  );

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
