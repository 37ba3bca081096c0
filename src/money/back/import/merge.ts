import type { ShopBook, ShopOrder, TakenLine } from '../../core/book.js';
import type { ImportKind } from '../../core/channels.js';
import { goingBy, isSummaryLine, matcher } from '../match.js';
import type { Pace } from '../pace.js';
import { CAP, cleanOrder } from '../records.js';
import { moveStock } from '../stock.js';
import { FINISHED } from '../summary.js';
import { newId, str } from '../values.js';
import type { ImportedOrder } from './rows.js';

/** An order of a file, and what the book would hold of it if it were new. */
export interface Incoming {
  from: ImportedOrder;
  clean: ShopOrder;
}

export const keyOf = ({ source, ref }: { source: string; ref: string }): string => `${source}:${ref}`;

export function incoming(from: ImportedOrder, now: number): Incoming {
  return { from, clean: cleanOrder(from, now) };
}

/** The book with the file's orders: new ones added, known ones brought up to date. Each order is there once. */
export async function mergeFile(
  book: ShopBook,
  file: readonly Incoming[],
  kind: ImportKind,
  links: Readonly<Record<string, unknown>>,
  now: number,
  pace: Pace,
): Promise<{ book: ShopBook; added: number; updated: number }> {
  const products = withLinks(book.products, links);
  const find = matcher(products);
  const linked = (order: ShopOrder): ShopOrder['items'] =>
    order.items.map((item) => ({ ...item, productId: find(item) ?? chosen(item.name) }));
  const chosen = (name: string) =>
    products.find(({ id }) => Object.hasOwn(links, name) && links[name] === id)?.id ?? null;

  const orders = [...book.orders];
  const places = new Map(orders.map((order, place) => [keyOf(order), place]));
  const returned: TakenLine[][] = [];
  let updated = 0;
  for (const [i, { from, clean }] of file.entries()) {
    if (i % 100 === 0) await pace(i / file.length);
    const place = places.get(keyOf(from));
    if (place === undefined) {
      // It may have arrived as shipped: what it used was gone before the book knew of it, so no stock is taken.
      const history = [{ s: clean.status, at: now }];
      orders.push({ ...clean, id: newId('or'), items: linked(clean), history, added: now });
      continue;
    }
    const order = orders[place]!;
    const patch = news(order, from, kind);
    if (needsItems(order, kind) && clean.items.length > 0) patch.items = linked(clean);
    if (patch.status) {
      patch.history = [...order.history, { s: patch.status, at: now }].slice(-CAP.history);
      patch.sent = false;
    }
    if (patch.status === 'cancelled') {
      returned.push(order.taken);
      patch.taken = [];
    }
    if (Object.keys(patch).length > 0) orders[place] = { ...order, ...patch };
    updated++;
  }
  const stocked = returned.reduce((next, taken) => moveStock(next, taken, 1), book);
  return {
    book: { ...stocked, products, orders },
    added: orders.length - book.orders.length,
    updated,
  };
}

/** What the file knows better than the book. */
export function news(order: ShopOrder, from: ImportedOrder, kind: ImportKind): Partial<ShopOrder> {
  const patch: Partial<ShopOrder> = {};
  // Etsy's Order Items file tells neither refunds nor real fees.
  if (kind !== 'etsy_items')
    for (const key of ['shipping', 'tax', 'discount', 'giftWrap', 'processingActual'] as const) {
      const amount = from[key];
      if (amount != null && amount !== order[key]) patch[key] = amount;
    }
  if (from.tracking && !order.tracking) patch.tracking = str(from.tracking, 60);

  const revived = order.status === 'cancelled' && kind === 'etsy_items';
  if (from.status === 'shipped' && !FINISHED.includes(order.status) && !revived) {
    patch.status = 'shipped';
    if (from.shippedOn) patch.shippedOn = from.shippedOn;
  }
  if (from.status === 'cancelled' && order.status !== 'cancelled') patch.status = 'cancelled';
  return patch;
}

/** An Orders file knows only how many items there were; the first file that names them replaces that line. */
function needsItems({ items }: ShopOrder, kind: ImportKind): boolean {
  return kind === 'etsy_orders' ? items.length === 0 : items.every(({ name }) => isSummaryLine(name));
}

/** The products, going by the item names that the seller has given to them. */
function withLinks(
  products: ShopBook['products'],
  links: Readonly<Record<string, unknown>>,
): ShopBook['products'] {
  const names = Object.entries(links).slice(0, 200);
  return products.map((product) =>
    names
      .filter(([, id]) => id === product.id)
      .reduce((known, [name]) => goingBy(known, str(name, 200), CAP.match), product),
  );
}
