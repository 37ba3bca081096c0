import { dayKey } from '../../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../../core/book.js';
import type { ImportKind } from '../../core/channels.js';
import { isMade, isSummaryLine, MOST_WORDS, wantedOf, type OrderItem } from '../../core/orders.js';
import {
  AMOUNTS,
  isLeftOut,
  knowsMore,
  numberOf,
  typedDiscount,
  typedNumber,
} from '../../core/same_order.js';
import { nextStep, reopenedAt } from '../../core/history.js';
import { goingBy, matcher } from '../../core/match.js';
import { linkOrders, newOrderId, withRemoved } from '../orders.js';
import { hasUsed, withStock } from '../used.js';
import type { Pace } from '../pace.js';
import { CAP, cleanOrder } from '../records.js';
import { str } from '../values.js';
import { NOTE_PARTS, type ImportedOrder } from './rows.js';

/** An order of a file, and what the book would hold of it if it were new. */
export interface Incoming {
  from: ImportedOrder;
  clean: ShopOrder;
}

export function incoming(from: ImportedOrder, now: number): Incoming {
  return { from, clean: cleanOrder(from, now) };
}

export interface Choices {
  /** Item names to the ids of products. */
  links: Readonly<Record<string, unknown>>;
  /** Sales typed by hand with an order's number are that order. */
  typedToo: boolean;
}

/** The book with the file's orders: new ones added, known ones brought up to date. Each order is there once. */
export async function mergeFile(
  before: ShopBook,
  file: readonly Incoming[],
  kind: ImportKind,
  { links, typedToo }: Choices,
  now: number,
  pace: Pace,
): Promise<{ book: ShopBook; added: number; updated: number }> {
  const typed = new Map(typedToo ? before.orders.map((order, place) => [typedNumber(order), place]) : []);
  // What was removed as the double of a typed sale stays away.
  const wanted = before.removed.length > 0 ? file.filter(({ from }) => !typed.has(from.ref)) : [];
  const numbers = new Set(wanted.map(({ from }) => numberOf(from)));
  const book = withRemoved(before, (order) => numbers.has(numberOf(order)), now);
  const products = withLinks(book.products, links);
  const find = matcher(products);
  const linked = (items: ShopOrder['items']): ShopOrder['items'] =>
    items.map((item) => ({ ...item, productId: find(item) ?? chosen(item.name) }));
  const chosen = (name: string) =>
    products.find(({ id }) => Object.hasOwn(links, name) && links[name] === id)?.id ?? null;

  const orders = [...book.orders];
  const places = new Map(orders.map((order, place) => [numberOf(order), place]));
  const ids = new Set([...orders, ...book.removed].map(({ id }) => id));
  const newest = newestOf(file.map(({ from }) => from));
  let stocked = book;
  let updated = 0;
  for (const [i, { from, clean }] of file.entries()) {
    if (i % 100 === 0) await pace(i / file.length);
    const place = places.get(numberOf(from)) ?? typed.get(from.ref);
    if (place === undefined) {
      // It may have arrived as shipped: what it used was gone before the book knew of it, so no stock is taken.
      const id = newOrderId(clean, ids);
      // The same on every computer that brings it in, so that there is nothing to put together.
      const added = noonOf(clean.date) - DAY;
      const at = clean.status === 'cancelled' ? noonOf(newest) : added;
      const history = [{ s: clean.status, at, file: true as const }];
      orders.push({
        ...clean,
        id,
        items: linked(clean.items),
        history,
        added,
        cameIn: now,
      });
      continue;
    }
    const order = orders[place]!;
    const patch = news(order, file[i]!, kind, newest);
    if (order.source !== from.source) patch.source = from.source;
    const lines = missingLines(order, clean, kind);
    if (lines.length > 0) {
      patch.items = [...named(order), ...linked(lines)];
      patch.codes = [...new Set([...order.codes, ...clean.codes])].slice(0, CAP.codes);
    }
    // What was canceled of a finished order was made all the same, so its stock stays as it is.
    const isTyped = order.source !== 'manual' && order.byHand?.includes('items');
    const isTold = from.items.some(({ canceled }) => canceled !== undefined);
    if (isTold && !isTyped && [...order.items, ...clean.items].some(({ canceled }) => canceled))
      patch.items = lessCanceled(patch.items ?? order.items, clean.items);
    if (patch.status) patch.history = nextStep(order.history, { s: patch.status, at: now, file: true });
    const changed = { ...order, ...patch };
    // What a file has as shipped takes no stock, but for an order that has begun to.
    if (patch.status === 'shipped' && !hasUsed(order)) orders[place] = changed;
    else if (patch.status || patch.items) [stocked, orders[place]] = withStock(stocked, order, changed);
    else if (Object.keys(patch).length > 0) orders[place] = changed;
    updated++;
  }
  // What the seller has said of an item holds for earlier orders, too.
  const told = products.flatMap(({ id }) => (Object.values(links).includes(id) ? [id] : []));
  const merged = linkOrders({ ...stocked, orders }, products, told).book;
  return { book: merged, added: orders.length - before.orders.length, updated };
}

