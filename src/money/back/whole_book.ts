import { fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { ShopBook } from '../core/book.js';
import { FEE_DEFAULTS } from '../core/fees.js';
import { BOOK_VERSION } from '../core/book_version.js';
import {
  CAP,
  cleanFees,
  cleanGone,
  cleanOrder,
  cleanProduct,
  cleanSettings,
  cleanSpool,
  cleanThing,
} from './records.js';
import { settled, withoutOldest } from './orders.js';
import { isId } from './values.js';

/** The book as a file of any version holds it; a new one when there is none. */
export function readBook(raw: unknown): { book: ShopBook; from: number | null; newer: boolean } {
  if (!isRecord(raw)) return { book: cleanBook({}), from: null, newer: false };
  const from = Number.isInteger(raw.v) && (raw.v as number) >= 0 ? (raw.v as number) : 0;
  let value = raw;
  for (const step of STEPS.slice(from)) value = step(value);
  return { book: cleanBook(value), from, newer: from > BOOK_VERSION };
}

/**
 * Each turns the shape of its place in this list into the next one. There will be no more of them: synced computers put
 * books of all versions since 2 together, so what changes in a record is seen to where records are read.
 */
const STEPS: ((book: Fields) => Fields)[] = [
  ({ stock, sales, ...book }) => ({
    ...book,
    v: 1,
    spools: book.spools ?? list(stock).map(oldSpool),
    orders: book.orders ?? list(sales).map(oldSale),
  }),
  (book) => {
    const fees = { ...fields(book.fees) };
    for (const [name, defaults] of Object.entries(FEE_DEFAULTS)) {
      const table = fees[name];
      if (!isRecord(table)) continue;
      const untouched = name === 'tiktok' && table.referralPct === 6 && !table.edited;
      fees[name] = {
        ...table,
        checked: table.checked ?? defaults.checked,
        ...(untouched && { referralPct: 8 }),
      };
    }
    return { ...book, v: 2, fees };
  },
];

function oldSpool(value: unknown): Fields {
  const spool = fields(value);
  return {
    ...spool,
    grams: spool.grams ?? spool.left,
    costPerKg: spool.costPerKg ?? spool.price,
  };
}

function oldSale(value: unknown): Fields {
  const { source = 'manual', ref = '', date, name, qty = 1, amount = 0, productId } = fields(value);
  return { source, ref, date, status: 'shipped', items: [{ name, qty, total: amount, productId }] };
}

function cleanBook(raw: Fields): ShopBook {
  const book = settled({
    v: BOOK_VERSION,
    settings: cleanSettings(raw.settings),
    fees: cleanFees(raw.fees),
    spools: records(raw.spools, cleanSpool, CAP.spools),
    parts: records(raw.parts, (part) => cleanThing(part, 'parts'), CAP.parts),
    packaging: records(raw.packaging, (item) => cleanThing(item, 'packaging'), CAP.packaging),
    gone: records(raw.gone, cleanGone, CAP.gone),
    products: records(raw.products, cleanProduct, CAP.products),
    orders: records(list(raw.orders).slice(-CAP.orders), cleanOrder, CAP.orders),
    removed: records(raw.removed, cleanOrder, CAP.orders),
    alerted: list(raw.alerted).filter(isId).slice(0, 1000),
  });
  return withoutOldest(book);
}

function records<T extends { id: string }>(raw: unknown, clean: (value: unknown) => T, most: number): T[] {
  const byId = new Map<string, T>();
  for (const value of list(raw).slice(0, most)) {
    const record = clean(value);
    if (!byId.has(record.id)) byId.set(record.id, record);
  }
  return [...byId.values()];
}
