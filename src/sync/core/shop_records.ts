import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { normKey, productRelinker } from '../../money/core/match.js';
import { mergeOrders } from '../../money/core/merge_orders.js';
import { isRemoved } from '../../money/core/removed.js';
import { BOOK_VERSION } from '../../money/core/book_version.js';
import { numberOf, type Numbered } from '../../money/core/same_order.js';
import { thousandths, withOutdatedFinishing, stockUsedBy } from '../../money/core/stock_entries.js';
import { hasOldOrders, upgradedOrder } from '../../money/core/upgrades.js';
import type { Changes, Rec } from './records.js';

/** The field that holds how much is left, for each kind of stock. */
const LEFT: Record<string, string> = { spools: 'grams', parts: 'qty', packaging: 'qty' };
/** Lists that the owner sorts by hand. The record `order/shop` holds their order. */
const ARRANGED = [...Object.keys(LEFT), 'products'];
const LISTS = [...ARRANGED, 'gone', 'orders'];

/**
 * Turns the shop book into records. The book's version is a record too, so that books of two versions
 * are never merged.
 *
 * How much stock is left can't be merged: an order finished on two computers would take its filament twice. So a
 * stock record has `counted`, which is what would be left without any order or refill. The orders' records say
 * what they took.
 */
export function shopRecords(book: Fields): Map<string, Rec> {
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  const whole = withRemoved(book);
  const took = tookOf(list(whole.orders));
  if (book.v !== undefined) add('book/version', { v: book.v });
  add('settings/shop', book.settings);
  for (const [shop, table] of Object.entries(fields(book.fees))) add(`fees/${shop}`, table);
  for (const name of LISTS)
    for (const entry of list(whole[name]))
      if (idOf(entry)) add(`${name}/${idOf(entry)}`, toStockRecord(name, entry, took));
  const order = ARRANGED.map((name) => [name, list(book[name]).map(idOf).join(' ')]).filter(([, ids]) => ids);
  if (order.length > 0) add('order/shop', Object.fromEntries(order));
  return records;
}

export function changeShop(old: Fields, changes: Changes): Fields {
  const book = withRemoved(old);
  const next: Fields = { ...book };
  const fees = new Map(Object.entries(fields(book.fees)));
  const before = tookOf(list(book.orders));
  const lists = new Map(
    LISTS.map((name) => [
      name,
      new Map(list(book[name]).map((entry) => [idOf(entry), toStockRecord(name, entry, before)])),
    ]),
  );
  const arrivedOrders: string[] = [];
  const renamedProducts: string[] = [];
  for (const [key, value] of changes) {
    const [kind = '', id = ''] = key.split('/');
    const records = kind === 'fees' ? fees : lists.get(kind);
    if (kind === 'orders' && value && !records!.has(id)) arrivedOrders.push(id);
    if (kind === 'products' && value && namesOf(records!.get(id)) !== namesOf(value))
      renamedProducts.push(id);
    if (value) records?.set(id, value);
    else records?.delete(id);
    if (key === 'settings/shop' && value) next.settings = value;
    if (key === 'book/version' && value) next.v = value.v;
  }
  next.fees = Object.fromEntries(fees);
  const products = lists.get('products')!;
  keepNamesUnique(products, list(book.products), changes);
  linkItems(
    lists.get('orders')!,
    list(book.products),
    [...products.values()],
    arrivedOrders,
    renamedProducts,
  );
  joinOrders(lists.get('orders')!, arrivedOrders);
  const took = tookOf([...lists.get('orders')!.values()]);
  const order = fields(changes.get('order/shop'));
  for (const [name, records] of lists) {
    const entries = [...records.values()].map((entry) => fromStockRecord(name, entry, took));
    next[name] =
      name === 'orders' ? entries.sort(byArrival) : sortedLike(text(order[name]).split(' '), entries);
  }
  const orders = list(next.orders).map(fields);
  return {
    ...next,
    orders: orders.filter((order) => !isRemoved(order)),
    removed: orders.filter(isRemoved),
  };
}

/** Puts removed orders back among the others, because they sync in the same way. */
const withRemoved = (book: Fields): Fields => ({
  ...book,
  orders: [...list(book.removed), ...list(book.orders)],
});

/** Whether these records have orders in an old form, because an earlier version of Pelmora sent them. */
export const areOutdated = (records: ReadonlyMap<string, { value: Rec }>): boolean =>
  hasOldOrders(records.get('book/version')?.value.v);

/** Converts such records to today's form. Returns only the version and the orders: all others have the same form. */
export function converted(records: ReadonlyMap<string, { value: Rec }>): Map<string, Rec> {
  const today = new Map<string, Rec>([['book/version', { v: BOOK_VERSION }]]);
  for (const [key, { value }] of records)
    if (key.startsWith('orders/')) today.set(key, upgradedOrder(value) as Rec);
  return today;
}

/**
 * Returns those of the `keys` whose orders are in both `from` and `others`. Orders are the same if they have the same
 * marketplace's order number. Their ids may differ.
 */
export function ordersInBoth(
  keys: Iterable<string>,
  from: ReadonlyMap<string, { value: Rec }>,
  others: ReadonlyMap<string, { value: Rec }>,
): Set<string> {
  const numbers = new Set([...others].flatMap(([key, { value }]) => orderNumber(key, value) || []));
  return new Set(
    [...keys].filter((key) => from.has(key) && numbers.has(orderNumber(key, from.get(key)!.value))),
  );
}

const orderNumber = (key: string, value: Rec): string =>
  key.startsWith('orders/') ? numberOf(numbered(value)) : '';

