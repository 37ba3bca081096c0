import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { normKey, relinker } from '../../money/core/match.js';
import { joined } from '../../money/core/joined_order.js';
import { isRemoved } from '../../money/core/removed.js';
import { BOOK_VERSION } from '../../money/core/book_version.js';
import { numberOf, type Numbered } from '../../money/core/same_order.js';
import { thousandths, unfinished, usedBy } from '../../money/core/used.js';
import { isEarlier, orderToday } from '../../money/core/version4.js';
import type { Changes, Rec } from './records.js';

/** What is left of each kind of stock. */
const LEFT: Record<string, string> = { spools: 'grams', parts: 'qty', packaging: 'qty' };
/** Lists in the order that the owner made; a record of its own keeps it. */
const ARRANGED = [...Object.keys(LEFT), 'products'];
const LISTS = [...ARRANGED, 'gone', 'orders'];

/**
 * The shop book's records. The book's version is one too: books of two versions never mix.
 *
 * What orders took travels with the orders. So a piece of stock has, in place of what is left, `counted`: what would be
 * left without any order or refill since. An order finished on two computers then takes its stock once.
 */
export function shopRecords(book: Fields): Map<string, Rec> {
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  const all = withRemoved(book);
  const took = tookOf(list(all.orders));
  if (book.v !== undefined) add('book/version', { v: book.v });
  add('settings/shop', book.settings);
  for (const [shop, table] of Object.entries(fields(book.fees))) add(`fees/${shop}`, table);
  for (const name of LISTS)
    for (const one of list(all[name])) if (idOf(one)) add(`${name}/${idOf(one)}`, counted(name, one, took));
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
      new Map(list(book[name]).map((one) => [idOf(one), counted(name, one, before)])),
    ]),
  );
  const arrived: string[] = [];
  const renamed: string[] = [];
  for (const [key, value] of changes) {
    const [kind = '', id = ''] = key.split('/');
    const records = kind === 'fees' ? fees : lists.get(kind);
    if (kind === 'orders' && value && !records!.has(id)) arrived.push(id);
    if (kind === 'products' && value && namesOf(records!.get(id)) !== namesOf(value)) renamed.push(id);
    if (value) records?.set(id, value);
    else records?.delete(id);
    if (key === 'settings/shop' && value) next.settings = value;
    if (key === 'book/version' && value) next.v = value.v;
  }
  next.fees = Object.fromEntries(fees);
  const products = lists.get('products')!;
  keepGiven(products, list(book.products), changes);
  linkItems(lists.get('orders')!, list(book.products), [...products.values()], arrived, renamed);
  joinOrders(lists.get('orders')!, arrived);
  const took = tookOf([...lists.get('orders')!.values()]);
  const order = fields(changes.get('order/shop'));
  for (const [name, records] of lists) {
    const ids = text(order[name]).split(' ');
    const place = new Map(ids.map((id, i) => [id, i]));
    const at = (one: unknown) =>
      name === 'orders' ? Number(fields(one).added) || 0 : (place.get(idOf(one)) ?? ids.length);
    next[name] = [...records.values()]
      .map((one) => leftOf(name, one, took))
      .sort((a, b) => at(a) - at(b) || (name === 'orders' ? asInFile(a, b) : 0));
  }
  const orders = list(next.orders).map(fields);
  return {
    ...next,
    orders: orders.filter((order) => !isRemoved(order)),
    removed: orders.filter(isRemoved),
  };
}

/** The book with its removed orders among the others: they sync like them. */
const withRemoved = (book: Fields): Fields => ({
  ...book,
  orders: [...list(book.removed), ...list(book.orders)],
});

/** Whether these records were sent before orders held their own entries. */
export const areOutdated = (records: ReadonlyMap<string, { value: Rec }>): boolean =>
  isEarlier(records.get('book/version')?.value.v);

/** Those that are other ones today. */
export function renewed(records: ReadonlyMap<string, { value: Rec }>): Map<string, Rec> {
  const today = new Map<string, Rec>([['book/version', { v: BOOK_VERSION }]]);
  for (const [key, { value }] of records)
    if (key.startsWith('orders/')) today.set(key, orderToday(value) as Rec);
  return today;
}

/** Orders that are in the second list under another id. */
export function knownOtherwise(
  keys: Iterable<string>,
  from: ReadonlyMap<string, { value: Rec }>,
  others: ReadonlyMap<string, { value: Rec }>,
): Set<string> {
  const numbers = new Set([...others].flatMap(([key, { value }]) => numberIn(key, value) || []));
  return new Set(
    [...keys].filter((key) => from.has(key) && numbers.has(numberIn(key, from.get(key)!.value))),
  );
}

