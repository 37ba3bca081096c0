import { codeColors } from '../../personalize/back/api.js';
import type { Plate, ShopBook, ShopOrder } from '../core/book.js';
import { filamentOf } from '../core/filament_of.js';
import { inUse, likeIn } from '../core/in_use.js';
import { wantedIn, type StockKind, type StockLine } from '../core/orders.js';
import { countsOf, type Sold, type SoldIn } from '../core/counts.js';
import { thousandths, usedByPlates } from '../core/used.js';

/** What the order's items take from stock, by their recipes. A set is packed as one. */
export function needs(book: ShopBook, order: SoldIn & { items: readonly Sold[] }): StockLine[] {
  const lines = new Map<string, StockLine>();
  const add = (kind: StockKind, usual: string, amount: number) => {
    const id = inUse(book, kind, usual);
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

/** What the order's file holds: by now it may ask for other pieces. */
function heldIn({ products }: ShopBook, { items, file }: ShopOrder): Sold[] {
  const pieces = file?.madeFor?.pieces ?? [];
  if (pieces.length === 0) return items;
  return pieces.flatMap(({ name, productId, count, code }): Sold[] => {
    // Its item may have found its product since.
    const found = products.some(({ id }) => id === productId)
      ? productId
      : items.find((item) => item.name === name)?.productId;
    // They may be sold in several colors.
    const same = wantedIn(items).filter((item) => found && item.productId === found);
    if (code !== null) {
      const { variations } = same.find(({ codes }) => codes.includes(code)) ?? same[0] ?? {};
      return [{ productId: found ?? null, name, variations, qty: count, codes: [code] }];
    }
    const sold = same.reduce((sum, { qty }) => sum + qty, 0);
    return same.length > 0
      ? same.map(({ variations, qty }) => ({ productId: found, variations, qty: (count * qty) / sold }))
      : [{ productId: found ?? null, qty: count }];
  });
}

/**
 * What one plate takes of the filament for all pieces in the order's file: as much as the slicer said, else an equal part. Its
 * recipes know better, so there is no more than the other plates have left.
 */
export function needsOfPlate(
  book: ShopBook,
  order: ShopOrder,
  { id: own, material, grams, extra }: Plate,
): StockLine[] {
  const sumOf = (lines: readonly StockLine[]) => lines.reduce((sum, { amount }) => sum + amount, 0);
  const isOfIt = ({ id }: StockLine) =>
    book.spools.some((spool) => spool.id === id && spool.material === material);
  const all = needs(book, { items: heldIn(book, order) }).filter(({ kind }) => kind === 'spools');
  const filament = all.some(isOfIt) ? all.filter(isOfIt) : all;
  const total = sumOf(filament);
  const alike = order.file!.plates.filter((plate) => plate.material === material && !plate.extra);
  const others = extra ? [] : alike.filter(({ id }) => id !== own);
  const left = Math.max(0, total - sumOf(usedByPlates({ ...order, file: { plates: others } })));
  const part = Math.min(grams ?? total / (alike.length || 1), left) / total;
  return filament.map((line) => ({ ...line, amount: line.amount * part }));
}

/** What finishing the order takes beyond what was printed for it. What was printed is gone, also when that is more. */
export function needsToFinish(book: ShopBook, order: ShopOrder): StockLine[] {
  // It may have been printed of an earlier roll of the same filament.
  const like = ({ kind, id }: StockLine) => likeIn(book, kind, id);
  const printed = new Map<string, number>();
  for (const line of usedByPlates(order))
    printed.set(like(line), line.amount + (printed.get(like(line)) ?? 0));
  return needs(book, order).flatMap((line) => {
    const own = printed.get(like(line)) ?? 0;
    printed.set(like(line), Math.max(0, own - line.amount));
    const amount = thousandths(line.amount - own);
    return amount > 0 ? { ...line, amount } : [];
  });
}
