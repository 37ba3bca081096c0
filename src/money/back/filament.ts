import type { Plate, PlateState, ShopBook, ShopOrder, TakenLine } from '../core/book.js';
import { isFinished } from '../core/orders.js';
import { hundredths } from './records.js';
import { moveStock, needs, withMore } from './stock.js';

const isFilament = ({ kind }: TakenLine): boolean => kind === 'spools';

export const isBrokenOff = (state: PlateState): boolean => state === 'stopped' || state === 'failed';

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
 * The book after a plate was printed in vain, up to that part of it. The order needs as much as ever, so this is taken
 * off as the seller would by hand; what it costs is in the allowance for failed prints.
 */
export function inVain(book: ShopBook, order: ShopOrder, plate: Plate, part = 1): ShopBook {
  const { print } = plate;
  if (!print || book.spools.some(({ refills }) => refills?.[print] !== undefined)) return book;
  const lost = ofPlate(book, order.file!.plates, plate, needs(book, order)).map((line) => ({
    ...line,
    amount: hundredths(line.amount * part),
  }));
  return writtenOff(moveStock(book, lost, -1), print, lost);
}

/** The book after the seller found good what a printer called failed or stopped: its order takes that filament. */
export function notInVain(book: ShopBook, { print }: Plate): ShopBook {
  const spools = book.spools.map((spool) => {
    const noted = print && spool.refills?.[print];
    return noted ? { ...withMore(spool, -noted), refills: { ...spool.refills, [print]: 0 } } : spool;
  });
  return { ...book, spools };
}

/**
 * Who finishes an order keeps what was stopped or failed, and the order takes that filament: it isn't gone twice. Noted
 * beside the loss, which counts again when the order goes back.
 */
export function withKept(book: ShopBook, { id, status, taken, file }: ShopOrder): ShopBook {
  const name = `${id} kept`;
  const plates = isFinished(status) && taken.length > 0 ? (file?.plates ?? []) : [];
  const prints = plates.flatMap(({ state, print }) => (print && isBrokenOff(state) ? [print] : []));
  const spools = book.spools.map((spool) => {
    const { refills = {} } = spool;
    const kept = hundredths(prints.reduce((sum, print) => sum - (refills[print] ?? 0), 0));
    const more = kept - (refills[name] ?? 0);
    return more ? { ...withMore(spool, more), refills: { ...refills, [name]: kept } } : spool;
  });
  return spools.some((spool, i) => spool !== book.spools[i]) ? { ...book, spools } : book;
}

/** Notes what no order tells of anymore. Under the same name, two synced computers count it once. */
export function writtenOff(book: ShopBook, name: string, lines: readonly TakenLine[]): ShopBook {
  const spools = book.spools.map((spool) => {
    const amount = lines.find(({ id }) => id === spool.id)?.amount;
    return amount ? { ...spool, refills: { ...spool.refills, [name]: -amount } } : spool;
  });
  return { ...book, spools };
}