/** The day of the last order; empty where there is none. */
export const newestOf = (orders: readonly ImportedOrder[]): string =>
  orders.reduce((last, { date }) => (date > last ? date : last), '');

const DAY = 86_400_000;
const noonOf = (date: string): number => Date.parse(`${date}T12:00Z`);

/**
 * What the file knows better than the book, its items aside. What the seller changed by hand stays. `newest`: the day
 * of the file's last order.
 */
export function news(
  order: ShopOrder,
  incoming: Incoming,
  kind: ImportKind,
  newest: string,
): Partial<ShopOrder> {
  const { from } = incoming;
  const patch: Partial<ShopOrder> = {};
  const free = (field: string) => !order.byHand?.some((one) => one === field);
  const told = Object.fromEntries(AMOUNTS.map((key) => [key, free(key) ? order[key] : from[key]]));
  // An older file must not undo a refund.
  if (!knowsMore(told, from)) {
    for (const key of AMOUNTS) {
      const amount = from[key];
      // Etsy's Order Items file tells neither refunds nor real fees. It only fills in what an earlier one hadn't.
      const better = kind !== 'etsy_items' || (order[key] === 0 && order.processingActual === null);
      if (amount != null && amount !== order[key] && better && free(key)) patch[key] = amount;
    }
    const discount = typedDiscount(order, from);
    if (!free('discount') && discount !== order.discount) patch.discount = discount;
  }
  if (from.date !== order.date && !from.datesMoved && free('date')) patch.date = from.date;
  const note = str(noteOf(order, incoming, kind), MOST_WORDS);
  if (note !== order.note) {
    patch.note = note;
    patch.codes = [...new Set([...order.codes, ...newCodes(order, from.codes)])].slice(0, CAP.codes);
  }
  if (from.buyer && !order.buyer) patch.buyer = str(from.buyer, 80);
  if (from.tracking && !order.tracking) patch.tracking = str(from.tracking, 60);
  // The same spreadsheet has moved both dates.
  if (from.shippedOn && order.shippedOn && order.shippedOn < from.date && patch.date)
    patch.shippedOn = from.shippedOn;

  // Nothing that was returned is sold again, but a buyer's wish to cancel may have been refused: then it was posted later.
  const canceled = order.history.findLast(({ s }) => s === 'cancelled');
  const isSentBefore = (at: number) => !from.shippedOn || from.shippedOn <= dayKey(at);
  const revived = order.status === 'cancelled' && (!free('status') || !canceled || isSentBefore(canceled.at));
  // A parcel that had left, or only had its label, says nothing of what is printed since.
  const reopened = reopenedAt(order.history);
  const isLeft = reopened !== undefined && (isSentBefore(reopened) || from.shippedOn === order.shippedOn);
  if (from.status === 'shipped' && !isMade(order.status) && !revived && !isLeft) {
    patch.status = 'shipped';
    if (from.shippedOn) patch.shippedOn = from.shippedOn;
  }
  if (from.status === 'cancelled' && order.status !== 'cancelled') patch.status = 'cancelled';
  // TikTok names a buyer's wish to cancel too. A file from after that day says whether it was refused.
  const isWanted = kind === 'tiktok' && from.status === 'new' && free('status');
  if (order.status === 'cancelled' && isWanted && canceled && newest > dayKey(canceled.at)) {
    const before = order.history[order.history.indexOf(canceled) - 1]?.s ?? 'new';
    // What was made by then needn't be made again.
    patch.status = isMade(before) ? before : 'new';
  }
  return patch;
}

