import type { Plate, ShopBook, ShopOrder, TakenLine } from '../core/book.js';
import { hundredths } from './records.js';
import { needs } from './stock.js';

const isFilament = ({ kind }: TakenLine): boolean => kind === 'spools';

/** What one plate takes of all that its order takes: as much as the slicer said, else an equal part. */
function ofPlate(
  book: ShopBook,
  plates: readonly Plate[],
  { material, grams }: Plate,
  whole: readonly TakenLine[],
): TakenLine[] {
  const isOwn = ({ id }: TakenLine) =>
    book.spools.some((spool) => spool.id === id && spool.material === material);
  const filament = whole.filter(isFilament);
  const own = filament.some(isOwn) ? filament.filter(isOwn) : filament;
  const total = own.reduce((sum, { amount }) => sum + amount, 0);
  const alike = plates.filter((plate) => plate.material === material).length;
  const part = Math.min(1, grams === null ? 1 / alike : grams / total);
  return own.map((line) => ({ ...line, amount: line.amount * part }));
}

/** What is gone of an order's stock even if it is never finished. Parts and packaging are added after the print. */
export function printedOf(
  book: ShopBook,
  { file }: Pick<ShopOrder, 'file'>,
  whole: readonly TakenLine[],
): TakenLine[] {
  const plates = file?.plates ?? [];
  const printed = plates.filter(({ state }) => state === 'printed');
  if (printed.length === 0) return [];
  const filament = whole.filter(isFilament);
  if (printed.length === plates.length) return filament;
  const used = printed.flatMap((plate) => ofPlate(book, plates, plate, whole));
  return filament.flatMap((line) => {
    const amount = used.reduce((sum, one) => sum + (one.id === line.id ? one.amount : 0), 0);
    return amount > 0 ? [{ ...line, amount: hundredths(Math.min(line.amount, amount)) }] : [];
  });
}

/**
 * The order after a plate was printed in vain, up to that part of it. It needs as much as ever beside that; what it costs
 * is in the allowance for failed prints.
 */
export function inVain(book: ShopBook, order: ShopOrder, plate: Plate, part = 1): ShopOrder {
  if (part === 0) return order;
  const lines = ofPlate(book, order.file!.plates, plate, needs(book, order)).map((line) => ({
    ...line,
    amount: hundredths(line.amount * part),
  }));
  return { ...order, lost: { ...order.lost, [plate.print ?? plate.id]: lines } };
}
