import type { ShopBook, Spool, StockItem } from '../core/book.js';
import { leftWords, STOCK_KINDS, type LowStockItem, type StockLeft } from '../core/orders.js';
import { leftOf, nameKeyOf, nameOf } from '../core/recipe_stock.js';

export function lowStock(book: ShopBook): LowStockItem[] {
  return STOCK_KINDS.flatMap((kind) =>
    book[kind].flatMap((item): LowStockItem[] => {
      const lowAt = item.lowAt ?? (kind === 'spools' ? book.settings.lowGrams : book.settings.lowCount);
      const left = leftOf(item);
      // Stock isn't low if there's enough other stock with the same name, such as another roll.
      const isSame = (one: Spool | StockItem) => nameKeyOf(kind, one) === nameKeyOf(kind, item);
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
      ...('grams' in item && { costPerKg: item.costPerKg }),
    })),
  );

/** Returns stock that has just run low, and notes it in the book. It's reported again only after it was refilled. */
export function noteLow(book: ShopBook): { book: ShopBook; fresh: LowStockItem[] } {
  const low = lowStock(book);
  const reported = new Set(book.alerted);
  const fresh = low.filter(({ id }) => !reported.has(id));
  const stillLow = new Set(low.map(({ id }) => id));
  if (fresh.length === 0 && book.alerted.every((id) => stillLow.has(id))) return { book, fresh };
  const alerted = [...book.alerted.filter((id) => stillLow.has(id)), ...fresh.map(({ id }) => id)];
  return { book: { ...book, alerted }, fresh };
}

/** Returns a text such as "Teal PLA: 120 g, Magnet: 4 left and 2 more". */
export function lowWords(items: readonly LowStockItem[]): string {
  const named = items.slice(0, 3).map((item) => `${item.name}: ${leftWords(item)}`);
  return named.join(', ') + (items.length > 3 ? ` and ${items.length - 3} more` : '');
}
