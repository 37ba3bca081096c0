import { dayKey } from '../../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../../core/book.js';
import type { ImportKind } from '../../core/channels.js';
import { isFinished, isSummaryLine, MOST_WORDS, wantedOf, type OrderItem } from '../../core/orders.js';
import {
  AMOUNTS,
  isCodeRemoved,
  knowsMore,
  numberOf,
  typedDiscount,
  typedNumber,
} from '../../core/same_order.js';
import { nextStep, reopenedAt } from '../../core/history.js';
import { withNameRemembered, productMatcher } from '../../core/match.js';
import { linkOrders, newOrderId, withRestored } from '../orders.js';
import { isMadeHere, updateStock } from '../enter_stock.js';
import type { Pace } from '../pace.js';
import { CAP, cleanOrder } from '../records.js';
import { str } from '../values.js';
import { NOTE_PARTS, type ImportedOrder } from './rows.js';

/** An order of a file (`from`), and the record that the book would have for it if it were new (`clean`). */
export interface Incoming {
  from: ImportedOrder;
  clean: ShopOrder;
}

export function asIncoming(from: ImportedOrder, now: number): Incoming {
  return { from, clean: cleanOrder(from, now) };
}

export interface Choices {
  /** Which products the seller chose for items: the products' ids by the items' names. */
  links: Readonly<Record<string, unknown>>;
  /** Whether a sale that the seller typed with an order's number is that order. */
  typedToo: boolean;
}

type Items = ShopOrder['items'];

/** What is needed to compare the orders of one file with the book. */
interface FileMerge {
  kind: ImportKind;
  /** The date of the file's last order. */
  newest: string;
  now: number;
  /** Returns items of the file, linked to their products. */
  linked: (items: Items) => Items;
}

/** Returns the book with a file's orders. New orders are added, and known ones are updated. */
export async function mergeFile(
  before: ShopBook,
  file: readonly Incoming[],
  kind: ImportKind,
  { links, typedToo }: Choices,
  now: number,
  pace: Pace,
): Promise<{ book: ShopBook; added: number; updated: number }> {
  const typed = new Map(typedToo ? before.orders.map((order, place) => [typedNumber(order), place]) : []);
  // A removed order isn't restored if the seller has typed the same sale by hand.
  const wanted = before.removed.length > 0 ? file.filter(({ from }) => !typed.has(from.ref)) : [];
  const numbers = new Set(wanted.map(({ from }) => numberOf(from)));
  const book = withRestored(before, (order) => numbers.has(numberOf(order)), now);
  const products = withLinks(book.products, links);
  const find = productMatcher(products);
  const chosen = (name: string) =>
    products.find(({ id }) => Object.hasOwn(links, name) && links[name] === id)?.id ?? null;
  const merge: FileMerge = {
    kind,
    newest: newestOf(file.map(({ from }) => from)),
    now,
    linked: (items) => items.map((item) => ({ ...item, productId: find(item) ?? chosen(item.name) })),
  };

  const orders = [...book.orders];
  const places = new Map(orders.map((order, place) => [numberOf(order), place]));
  const ids = new Set([...orders, ...book.removed].map(({ id }) => id));
  let stocked = book;
  let updated = 0;
  for (const [i, incoming] of file.entries()) {
    if (i % 100 === 0) await pace(i / file.length);
    const { from, clean } = incoming;
    const place = places.get(numberOf(from)) ?? typed.get(from.ref);
    if (place === undefined) {
      orders.push({ ...addedOrder(clean, merge), id: newOrderId(clean, ids) });
      continue;
    }
    const order = orders[place]!;
    const changes = allChanges(order, incoming, merge);
    const changed = { ...order, ...changes };
    // An order that only the file has as shipped takes no stock, unless its printing has begun here.
    const takesStock = changes.status === 'shipped' ? isMadeHere(order) : changes.status || changes.items;
    if (takesStock) [stocked, orders[place]] = updateStock(stocked, order, changed);
    else if (Object.keys(changes).length > 0) orders[place] = changed;
    updated++;
  }
  // The products that the seller has just chosen are also linked to items of earlier orders.
  const chosenIds = products.flatMap(({ id }) => (Object.values(links).includes(id) ? [id] : []));
  const merged = linkOrders({ ...stocked, orders }, products, chosenIds).book;
  return { book: merged, added: orders.length - before.orders.length, updated };
}

/** Returns the date of the last order, or an empty string if there are none. */
export const newestOf = (orders: readonly ImportedOrder[]): string =>
  orders.reduce((last, { date }) => (date > last ? date : last), '');

const DAY = 86_400_000;
const noonOf = (date: string): number => Date.parse(`${date}T12:00Z`);

/**
 * Returns the record of a new order. It takes no stock, even if it's shipped already: what it used was gone before the
 * book knew of it. All times but `cameIn` are the same on every computer that imports the order, so that sync has
 * nothing to merge.
 */
