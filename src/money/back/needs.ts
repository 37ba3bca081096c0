import { codeColors } from '../../personalize/back/api.js';
import type { Plate, ShopBook, ShopOrder } from '../core/book.js';
import { filamentOf } from '../core/item_filament.js';
import { stockInUse, nameKeyIn } from '../core/recipe_stock.js';
import { wantedIn, type StockKind, type StockLine } from '../core/orders.js';
import { countsOf, type SoldItem, type SoldOrder } from '../core/counts.js';
import { thousandths, stockUsedByPlates } from '../core/stock_entries.js';

/**
 * Returns the stock that the order's items need by their products' recipes. A set of several pieces needs only one
 * box.
 */
export function needs(book: ShopBook, order: SoldOrder & { items: readonly SoldItem[] }): StockLine[] {
  const lines = new Map<string, StockLine>();
  const add = (kind: StockKind, usual: string, amount: number) => {
    const id = stockInUse(book, kind, usual);
    if (id && amount > 0) lines.set(id, { kind, id, amount: amount + (lines.get(id)?.amount ?? 0) });
  };
  for (const item of order.items) {
    const { printed, fitted, packed } = countsOf(order, item).now;
    const recipe = book.products.find(({ id }) => id === item.productId)?.recipe;
    for (const { spool, grams } of filamentOf(order, item, book, codeColors()))
      add('spools', spool, grams * printed);
    for (const part of recipe?.parts ?? []) add('parts', part.id, part.qty * fitted);
    for (const box of recipe?.packaging ?? []) add('packaging', box.id, box.qty * packed);
  }
  return [...lines.values()];
}

/**
 * Returns the pieces in the order's print file as if they were the order's items. The order itself may have been
 * changed since the file was made.
 */
function itemsInFile({ products }: ShopBook, { items, file }: ShopOrder): SoldItem[] {
  const pieces = file?.madeFor?.pieces ?? [];
  if (pieces.length === 0) return items;
  return pieces.flatMap(({ name, productId, count, code }): SoldItem[] => {
    // If the piece had no product when the file was made, or its product was removed, the item's current product
    // counts.
    const current = products.some(({ id }) => id === productId)
      ? productId
      : items.find((item) => item.name === name)?.productId;
    // The order may have several items of this product, in different colors.
    const ofProduct = wantedIn(items).filter((item) => current && item.productId === current);
    if (code !== null) {
      const { variations } = ofProduct.find(({ codes }) => codes.includes(code)) ?? ofProduct[0] ?? {};
      return [{ productId: current ?? null, name, variations, qty: count, codes: [code] }];
    }
    const sold = ofProduct.reduce((sum, { qty }) => sum + qty, 0);
    return ofProduct.length > 0
      ? ofProduct.map(({ variations, qty }) => ({
          productId: current,
          variations,
          qty: (count * qty) / sold,
        }))
      : [{ productId: current ?? null, qty: count }];
  });
}

/**
 * Returns the filament that printing one plate takes. The slicer's grams say how much it is. Without them, all plates
 * take the same. The recipes' total is more accurate than the slicer's, so a plate never takes more than the other
 * plates have left of that total.
 */
export function needsOfPlate(
  book: ShopBook,
  order: ShopOrder,
  { id: plateId, material, grams, extra }: Plate,
): StockLine[] {
  const sumOf = (lines: readonly StockLine[]) => lines.reduce((sum, { amount }) => sum + amount, 0);
  const isOfMaterial = ({ id }: StockLine) =>
    book.spools.some((spool) => spool.id === id && spool.material === material);
  const needed = needs(book, { items: itemsInFile(book, order) }).filter(({ kind }) => kind === 'spools');
  const filament = needed.some(isOfMaterial) ? needed.filter(isOfMaterial) : needed;
  const total = sumOf(filament);
  const alike = order.file!.plates.filter((plate) => plate.material === material && !plate.extra);
  const others = extra ? [] : alike.filter(({ id }) => id !== plateId);
  const left = Math.max(0, total - sumOf(stockUsedByPlates({ ...order, file: { plates: others } })));
  const part = Math.min(grams ?? total / (alike.length || 1), left) / total;
  return filament.map((line) => ({ ...line, amount: line.amount * part }));
}

/**
 * Returns the stock that finishing an order takes: what its recipes need, minus the filament that its prints used. If
 * they used more than the recipes need, nothing returns to stock.
 */
export function needsToFinish(book: ShopBook, order: ShopOrder): StockLine[] {
  // All rolls of the same filament count together, because the prints may have used an earlier roll.
  const keyOf = ({ kind, id }: StockLine) => nameKeyIn(book, kind, id);
  const printed = new Map<string, number>();
  for (const line of stockUsedByPlates(order))
    printed.set(keyOf(line), line.amount + (printed.get(keyOf(line)) ?? 0));
  return needs(book, order).flatMap((line) => {
    const alreadyPrinted = printed.get(keyOf(line)) ?? 0;
    printed.set(keyOf(line), Math.max(0, alreadyPrinted - line.amount));
    const amount = thousandths(line.amount - alreadyPrinted);
    return amount > 0 ? { ...line, amount } : [];
  });
}
