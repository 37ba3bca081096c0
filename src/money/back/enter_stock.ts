import type { OrderFile, Plate, ShopBook, ShopOrder } from '../core/book.js';
import { isFinished, isShipped, type OrderItem } from '../core/orders.js';
import { rootOf } from '../core/plate_id.js';
import { hasBegun } from '../core/plates.js';
import { countsOfProduct, type EarlierFile } from '../core/counts.js';
import {
  finishingBasis,
  finishingOf,
  FINISHING,
  runningPrints,
  isOrderFinished,
  lastPrintOf,
  replaceUsed,
  thousandths,
  withoutFinishing,
  stockUsedBy,
} from '../core/stock_entries.js';
import { needsOfPlate, needsToFinish } from './needs.js';

/*
 * An order keeps entries of the stock that it used (`ShopOrder.used`). They are made here: one for each print when it
 * ends, and one for finishing the order. The top of `core/book.ts` explains this, and the words for it.
 */

/**
 * Updates stock and entries after an order has changed. Returns the book with its new stock, and the order with its
 * new entries. The order still has to be put into the book.
 */
export function updateStock(book: ShopBook, old: ShopOrder, changed: ShopOrder): [ShopBook, ShopOrder] {
  const order = hasValidFinishing(book, old, changed)
    ? changed
    : withFinishing(book, withPrintedPlates(book, changed));
  return [replaceUsed(book, stockUsedBy(old), stockUsedBy(order)), order];
}

/** Whether a changed order keeps its entry for finishing it, whatever recipes say now. */
function hasValidFinishing(book: ShopBook, old: ShopOrder, order: ShopOrder): boolean {
  if (!isOrderFinished(order) || order.used[FINISHING] === undefined) return false;
  // Until now, only an orders file had the order as shipped. It may not have taken its stock yet.
  if (!isMadeHere(old) && isFinishedByHand(order)) return false;
  // Nobody knows what a removed product takes, so the entry stays.
  if (hasGoneProduct(book, [...old.items, ...order.items])) return true;
  return finishingBasis(old) === finishingBasis(order);
}

const isFinishedByHand = ({ history }: ShopOrder): boolean =>
  history.some(({ s, file }) => isFinished(s) && !file);

const hasGoneProduct = ({ products }: ShopBook, items: readonly OrderItem[]): boolean =>
  items.some(({ productId }) => productId && !products.some(({ id }) => id === productId));

/** Returns the order with a new entry for finishing it, or without one if it isn't finished or takes no stock. */
function withFinishing(book: ShopBook, order: ShopOrder): ShopOrder {
  const open = withoutFinishing(order);
  if (!isOrderFinished(order) || !isMadeHere(order)) return open;
  // Sync may have changed an order whose product was removed. It keeps its stock, as in `hasValidFinishing`.
  const kept = hasGoneProduct(book, order.items) ? finishingOf(order) : undefined;
  return { ...open, used: { ...open.used, [FINISHING]: kept ?? needsToFinish(book, order) } };
}

/**
 * Returns the book after adding entries that finished orders lack. The entry for finishing an order is outdated if sync
 * has changed the order's items or prints.
 */
export function withMissingEntries(book: ShopBook): ShopBook {
  let next = book;
  const orders = book.orders.map((order) => {
    if (order.used[FINISHING]) return order;
    const [stocked, complete] = updateStock(next, order, order);
    next = stocked;
    return complete;
  });
  return { ...next, orders };
}

/**
 * Whether the order was finished, or its printing begun, after it came into the book. An order that was imported as
 * shipped was made before that, so it takes no stock.
 */
export const isMadeHere = (order: ShopOrder): boolean =>
  hasBegun(order.file) || stockUsedBy(order).length > 0 || isFinishedByHand(order);

/**
 * Returns the order with an entry for the filament that a print of this plate used. `part`: how much of the plate was
 * printed, from 0 to 1.
 */
export function withPrintEntry(
  book: ShopBook,
  order: ShopOrder,
  plate: Plate,
  part = 1,
  print = lastPrintOf(plate),
): ShopOrder {
  const lines = needsOfPlate(book, order, plate).map((line) => ({
    ...line,
    amount: thousandths(line.amount * part),
  }));
  return { ...order, used: { ...order.used, [print]: lines } };
}

/**
 * Returns the order with entries for printed plates whose entry is missing or empty. It's empty if the order's item
 * was linked to its product only after the print.
 */
const withPrintedPlates = (book: ShopBook, order: ShopOrder): ShopOrder =>
  (order.file?.plates ?? [])
    .filter((plate) => plate.state === 'printed' && !order.used[lastPrintOf(plate)]?.length)
    .reduce((after, plate) => withPrintEntry(book, after, plate), order);

/**
 * Returns the order with entries for its running prints, as if they had printed their whole plates. Called when the
 * order is removed or gets a new print file, because nobody will see how these prints end.
 */
export function withRunningPrints(book: ShopBook, order: ShopOrder): ShopOrder {
  if (!order.file) return order;
  const { used } = order.file.plates.reduce(
    (after, plate) =>
      runningPrints(plate, order.used).reduce(
        (entered, print) => withPrintEntry(book, entered, plate, 1, print),
        after,
      ),
    order,
  );
  // `extra` plates belong to another computer's print file. They are only kept while their prints run.
  const plates = order.file.plates.filter(({ extra }) => !extra);
  return { ...order, used, file: { ...order.file, plates } };
}

/**
 * Returns what an order keeps of its print file when it gets a new one: the pieces of the old file, and the entries of
 * used stock. Parts and packaging of an order that wasn't sent yet return to stock, because they can still be used.
 */
export function asEarlierFile(order: ShopOrder): Pick<ShopOrder, 'used'> & Pick<OrderFile, 'earlier'> {
  const { file, items, status } = order;
  const { [FINISHING]: finishing = [], ...used } = order.used;
  const isSent = isOrderFinished(order) && isShipped(status);
  if (!file && !isSent) return { used };
  const plates = file?.plates ?? [];
  const fileId = rootOf(plates[0]?.id ?? order.id);
  const printedPart = plates.filter(({ state }) => state === 'printed').length / (plates.length || 1);
  const pieces: EarlierFile['pieces'] = {};
  for (const id of new Set(items.flatMap(({ productId }) => productId ?? []))) {
    const { now, held } = countsOfProduct(order, id);
    // For an unfinished order, its printed plates tell how many pieces were made. It may ask for more than that.
    const made = thousandths(isOrderFinished(order) ? now.printed : held * printedPart);
    if (made > 0) pieces[id] = { made, sent: isSent ? now.fitted : 0 };
  }
  const gone = finishing.filter(({ kind }) => isSent || kind === 'spools');
  return {
    used: { ...used, ...(gone.length > 0 && { [`file ${fileId}`]: gone }) },
    earlier: [...(file?.earlier ?? []), { id: fileId, pieces }],
  };
}
