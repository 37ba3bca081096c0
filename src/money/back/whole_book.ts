import { everyField, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { ShopBook } from '../core/book.js';
import { BOOK_VERSION } from '../core/book_version.js';
import { upgradedBook, versionOf } from '../core/upgrades.js';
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
import { withoutOldest } from './orders.js';
import { withMissingEntries } from './enter_stock.js';
import { isId } from './values.js';

/** Returns the book that a file of any version holds, or a new one if there is no file (then `from` is null). */
export function readBook(raw: unknown): { book: ShopBook; from: number | null; newer: boolean } {
  if (!isRecord(raw)) return { book: cleanBook({}), from: null, newer: false };
  const from = versionOf(raw);
  return { book: cleanBook(upgradedBook(raw)), from, newer: from > BOOK_VERSION };
}

function cleanBook(raw: Fields): ShopBook {
  const book = everyField<ShopBook>({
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
  return withoutOldest(withMissingEntries(book));
}

function records<T extends { id: string }>(raw: unknown, clean: (value: unknown) => T, most: number): T[] {
  const byId = new Map<string, T>();
  for (const value of list(raw).slice(0, most)) {
    const record = clean(value);
    if (!byId.has(record.id)) byId.set(record.id, record);
  }
  return [...byId.values()];
}
