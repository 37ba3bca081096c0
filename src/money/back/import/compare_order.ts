import { dayKey } from '../../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../../core/book.js';
import type { ImportKind } from '../../core/channels.js';
import { isFinished } from '../../core/orders.js';
import { isHalfPrinted, isOnPrinter } from '../../core/plates.js';
import { numberOf, typedNumber } from '../../core/same_order.js';
import { isMadeHere } from '../enter_stock.js';
import { needs } from '../needs.js';
import { changesFrom, missingLines, newCodes, type Incoming } from './merge.js';

/** If an order was shipped within this time, perhaps only its label was bought. In milliseconds. */
const LABEL_LEAD = 3 * 86_400_000;

/** What the seller should know about an order of the file before it comes in. */
export type Remark =
  /** The seller has typed a sale of the same day and price without an order number. It may be this order. */
  | 'maybe typed'
  /** The file has the order as canceled, but a printer is at work on it. */
  | 'still printing'
  /** The file has the order as shipped, but some of its plates are unprinted. */
  | 'half printed'
  /** Shipped within the last three days, but not printed here: perhaps only its label was bought. */
  | 'maybe only labeled'
  /** Shipped in the file, but neither printed nor finished here. So what it used is still counted in stock. */
  | 'stock not taken'
  /** The file has a buyer's code that the book lacks. */
  | 'other code';

export interface ComparedOrder {
  order: Incoming;
  /** "typed": the seller has typed a sale with the same number, which is probably this order. */
  state: 'new' | 'changed' | 'same' | 'typed';
  remarks: Remark[];
}

/** Returns a function that compares an order of a file with the book. `newest`: the date of the file's last order. */
export function orderComparer(
  { book, now }: { book: ShopBook; now: number },
  kind: ImportKind,
  newest: string,
): (order: Incoming) => ComparedOrder {
  const byNumber = new Map(book.orders.map((order) => [numberOf(order), order]));
  const byTypedNumber = new Map(book.orders.map((order) => [typedNumber(order), order]));
  const unnumberedSales = new Set(
    book.orders.filter(({ ref, status }) => ref === '' && status !== 'cancelled').map(saleKey),
  );
  const labelDay = dayKey(now - LABEL_LEAD);

  return (order) => {
    const { from, clean } = order;
    const isJustShipped = from.status === 'shipped' && (from.shippedOn ?? labelDay) >= labelDay;
    const old = byNumber.get(numberOf(from));
    if (old) return compareKnown(order, old, isJustShipped);
    const typed = byTypedNumber.get(from.ref);
    if (typed) {
      const isShipped = changesFrom(typed, order, kind, newest).status === 'shipped';
      return { order, state: 'typed', remarks: isShipped ? aboutShipping(typed, isJustShipped) : [] };
    }
    const remarks: Remark[] = [];
    if (unnumberedSales.has(saleKey(clean))) remarks.push('maybe typed');
    if (isJustShipped) remarks.push('maybe only labeled');
    return { order, state: 'new', remarks };
  };

  function compareKnown(order: Incoming, old: ShopOrder, isJustShipped: boolean): ComparedOrder {
    const { clean } = order;
    const changes = changesFrom(old, order, kind, newest);
    const hasNewLines = missingLines(old, clean, kind).length > 0;
    // With Etsy's Orders file, every order that the book has counts as changed.
    const isChanged = kind === 'etsy_orders' || Object.keys(changes).length > 0 || hasNewLines;
    const remarks = changes.status === 'shipped' ? aboutShipping(old, isJustShipped) : [];
    if (changes.status === 'cancelled' && isOnPrinter(old)) remarks.push('still printing');
    // If the seller has corrected the note and then finished the order, they have decided which codes are right.
    const isDecided = old.byHand?.includes('note') && isFinished(old.status);
    const codes = changes.note === undefined ? clean.codes : clean.items.flatMap((item) => item.codes);
    if (!hasNewLines && !isDecided && newCodes(old, codes).length > 0) remarks.push('other code');
    return { order, state: isChanged ? 'changed' : 'same', remarks };
  }

  /** Returns the remarks about an order of the book that the file has as shipped. */
  function aboutShipping(old: ShopOrder, isJustShipped: boolean): Remark[] {
    if (isHalfPrinted(old.file)) return ['half printed'];
    if (isMadeHere(old)) return [];
    return [
      ...(isJustShipped ? (['maybe only labeled'] as const) : []),
      ...(needs(book, old).length > 0 ? (['stock not taken'] as const) : []),
    ];
  }
}

/**
 * Returns what a sale typed without an order number has in common with the marketplace's order. The source is part of
 * it: a sale at a market is never the same as one on Etsy.
 */
const saleKey = ({ source, date, items }: ShopOrder): string =>
  `${source} ${date} ${items.reduce((sum, { total }) => sum + total, 0).toFixed(2)}`;