/** Joins each order that both computers brought in from a marketplace's file. */
function joinOrders(orders: Map<string, unknown>, arrived: string[]): void {
  if (arrived.length === 0) return;
  const arriving = new Set(arrived);
  const ownIds = new Map<string, string>();
  for (const [id, order] of orders) if (!arriving.has(id)) ownIds.set(numberOf(numbered(order)), id);
  ownIds.delete('');
  for (const id of arrived) {
    const ownId = ownIds.get(numberOf(numbered(orders.get(id))));
    if (ownId === undefined || !orders.has(id)) continue;
    const order = mergeOrders(numbered(orders.get(id)), numbered(orders.get(ownId)));
    orders.delete(id);
    orders.delete(ownId);
    orders.set(order.id, order);
    ownIds.set(numberOf(order), order.id);
  }
}

const named = (product: unknown) => {
  const { id, name, match } = fields(product);
  return { id: text(id), name: text(name), match: list(match).map(text) };
};
const namesOf = (product: unknown): string => JSON.stringify({ ...named(product), id: '' });

/**
 * Makes sure that only one product is sold under a name. When the owner gives a name to another product on one
 * computer, merging can bring it back to the first product as well. It is taken off there again.
 */
function keepNamesUnique(products: Map<string, unknown>, before: readonly unknown[], changes: Changes): void {
  const isChanged = (id: string) => changes.has(`products/${id}`);
  const namesBefore = new Set(
    before.map(named).flatMap(({ id, match }) => match.map((name) => id + normKey(name))),
  );
  const holders = new Map<string, string>();
  for (const { id, match } of [...products.values()].map(named))
    for (const key of match.map(normKey)) {
      const other = holders.get(key) ?? id;
      holders.set(key, id);
      const newHolder = [other, id].find((holder) => isChanged(holder) && !namesBefore.has(holder + key));
      if (other === id || !newHolder) continue;
      const oldHolder = newHolder === id ? other : id;
      // If the old product didn't change with this pass, the name was given to it on this computer, and stays.
      const loser = isChanged(oldHolder) ? oldHolder : newHolder;
      const { match: names } = named(products.get(loser));
      products.set(loser, {
        ...fields(products.get(loser)),
        match: names.filter((name) => normKey(name) !== key),
      });
    }
}

/**
 * Links the items of this computer's orders again, after another computer added products or changed the names they
 * are sold under.
 */
function linkItems(
  orders: Map<string, unknown>,
  before: readonly unknown[],
  products: readonly unknown[],
  arrived: readonly string[],
  renamed: readonly string[],
): void {
  if (renamed.length === 0) return;
  const productOf = productRelinker(before.map(named), products.map(named), renamed);
  const arrivedIds = new Set(arrived);
  for (const [id, value] of orders) {
    if (arrivedIds.has(id)) continue;
    const order = fields(value);
    const items = list(order.items).map(fields);
    const linked = items.map((item) => {
      const productId = productOf(order, {
        name: text(item.name),
        sku: text(item.sku),
        listingId: text(item.listingId),
        variations: text(item.variations),
        codes: list(item.codes).map(text),
        productId: text(item.productId),
      });
      return productId === text(item.productId) ? item : { ...item, productId };
    });
    if (linked.some((item, i) => item !== items[i]))
      orders.set(id, withOutdatedFinishing({ ...order, items: linked }));
  }
}

export function numbered(order: unknown): Numbered {
  const { id, source, ref, history, ...rest } = fields(order);
  return { ...rest, id: text(id), source: text(source), ref: text(ref), history: list(history) };
}

/** How much all orders together took of each piece of stock, by its key: "spools/sp1". */
function tookOf(orders: unknown[]): Map<string, number> {
  const took = new Map<string, number>();
  for (const order of orders)
    for (const { kind, id, amount } of stockUsedBy(fields(order))) {
      const key = `${kind}/${id}`;
      took.set(key, (took.get(key) ?? 0) + (Number(amount) || 0));
    }
  return took;
}

function toStockRecord(kind: string, item: unknown, took: ReadonlyMap<string, number>): unknown {
  const { [LEFT[kind] ?? '']: left, ...rest } = fields(item);
  if (typeof left !== 'number') return item;
  const start = left + (took.get(`${kind}/${idOf(item)}`) ?? 0) - refilledOf(rest);
  return { ...rest, left, counted: thousandths(start) };
}

/** The reverse of `toStockRecord`. */
function fromStockRecord(kind: string, item: unknown, took: ReadonlyMap<string, number>): unknown {
  const { counted: start, left: _, ...rest } = fields(item);
  if (!LEFT[kind] || typeof start !== 'number') return item;
  const left = start + refilledOf(rest) - (took.get(`${kind}/${idOf(item)}`) ?? 0);
  return { ...rest, [LEFT[kind]]: thousandths(left) };
}

const refilledOf = ({ refills }: Fields): number =>
  Object.values(fields(refills)).reduce<number>((sum, more) => sum + (Number(more) || 0), 0);

/** Orders from one file came in at the same moment. They are sorted newest first, as marketplaces list them. */
function byArrival(a: unknown, b: unknown): number {
  const added = (order: unknown) => Number(fields(order).added) || 0;
  const day = (order: unknown) => text(fields(order).date);
  const number = (order: unknown) => text(fields(order).ref);
  return added(a) - added(b) || day(b).localeCompare(day(a)) || number(b).localeCompare(number(a));
}

/** Sorts a list by these ids. Entries without one of them come last. */
function sortedLike(ids: readonly string[], entries: unknown[]): unknown[] {
  const places = new Map(ids.map((id, i) => [id, i]));
  const place = (entry: unknown) => places.get(idOf(entry)) ?? ids.length;
  return entries.sort((a, b) => place(a) - place(b));
}

function idOf(entry: unknown): string {
  return text(fields(entry).id);
}