const numberIn = (key: string, value: Rec): string =>
  key.startsWith('orders/') ? numberOf(numbered(value)) : '';

/** An order that both computers brought in from the same file becomes one. */
function joinOrders(orders: Map<string, unknown>, arrived: string[]): void {
  if (arrived.length === 0) return;
  const arriving = new Set(arrived);
  const own = new Map<string, string>();
  for (const [id, order] of orders) if (!arriving.has(id)) own.set(numberOf(numbered(order)), id);
  own.delete('');
  for (const id of arrived) {
    const double = own.get(numberOf(numbered(orders.get(id))));
    if (double === undefined || !orders.has(id)) continue;
    const one = joined(numbered(orders.get(id)), numbered(orders.get(double)));
    orders.delete(id);
    orders.delete(double);
    orders.set(one.id, one);
    own.set(numberOf(one), one.id);
  }
}

const named = (product: unknown) => {
  const { id, name, match } = fields(product);
  return { id: text(id), name: text(name), match: list(match).map(text) };
};
const namesOf = (product: unknown): string => JSON.stringify({ ...named(product), id: '' });

/** A product that both computers changed has back the names that one of them gave to another since: they stay there. */
function keepGiven(products: Map<string, unknown>, before: readonly unknown[], changes: Changes): void {
  const came = (id: string) => changes.has(`products/${id}`);
  const known = new Set(
    before.map(named).flatMap(({ id, match }) => match.map((name) => id + normKey(name))),
  );
  const holders = new Map<string, string>();
  for (const { id, match } of [...products.values()].map(named))
    for (const key of match.map(normKey)) {
      const other = holders.get(key) ?? id;
      holders.set(key, id);
      const fresh = [other, id].find((one) => came(one) && !known.has(one + key));
      if (other === id || !fresh) continue;
      const old = fresh === id ? other : id;
      // What didn't come along was given here.
      const from = came(old) ? old : fresh;
      const { match: names } = named(products.get(from));
      products.set(from, {
        ...fields(products.get(from)),
        match: names.filter((name) => normKey(name) !== key),
      });
    }
}

/** Orders that came in here follow what another computer has said of such items. */
function linkItems(
  orders: Map<string, unknown>,
  before: readonly unknown[],
  products: readonly unknown[],
  arrived: readonly string[],
  renamed: readonly string[],
): void {
  if (renamed.length === 0) return;
  const productOf = relinker(before.map(named), products.map(named), renamed);
  const theirs = new Set(arrived);
  for (const [id, value] of orders) {
    if (theirs.has(id)) continue;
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
    if (linked.some((item, i) => item !== items[i])) orders.set(id, unfinished({ ...order, items: linked }));
  }
}

export function numbered(order: unknown): Numbered {
  const { id, source, ref, history, ...rest } = fields(order);
  return { ...rest, id: text(id), source: text(source), ref: text(ref), history: list(history) };
}

/** How much the orders took of each piece of stock. */
function tookOf(orders: unknown[]): Map<string, number> {
  const took = new Map<string, number>();
  for (const order of orders)
    for (const { kind, id, amount } of usedBy(fields(order))) {
      const key = `${kind}/${id}`;
      took.set(key, (took.get(key) ?? 0) + (Number(amount) || 0));
    }
  return took;
}

function counted(kind: string, item: unknown, took: ReadonlyMap<string, number>): unknown {
  const { [LEFT[kind] ?? '']: left, ...rest } = fields(item);
  if (typeof left !== 'number') return item;
  const start = left + (took.get(`${kind}/${idOf(item)}`) ?? 0) - refilledOf(rest);
  return { ...rest, left, counted: thousandths(start) };
}

function leftOf(kind: string, item: unknown, took: ReadonlyMap<string, number>): unknown {
  const { counted: start, left: _, ...rest } = fields(item);
  if (!LEFT[kind] || typeof start !== 'number') return item;
  const left = start + refilledOf(rest) - (took.get(`${kind}/${idOf(item)}`) ?? 0);
  return { ...rest, [LEFT[kind]]: thousandths(left) };
}

const refilledOf = ({ refills }: Fields): number =>
  Object.values(fields(refills)).reduce<number>((sum, more) => sum + (Number(more) || 0), 0);

/** Orders of one file came in at one moment. Marketplaces write the newest first. */
function asInFile(a: unknown, b: unknown): number {
  const day = (order: unknown) => text(fields(order).date);
  const number = (order: unknown) => text(fields(order).ref);
  return day(b).localeCompare(day(a)) || number(b).localeCompare(number(a));
}

function idOf(one: unknown): string {
  return text(fields(one).id);
}
