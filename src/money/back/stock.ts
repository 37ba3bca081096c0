import type { ShopBook, Spool, StockItem } from '../core/book.js';
import {
  leftWords,
  STOCK_KINDS,
  type LowStockItem,
  type StockKind,
  type StockLeft,
  type StockLine,
} from '../core/orders.js';
import { leftOf, likeOf, nameOf } from '../core/in_use.js';
import { thousandths } from '../core/used.js';

type Stocked = Pick<ShopBook, StockKind>;

const isSpool = (item: Spool | StockItem): item is Spool => 'grams' in item;

/** The item with that much more, or less, in stock. */
export function withMore<T extends Spool | StockItem>(item: T, amount: number): T {
  const left = thousandths(leftOf(item) + amount);
  return isSpool(item) ? { ...item, grams: left } : { ...item, qty: left };
}

export function lowStock(book: ShopBook): LowStockItem[] {
  return STOCK_KINDS.flatMap((kind) =>
    book[kind].flatMap((item): LowStockItem[] => {
      const lowAt = item.lowAt ?? (kind === 'spools' ? book.settings.lowGrams : book.settings.lowCount);
      const left = leftOf(item);
      // Who has bought the next roll has enough.
      const isSame = (one: Spool | StockItem) => likeOf(kind, one) === likeOf(kind, item);
      if (left > lowAt || book[kind].some((one) => leftOf(one) > lowAt && isSame(one))) return [];
      return [{ kind, id: item.id, name: nameOf(item), left, unit: kind === 'spools' ? 'g' : 'pcs', lowAt }];
    }),
  );
}

export const inStock = (book: ShopBook): StockLeft[] =>
  STOCK_KINDS.flatMap((kind) =>
    book[kind].map((item) => ({
      kind,
      name: nameOf(item),
      left: leftOf(item),
      ...(isSpool(item) && { costPerKg: item.costPerKg }),
    })),
  );

/** What has just run low. It is reported again only after it was filled up. */
export function noteLow(book: ShopBook): { book: ShopBook; fresh: LowStockItem[] } {
  const low = lowStock(book);
  const known = new Set(book.alerted);
  const fresh = low.filter(({ id }) => !known.has(id));
  const still = new Set(low.map(({ id }) => id));
  if (fresh.length === 0 && book.alerted.every((id) => still.has(id))) return { book, fresh };
  const alerted = [...book.alerted.filter((id) => still.has(id)), ...fresh.map(({ id }) => id)];
  return { book: { ...book, alerted }, fresh };
}

/** "Teal PLA: 120 g, Magnet: 4 left and 2 more" */
export function lowWords(items: readonly LowStockItem[]): string {
  const named = items.slice(0, 3).map((item) => `${item.name}: ${leftWords(item)}`);
  return named.join(', ') + (items.length > 3 ? ` and ${items.length - 3} more` : '');
}

/** The stock where these lines are used in place of those `before`; what is gone from it is passed over. */
export function usedInstead<B extends Stocked>(
  book: B,
  before: readonly StockLine[],
  lines: readonly StockLine[],
): B {
  const more = new Map<string, number>();
  for (const { id, amount } of before) more.set(id, (more.get(id) ?? 0) + amount);
  for (const { id, amount } of lines) more.set(id, (more.get(id) ?? 0) - amount);
  if ([...more.values()].every((amount) => amount === 0)) return book;
  const moved = <T extends Spool | StockItem>(items: readonly T[]) =>
    items.map((item) => (more.get(item.id) ? withMore(item, more.get(item.id)!) : item));
  return {
    ...book,
    spools: moved(book.spools),
    parts: moved(book.parts),
    packaging: moved(book.packaging),
  };
}