function addedOrder(order: ShopOrder, { newest, now, linked }: FileMerge): ShopOrder {
  const { status } = order;
  const added = noonOf(order.date) - DAY;
  const at = status === 'cancelled' ? noonOf(newest) : added;
  return {
    ...order,
    items: linked(order.items),
    history: [{ s: status, at, file: true }],
    added,
    cameIn: now,
  };
}

function allChanges(order: ShopOrder, incoming: Incoming, merge: FileMerge): Partial<ShopOrder> {
  const { from, clean } = incoming;
  const { kind, newest, now, linked } = merge;
  const changes = changesFrom(order, incoming, kind, newest);
  if (order.source !== from.source) changes.source = from.source;
  const lines = missingLines(order, clean, kind);
  if (lines.length > 0) {
    changes.items = [...namedItems(order), ...linked(lines)];
    changes.codes = [...new Set([...order.codes, ...clean.codes])].slice(0, CAP.codes);
  }
  const areItemsTyped = order.source !== 'manual' && isTyped(order, 'items');
  const tellsCanceled = from.items.some(({ canceled }) => canceled !== undefined);
  if (tellsCanceled && !areItemsTyped && [...order.items, ...clean.items].some(({ canceled }) => canceled))
    changes.items = withCanceled(changes.items ?? order.items, clean.items);
  if (changes.status) changes.history = nextStep(order.history, { s: changes.status, at: now, file: true });
  return changes;
}

const isTyped = ({ byHand = [] }: ShopOrder, field: string): boolean =>
  byHand.some((typed) => typed === field);

/**
 * Returns what the file knows better than the book, except the items. Fields that the seller typed stay. `newest`: the
 * date of the file's last order.
 */
export function changesFrom(
  order: ShopOrder,
  incoming: Incoming,
  kind: ImportKind,
  newest: string,
): Partial<ShopOrder> {
  const { from } = incoming;
  const changes = changedAmounts(order, from, kind);
  if (from.date !== order.date && !from.datesMoved && !isTyped(order, 'date')) changes.date = from.date;
  const note = str(noteOf(order, incoming, kind), MOST_WORDS);
  if (note !== order.note) {
    changes.note = note;
    changes.codes = [...new Set([...order.codes, ...newCodes(order, from.codes)])].slice(0, CAP.codes);
  }
  if (from.buyer && !order.buyer) changes.buyer = str(from.buyer, 80);
  if (from.tracking && !order.tracking) changes.tracking = str(from.tracking, 60);
  // The order can't have been shipped before its own date: a spreadsheet had changed both. The new file corrects them.
  if (from.shippedOn && order.shippedOn && order.shippedOn < from.date && changes.date)
    changes.shippedOn = from.shippedOn;
  return { ...changes, ...changedStatus(order, from, kind, newest) };
}

function changedAmounts(order: ShopOrder, from: ImportedOrder, kind: ImportKind): Partial<ShopOrder> {
  const known = AMOUNTS.map((field) => [field, isTyped(order, field) ? from[field] : order[field]]);
  // If the file is older than the last one, it must not undo a refund.
  if (knowsMore(Object.fromEntries(known), from)) return {};
  const changes: Partial<ShopOrder> = {};
  for (const field of AMOUNTS) {
    const amount = from[field];
    // Etsy's Order Items file has neither refunds nor real fees. So it only fills in amounts that are missing.
    const isBetter = kind !== 'etsy_items' || (order[field] === 0 && order.processingActual === null);
    if (amount != null && amount !== order[field] && isBetter && !isTyped(order, field))
      changes[field] = amount;
  }
  const discount = typedDiscount(order, from);
  if (isTyped(order, 'discount') && discount !== order.discount) changes.discount = discount;
  return changes;
}

function changedStatus(
  order: ShopOrder,
  from: ImportedOrder,
  kind: ImportKind,
  newest: string,
): Pick<Partial<ShopOrder>, 'status' | 'shippedOn'> {
  const { status, history } = order;
  const isCanceled = status === 'cancelled';
  const isCanceledByHand = isCanceled && isTyped(order, 'status');
  const canceled = history.findLast(({ s }) => s === 'cancelled');
  if (from.status === 'cancelled') return isCanceled ? {} : { status: 'cancelled' };
  if (from.status === 'shipped') {
    const isSentBefore = (at: number) => !from.shippedOn || from.shippedOn <= dayKey(at);
    // A returned order stays canceled. But if the buyer only asked to cancel, and the seller refused, the order was
    // shipped later.
    const staysCanceled = isCanceled && (isCanceledByHand || !canceled || isSentBefore(canceled.at));
    // If the seller has reopened the order to print something again, an earlier parcel says nothing about that.
    const reopened = reopenedAt(history);
    const isEarlierParcel =
      reopened !== undefined && (isSentBefore(reopened) || from.shippedOn === order.shippedOn);
    if (isFinished(status) || staysCanceled || isEarlierParcel) return {};
    return { status: 'shipped', ...(from.shippedOn && { shippedOn: from.shippedOn }) };
  }
  // TikTok also marks an order as canceled if its buyer only asked for that. A file from a later day shows whether it
  // was refused. Then the order goes on, and what was made before needn't be made again.
  if (kind !== 'tiktok' || !isCanceled || isCanceledByHand || !canceled || newest <= dayKey(canceled.at))
    return {};
  const before = history[history.indexOf(canceled) - 1]?.s ?? 'new';
  return { status: isFinished(before) ? before : 'new' };
}

