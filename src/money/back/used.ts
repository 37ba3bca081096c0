import type { OrderFile, Plate, ShopBook, ShopOrder } from '../core/book.js';
import { isFinished, isShipped, type OrderItem } from '../core/orders.js';
import { rootOf } from '../core/plate_id.js';
import { countsOfProduct, type EarlierFile } from '../core/counts.js';
import {
  basisOf,
  FINISHING,
  goingOf,
  isDone,
  printOf,
  thousandths,
  unfinished,
  usedBy,
} from '../core/used.js';
import { needsOfPlate, needsToFinish } from './needs.js';
import { usedInstead } from './stock.js';

/*
 * Whatever an order takes from stock is entered here: by its prints as they end, and by finishing it.
 */

/** The stock and the order as they are once it was changed. */
export function withStock(book: ShopBook, old: ShopOrder, changed: ShopOrder): [ShopBook, ShopOrder] {
  if (isFinal(book, old, changed)) return [usedInstead(book, usedBy(old), usedBy(changed)), changed];
  const open = withPrinted(book, unfinished(changed));
  const stocked = usedInstead(book, usedBy(old), usedBy(open));
  if (!isDone(open) || !hasUsed(open)) return [stocked, open];
  const finishing = needsToFinish(stocked, open);
  const order = { ...open, used: { ...open.used, [FINISHING]: finishing } };
  return [usedInstead(stocked, [], finishing), order];
}

/**
 * Whether a finished order stays what it was made of, whatever recipes say by now: it holds the same, or a product that is
 * gone. Of that nobody knows anymore what it takes.
 */
function isFinal({ products }: ShopBook, old: ShopOrder, order: ShopOrder): boolean {
  const isGone = ({ productId }: OrderItem) => productId && !products.some(({ id }) => id === productId);
  const isSame = basisOf(old) === basisOf(order) || [...old.items, ...order.items].some(isGone);
  return isDone(order) && order.used[FINISHING] !== undefined && isSame;
}

/** The book where each order has entered what it took, also one that sync has just made of two computers'. */
export function settled(book: ShopBook): ShopBook {
  let next = book;
  const orders = book.orders.map((order) => {
    if (order.used[FINISHING]) return order;
    const [stocked, whole] = withStock(next, order, order);
    next = stocked;
    return whole;
  });
  return { ...next, orders };
}

/** Whether its stock went while it was in the book: what a file brought in as shipped was printed before that. */
export const hasUsed = (order: ShopOrder): boolean =>
  usedBy(order).length > 0 || order.history.some(({ s, file }) => isFinished(s) && !file);

/** The order with what a print of that plate took, up to that part of it. */
export function withPrint(
  book: ShopBook,
  order: ShopOrder,
  plate: Plate,
  part = 1,
  print = printOf(plate),
): ShopOrder {
  const lines = needsOfPlate(book, order, plate).map((line) => ({
    ...line,
    amount: thousandths(line.amount * part),
  }));
  return { ...order, used: { ...order.used, [print]: lines } };
}

/** The order with what its printed plates took, as far as that isn't known yet: their item may just have found its product. */
export const withPrinted = (book: ShopBook, order: ShopOrder): ShopOrder =>
  (order.file?.plates ?? [])
    .filter((plate) => plate.state === 'printed' && !order.used[printOf(plate)]?.length)
    .reduce((after, plate) => withPrint(book, after, plate), order);

/** The order with all that the prints take which still go on: nobody will look at how they end. */
export function withGoing(book: ShopBook, order: ShopOrder): ShopOrder {
  if (!order.file) return order;
  const { used } = order.file.plates.reduce(
    (after, plate) =>
      goingOf(plate, order.used).reduce((one, print) => withPrint(book, one, plate, 1, print), after),
    order,
  );
  // What was printed beside the file is over with them.
  const plates = order.file.plates.filter(({ extra }) => !extra);
  return { ...order, used, file: { ...order.file, plates } };
}

/**
 * What stays of an order when another print file takes its file's place: the pieces that it made, and what it used. Of what
 * finishing it took, that is all that left in a parcel, or else the filament of the first pieces.
 */
export function madeBefore(order: ShopOrder): Pick<ShopOrder, 'used'> & Pick<OrderFile, 'earlier'> {
  const { file, items, status } = order;
  const { [FINISHING]: last = [], ...used } = order.used;
  const isSent = isDone(order) && isShipped(status);
  if (!file && !isSent) return { used };
  const plates = file?.plates ?? [];
  const id = rootOf(plates[0]?.id ?? order.id);
  const printed = plates.filter(({ state }) => state === 'printed').length / (plates.length || 1);
  const pieces: EarlierFile['pieces'] = {};
  for (const id of new Set(items.flatMap(({ productId }) => productId ?? []))) {
    const { now, held } = countsOfProduct(order, id);
    // What the order asks for by now may never have been printed.
    const made = thousandths(isDone(order) ? now.printed : held * printed);
    if (made > 0) pieces[id] = { made, sent: isSent ? now.fitted : 0 };
  }
  const gone = last.filter(({ kind }) => isSent || kind === 'spools');
  return {
    used: { ...used, ...(gone.length > 0 && { [`file ${id}`]: gone }) },
    earlier: [...(file?.earlier ?? []), { id, pieces }],
  };
}