/** Those that the order lacks, but for what the seller has taken out of it. */
export const newCodes = (order: ShopOrder, codes: readonly string[]): string[] =>
  codes.filter((code) => !order.codes.some((known) => isSameCode(known, code)) && !isLeftOut(order, code));

/**
 * A code whose offer wasn't saved stands in the book as it was typed, with its gaps and the word behind it. One that ends in
 * the two letters of its check is whole: what only begins like it was cut off, and may be another name.
 */
const isSameCode = (known: string, code: string): boolean =>
  bare(known) === bare(code) || (!/-\s*\w\w$/.test(known) && bare(known).startsWith(bare(code)));
const bare = (code: string): string => code.replace(/[^a-z\d]/gi, '');

/**
 * The order's note with what only the file tells: what was written there since, and the codes of items that the book has
 * otherwise. Which of them count is asked when the order is made.
 */
function noteOf(order: ShopOrder, { from, clean }: Incoming, kind: ImportKind): string {
  const { note, source, byHand = [] } = order;
  const isFree = (field: 'note' | 'items') => source === 'manual' || !byHand.includes(field);
  if (!isFree('note')) return note;
  const added = missingLines(order, clean, kind).flatMap(({ codes }) => codes);
  const items = isFree('items') ? from.items : [];
  const coded = items.flatMap(({ codes, variations }) =>
    newCodes(order, codes).some((code) => !added.includes(code)) ? variations : [],
  );
  const told = [...(from.note ?? '').split(NOTE_PARTS), ...coded].filter(Boolean);
  // Its buyer has gone on writing.
  const longer = (part: string) => told.find((one) => part && !told.includes(part) && one.startsWith(part));
  const known = note.split(NOTE_PARTS).map((part) => longer(part) ?? part);
  const more = told.filter((one) => !known.some((part) => part.includes(one)));
  return [...known, ...more].filter(Boolean).join(NOTE_PARTS);
}

/** The order's items without the line of an Orders file, which only knows how many there were. */
const named = ({ items }: ShopOrder): ShopOrder['items'] =>
  items.every(({ name }) => isSummaryLine(name)) ? [] : items;

/** Items of the file that the book lacks, as where a damaged row was left out before. */
export function missingLines(order: ShopOrder, clean: ShopOrder, kind: ImportKind): ShopOrder['items'] {
  const known = named(order);
  if (kind === 'etsy_orders' ? order.items.length > 0 : known.length > 0 && order.byHand?.includes('items'))
    return [];
  const left = [...known];
  const missing = clean.items.filter((item) => {
    const place = left.findIndex((one) => isSameLine(one, item));
    if (place >= 0) left.splice(place, 1);
    return place < 0;
  });
  // What is left has another name by now.
  return missing.slice(left.length);
}

const isSameLine = (a: OrderItem, b: OrderItem): boolean =>
  a.variations === b.variations && (a.name === b.name || (a.listingId !== '' && a.listingId === b.listingId));

/** The items with as many canceled pieces as the file has. The seller may have taken them out already. */
function lessCanceled(items: ShopOrder['items'], file: ShopOrder['items']): ShopOrder['items'] {
  const lines = file.map((line) => ({ line, left: wantedOf(line) }));
  // What the book doesn't know may have another variation's name by now.
  const fresh = lines.filter(({ line }) => !items.some((item) => isSameLine(line, item)));
  return items.map((item) => {
    const exact = lines.filter(({ line }) => isSameLine(line, item));
    const renamed = fresh.filter(({ line }) => isSameLine({ ...line, variations: item.variations }, item));
    const same = exact.length > 0 ? exact : renamed;
    if (same.length === 0) return item;
    if (!same.some(({ line }) => line.canceled)) return { ...item, canceled: 0 };
    let canceled = item.qty;
    for (const one of same) {
      const wanted = Math.min(one.left, canceled);
      one.left -= wanted;
      canceled -= wanted;
    }
    return { ...item, canceled };
  });
}

/** The products, going by the item names that the seller has given to them. */
function withLinks(
  products: ShopBook['products'],
  links: Readonly<Record<string, unknown>>,
): ShopBook['products'] {
  return Object.entries(links)
    .slice(0, 200)
    .filter(([, id]) => products.some((one) => one.id === id))
    .reduce((known, [name, id]) => goingBy(known, String(id), str(name, 200)), products);
}
