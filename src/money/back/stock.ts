import type { ShopBook, Spool, StockItem } from '../core/book.js';
import { leftWords, STOCK_KINDS, type LowStockItem, type StockKind, type StockLeft } from '../core/orders.js';
import { codeColors } from '../../personalize/back/api.js';
import { filamentOf } from '../core/filament_of.js';
import { inUse, leftOf, likeIn, likeOf, nameOf } from '../core/in_use.js';
import { makesOf, type Sold, type SoldIn, type TakenLine } from '../core/sets.js';
import { madeFrom, thousandths } from '../core/used.js';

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

/** What finishing the order takes from stock. A set is packed as one. What is made already stays taken from where it was. */
export function needs(book: ShopBook, order: SoldIn & { items: readonly Sold[] }): TakenLine[] {
  const [wanted, lines] = [new Map<string, TakenLine>(), new Map<string, TakenLine>()];
  const put = (into: typeof lines, kind: StockKind, id: string, amount: number) =>
    into.set(id, { kind, id, amount: amount + (into.get(id)?.amount ?? 0) });
  const add = (kind: StockKind, usual: string, amount: number) =>
    put(wanted, kind, inUse(book, kind, usual) ?? usual, amount);
  for (const item of order.items) {
    const { printed, fitted, packed } = makesOf(order, item).now;
    const recipe = book.products.find(({ id }) => id === item.productId)?.recipe;
    for (const { spool, grams } of filamentOf(order, item, book, codeColors()))
      add('spools', spool, grams * printed);
    for (const part of recipe?.parts ?? []) add('parts', part.id, part.qty * fitted);
    for (const box of recipe?.packaging ?? []) add('packaging', box.id, box.qty * packed);
  }
  const made = madeFrom(order).flatMap((line) => (line.amount > 0 ? { ...line } : []));
  for (const { kind, id, amount } of wanted.values()) {
    const like = likeIn(book, kind, id);
    const same = made.filter((line) => line.kind === kind && likeIn(book, kind, line.id) === like);
    let left = amount;
    for (const line of same.toSorted((a, b) => Number(b.id === id) - Number(a.id === id))) {
      const part = Math.min(left, line.amount);
      line.amount -= part;
      left -= part;
      put(lines, kind, line.id, part);
    }
    if (book[kind].some((one) => one.id === id)) put(lines, kind, id, left);
  }
  return [...lines.values()]
    .map((line) => ({ ...line, amount: thousandths(line.amount) }))
    .filter((line) => line.amount !== 0);
}

/** Takes the lines from stock (-1) or gives them back (1); stock that is gone is passed over. */
export function moveStock<B extends Stocked>(book: B, lines: readonly TakenLine[], sign: 1 | -1): B {
  if (lines.length === 0) return book;
  const amounts = new Map<string, number>();
  for (const { kind, id, amount } of lines)
    amounts.set(`${kind} ${id}`, (amounts.get(`${kind} ${id}`) ?? 0) + sign * amount);
  const moved = <T extends Spool | StockItem>(kind: StockKind, items: readonly T[]) =>
    items.map((item) => {
      const amount = amounts.get(`${kind} ${item.id}`);
      return amount ? withMore(item, amount) : item;
    });
  return {
    ...book,
    spools: moved('spools', book.spools),
    parts: moved('parts', book.parts),
    packaging: moved('packaging', book.packaging),
  };
}

/** Gives `before` back to stock and takes the other lines. */
export const takeInstead = <B extends Stocked>(
  book: B,
  before: readonly TakenLine[],
  lines: readonly TakenLine[],
): B => moveStock(moveStock(book, before, 1), lines, -1);