/** Returns the codes that the order lacks, except those that the seller has taken out. */
export const newCodes = (order: ShopOrder, codes: readonly string[]): string[] =>
  codes.filter(
    (code) => !order.codes.some((known) => isSameCode(known, code)) && !isCodeRemoved(order, code),
  );

/**
 * Whether two codes are the same. If a code's offer isn't saved on this computer, the book has the code as it was
 * typed, with its spaces and perhaps the next word. So the beginning is enough.
 *
 * A known code that ends with its two check letters is complete. A shorter one with the same beginning was cut off,
 * and may be for another name.
 */
const isSameCode = (known: string, code: string): boolean =>
  bare(known) === bare(code) || (!/-\s*\w\w$/.test(known) && bare(known).startsWith(bare(code)));
const bare = (code: string): string => code.replace(/[^a-z\d]/gi, '');

/**
 * Returns the order's note, plus what the buyer wrote since, and the texts of items with new codes. The seller is
 * asked which codes count when the order is made.
 */
function noteOf(order: ShopOrder, { from, clean }: Incoming, kind: ImportKind): string {
  const { note, source, byHand = [] } = order;
  const isFree = (field: 'note' | 'items') => source === 'manual' || !byHand.includes(field);
  if (!isFree('note')) return note;
  const codesOfNewLines = missingLines(order, clean, kind).flatMap(({ codes }) => codes);
  const items = isFree('items') ? from.items : [];
  const coded = items.flatMap(({ codes, variations }) =>
    newCodes(order, codes).some((code) => !codesOfNewLines.includes(code)) ? variations : [],
  );
  const inFile = [...(from.note ?? '').split(NOTE_PARTS), ...coded].filter(Boolean);
  // If the buyer has continued a text since, the longer version replaces it.
  const longer = (part: string) =>
    inFile.find((text) => part && !inFile.includes(part) && text.startsWith(part));
  const known = note.split(NOTE_PARTS).map((part) => longer(part) ?? part);
  const added = inFile.filter((text) => !known.some((part) => part.includes(text)));
  return [...known, ...added].filter(Boolean).join(NOTE_PARTS);
}

/** Returns the order's items, or none if an Orders file only told how many there are. */
const namedItems = ({ items }: ShopOrder): Items =>
  items.every(({ name }) => isSummaryLine(name)) ? [] : items;

/** Returns items of the file that the book lacks. For example, an earlier import may have left out a damaged row. */
export function missingLines(order: ShopOrder, clean: ShopOrder, kind: ImportKind): Items {
  const known = namedItems(order);
  if (kind === 'etsy_orders' ? order.items.length > 0 : known.length > 0 && order.byHand?.includes('items'))
    return [];
  const left = [...known];
  const missing = clean.items.filter((item) => {
    const place = left.findIndex((one) => isSameLine(one, item));
    if (place >= 0) left.splice(place, 1);
    return place < 0;
  });
  // Items of the book that the file lacks were probably renamed. For each of them, one of the missing items isn't new.
  return missing.slice(left.length);
}

const isSameLine = (a: OrderItem, b: OrderItem): boolean =>
  a.variations === b.variations && (a.name === b.name || (a.listingId !== '' && a.listingId === b.listingId));

/**
 * Returns the items with as many canceled pieces as the file has. The seller may have taken these out already. A
 * finished order keeps the stock that it took for them, because they were made.
 */
function withCanceled(items: Items, file: Items): Items {
  const lines = file.map((line) => ({ line, left: wantedOf(line) }));
  // An item that the book lacks may be a known one whose variation was renamed.
  const fresh = lines.filter(({ line }) => !items.some((item) => isSameLine(line, item)));
  return items.map((item) => {
    const exact = lines.filter(({ line }) => isSameLine(line, item));
    const renamed = fresh.filter(({ line }) => isSameLine({ ...line, variations: item.variations }, item));
    const matching = exact.length > 0 ? exact : renamed;
    if (matching.length === 0) return item;
    if (!matching.some(({ line }) => line.canceled)) return { ...item, canceled: 0 };
    let canceled = item.qty;
    for (const match of matching) {
      const wanted = Math.min(match.left, canceled);
      match.left -= wanted;
      canceled -= wanted;
    }
    return { ...item, canceled };
  });
}

/** Returns the products with the item names that the seller has linked to them. */
function withLinks(
  products: ShopBook['products'],
  links: Readonly<Record<string, unknown>>,
): ShopBook['products'] {
  return Object.entries(links)
    .slice(0, 200)
    .filter(([, id]) => products.some((one) => one.id === id))
    .reduce((known, [name, id]) => withNameRemembered(known, String(id), str(name, 200)), products);
}
