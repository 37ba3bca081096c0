import { fields, list, text } from '../../base/core/read.js';
import type { Plate, ShopBook, Spool, StockItem } from './book.js';
import { isFinished, isStep, type StockKind, type StockLine } from './orders.js';
import { leftOf } from './recipe_stock.js';
import { isRemoved } from './removed.js';

/** The key of the entry for finishing an order: what it took beyond its prints. */
export const FINISHING = 'finishing';

/**
 * The key of that entry after sync has changed the order's items or prints. My shop replaces the entry when it opens the
 * book. It still has to know from which rolls the order was made, or it would take the filament from a new one again.
 */
export const OUTDATED_FINISHING = 'finishing before sync';

/**
 * Rounds grams and pieces to thousandths, so that the sums of thousands of orders stay right. Pieces may be
 * fractions: a candle may take 0.125 of a part that is counted in kilos.
 */
export const thousandths = (n: number): number => Math.round(n * 1000 + 1e-6) / 1000;

/**
 * Returns the key of a plate's last print in the order's entries. If the seller said that the plate is printed, that
 * is the plate's own id.
 */
export const lastPrintOf = ({ id, print }: Pick<Plate, 'id' | 'print'>): string => print ?? id;

/** Returns the plate's prints that haven't ended yet, on any computer. A print that ended has an entry in `used`. */
export const runningPrints = (
  plate: Pick<Plate, 'id' | 'state' | 'print' | 'alsoPrints'>,
  used: object,
): string[] =>
  [...(plate.state === 'printing' ? [lastPrintOf(plate)] : []), ...(plate.alsoPrints ?? [])].filter(
    (print) => !(print in used),
  );

/**
 * Returns what an order took from stock, by cause. Like all functions here, it also reads orders as another computer
 * sent them.
 */
const stockEntries = (order: object): Record<string, StockLine[]> =>
  fields(fields(order).used) as Record<string, StockLine[]>;

export const stockUsedBy = (order: object): StockLine[] => Object.values(stockEntries(order)).flat();

/** Returns what the last print of each plate took, even if it failed. Finishing the order takes that much less. */
export function stockUsedByPlates(order: object): StockLine[] {
  const plates = list(fields(fields(order).file).plates) as Plate[];
  return plates.flatMap((plate) => (!plate.extra && stockEntries(order)[lastPrintOf(plate)]) || []);
}

/**
 * Whether an order has taken all the stock that it needs. An order that was sent counts as unfinished while something
 * is printed once more for it.
 */
export function isOrderFinished(order: object): boolean {
  const { status, file } = fields(order);
  return isStep(status) && isFinished(status) && fields(file).again !== true && !isRemoved(order);
}

/** Returns an order's items and prints as text. While it stays the same, the order's `FINISHING` entry stays valid. */
export const finishingBasis = (order: object): string =>
  [
    ...list(fields(order).items).map((item) => `${text(fields(item).productId)} ${Number(fields(item).qty)}`),
    ...stockUsedByPlates(order).map(({ id, amount }) => `${id} ${amount}`),
  ].join();

/** Returns what finishing the order took, even if that entry is outdated. Undefined if there's none. */
export const finishingOf = (order: object): StockLine[] | undefined =>
  stockEntries(order)[FINISHING] ?? stockEntries(order)[OUTDATED_FINISHING];

/** Returns an order without its entry for finishing it. */
export function withoutFinishing<O extends object>(order: O): O {
  const { [FINISHING]: _, [OUTDATED_FINISHING]: __, ...used } = stockEntries(order);
  return { ...order, used };
}

/** Returns an order whose items sync has changed. My shop has to work out its entry for finishing it again. */
export function withOutdatedFinishing<O extends object>(order: O): O {
  const [lines, open] = [finishingOf(order), withoutFinishing(order)];
  return lines ? { ...open, used: { ...stockEntries(open), [OUTDATED_FINISHING]: lines } } : open;
}

type Stocked = Pick<ShopBook, StockKind>;

/** Returns the same piece of stock with `amount` more of it. */
export function withMore<T extends Spool | StockItem>(item: T, amount: number): T {
  const left = thousandths(leftOf(item) + amount);
  return 'grams' in item ? { ...item, grams: left } : { ...item, qty: left };
}

/** Returns the book's stock after `before` was returned and `lines` were taken. Stock that was removed is ignored. */
export function replaceUsed<B extends Stocked>(
  book: B,
  before: readonly StockLine[],
  lines: readonly StockLine[],
): B {
  const differences = new Map<string, number>();
  for (const { id, amount } of before) differences.set(id, (differences.get(id) ?? 0) + amount);
  for (const { id, amount } of lines) differences.set(id, (differences.get(id) ?? 0) - amount);
  if ([...differences.values()].every((amount) => amount === 0)) return book;
  const corrected = <T extends Spool | StockItem>(items: readonly T[]) =>
    items.map((item) => (differences.get(item.id) ? withMore(item, differences.get(item.id)!) : item));
  return {
    ...book,
    spools: corrected(book.spools),
    parts: corrected(book.parts),
    packaging: corrected(book.packaging),
  };
}
