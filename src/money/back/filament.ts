import type { Plate, ShopBook, ShopOrder } from '../core/book.js';
import { isFinished, isShipped, wantedIn, type StockKind } from '../core/orders.js';
import { rootOf } from '../core/plate_id.js';
import { ENDED, makesOf, type Sold, type TakenLine } from '../core/sets.js';
import { goingOf, printOf, thousandths } from '../core/used.js';
import { needs } from './stock.js';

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

/** What one plate takes of the order's filament: as much as the slicer said, else an equal part. */
function ofPlate(book: ShopBook, order: ShopOrder, { material, grams }: Plate): TakenLine[] {
  const isOwn = ({ id }: TakenLine) =>
    book.spools.some((spool) => spool.id === id && spool.material === material);
  const filament = needs(book, { items: heldIn(book, order) }).filter(({ kind }) => kind === 'spools');
  const own = filament.some(isOwn) ? filament.filter(isOwn) : filament;
  const total = own.reduce((sum, { amount }) => sum + amount, 0);
  const alike = order.file!.plates.filter((plate) => plate.material === material && !plate.extra).length || 1;
  const part = Math.min(1, grams === null ? 1 / alike : grams / total);
  return own.map((line) => ({ ...line, amount: line.amount * part }));
}

/** The order with what a print of that plate took, up to that part of it. */
export function withPrint(
  book: ShopBook,
  order: ShopOrder,
  plate: Plate,
  part = 1,
  print = printOf(plate),
): ShopOrder {
  const lines = ofPlate(book, order, plate).map((line) => ({
    ...line,
    amount: thousandths(line.amount * part),
  }));
  return { ...order, prints: { ...order.prints, [print]: lines } };
}

/** The order with what its printed plates took, as far as that isn't known yet: their item may just have found its product. */
export const withPrinted = (book: ShopBook, order: ShopOrder): ShopOrder =>
  (order.file?.plates ?? [])
    .filter((plate) => plate.state === 'printed' && !order.prints?.[printOf(plate)]?.length)
    .reduce((after, plate) => withPrint(book, after, plate), order);

/** The order with all that the prints take which still go on: nobody will look at how they end. */
export function withGoing(book: ShopBook, order: ShopOrder): ShopOrder {
  if (!order.file) return order;
  const { prints } = order.file.plates.reduce(
    (after, plate) =>
      goingOf(plate, order).reduce((one, print) => withPrint(book, one, plate, 1, print), after),
    order,
  );
  // What was printed beside the file is over with them.
  const plates = order.file.plates.filter(({ extra }) => !extra);
  return { ...order, prints, file: { ...order.file, plates } };
}

/**
 * The order to be made once more: the filament of its first pieces stays gone, and all of a parcel that was sent. Most of it
 * its prints tell themselves.
 */
export function usedBefore(order: ShopOrder): ShopOrder {
  const { id, taken, file, status, items, prints = {} } = order;
  const isFinal = isFinished(status) && !file?.again;
  const isSent = isFinal && isShipped(status);
  const plates = file?.plates ?? [];
  const gone = taken.filter(({ kind }) => isSent || (kind === 'spools' && file !== null));
  const part = isFinal
    ? Number(isSent || file !== null)
    : plates.filter(({ state }) => state === 'printed').length / (plates.length || 1);
  const made = items.flatMap((item): TakenLine[] => {
    const { now, held, kept } = makesOf(order, item);
    const { printed, fitted } = now;
    const pieces: [StockKind, number][] = isSent
      ? [
          [ENDED.sent, fitted],
          [ENDED.there, -kept],
          [ENDED.broken, kept + printed - fitted],
        ]
      : // What the order asks for by now may never have been printed.
        [[ENDED.there, (isFinal ? printed : held) * part]];
    return pieces.flatMap(([kind, some]) => {
      const amount = thousandths(some);
      return item.productId && amount !== 0 ? [{ kind, id: item.productId, amount }] : [];
    });
  });
  if (gone.length + made.length === 0) return order;
  const beside = new Map(gone.map((line) => [line.id, line]));
  const own = gone.length > 0 ? plates.filter(({ extra }) => !extra) : [];
  for (const line of own.flatMap((plate) => prints[printOf(plate)] ?? [])) {
    const amount = thousandths((beside.get(line.id)?.amount ?? 0) - line.amount);
    beside.set(line.id, { ...line, amount });
  }
  // As often as it was made.
  const name = `sent ${rootOf(plates[0]?.id ?? id)}`;
  return { ...order, prints: { ...prints, [name]: [...beside.values(), ...made] } };
}
