import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { fnv1a } from '../../personalize/core/text.js';
import type { Plate, ShopBook } from './book.js';
import type { EarlierFile } from './counts.js';
import { FEE_DEFAULTS } from './fees.js';
import { isFinished, isStep, STOCK_KINDS, type StockKind, type StockLine } from './orders.js';
import { isReprintOf } from './plate_id.js';
import { FINISHING, isOrderFinished, replaceUsed, stockUsedBy, stockUsedByPlates } from './stock_entries.js';

/**
 * How shop books of earlier versions are brought up to date, from the oldest upgrade to the newest. A book goes
 * through each upgrade `to` a version above its own.
 */
const UPGRADES: { to: number; upgrade: (book: Fields) => Fields }[] = [
  { to: 1, upgrade: stockAndSalesRenamed },
  { to: 2, upgrade: feesChecked },
  { to: 35, upgrade: usedStockTaken },
  { to: 36, upgrade: ordersUpgraded },
];

export const upgradedBook = (book: Fields): Fields =>
  UPGRADES.filter(({ to }) => versionOf(book) < to).reduce(
    (older, { to, upgrade }) => ({ ...upgrade(older), v: to }),
    book,
  );

/** Returns 0 for the first books, which had no version. */
export const versionOf = ({ v }: Fields): number => (Number.isInteger(v) && Number(v) >= 0 ? Number(v) : 0);

/** Whether synced records of this version still have orders in an old form. */
export const hasOldOrders = (version: unknown): boolean => typeof version === 'number' && version < 36;

/** Version 0 had `stock` for spools, and `sales` for orders. */
function stockAndSalesRenamed({ stock, sales, ...book }: Fields): Fields {
  return {
    ...book,
    spools: book.spools ?? list(stock).map(oldSpool),
    orders: book.orders ?? list(sales).map(oldSale),
  };
}

function oldSpool(value: unknown, i: number): Fields {
  const spool = fields(value);
  return {
    ...spool,
    id: spool.id ?? idFor('sp', value, i),
    grams: spool.grams ?? spool.left,
    costPerKg: spool.costPerKg ?? spool.price,
  };
}

function oldSale(value: unknown, i: number): Fields {
  const { source = 'manual', ref = '', date, name, qty = 1, amount = 0, productId } = fields(value);
  const items = [{ name, qty, total: amount, productId }];
  return { id: idFor('or', value, i), source, ref, date, status: 'shipped', items };
}

/** Returns the same id each time the old book is read. Sync may read it several times before My shop saves it. */
const idFor = (prefix: string, value: unknown, i: number): string =>
  prefix +
  fnv1a(JSON.stringify([i, value]))
    .toString(16)
    .padStart(8, '0');

/** Up to version 1, TikTok's fee was 6%, and no table said when it was checked. A fee that the seller typed stays. */
function feesChecked(book: Fields): Fields {
  const fees = { ...fields(book.fees) };
  for (const [name, defaults] of Object.entries(FEE_DEFAULTS)) {
    const table = fees[name];
    if (!isRecord(table)) continue;
    const isUntouched = name === 'tiktok' && table.referralPct === 6 && !table.edited;
    fees[name] = {
      ...table,
      checked: table.checked ?? defaults.checked,
      ...(isUntouched && { referralPct: 8 }),
    };
  }
  return { ...book, fees };
}

/**
 * Takes the stock that orders used. Version 4 didn't know the orders' entries: if its computer had no book yet, sync
 * saved the book of a later version there as version 5 to 34, with all of that stock still in it.
 */
function usedStockTaken(book: Fields): Fields {
  if (versionOf(book) < 5) return book;
  const lines = [...list(book.orders), ...list(book.removed)].flatMap((order) => stockUsedBy(fields(order)));
  const stock = Object.fromEntries(STOCK_KINDS.map((kind) => [kind, list(book[kind]).map(fields)]));
  return { ...book, ...replaceUsed(stock as unknown as Pick<ShopBook, StockKind>, [], lines) };
}

function ordersUpgraded(book: Fields): Fields {
  return {
    ...book,
    orders: list(book.orders).map(upgradedOrder),
    removed: list(book.removed).map(upgradedOrder),
  };
}

/**
 * Sync has put orders of versions 2 to 4 into one book. So an order's own fields tell what it lacks, not the book's
 * version.
 */
export const upgradedOrder = (order: unknown): Fields =>
  withOtherValues(withEntries(withPlates(fields(order))));

/** Up to version 2 a print file was a single plate. Only the order's step told how its print went. */
function withPlates(order: Fields): Fields {
  const { id, status, sent, file } = order;
  if (!isRecord(file) || Array.isArray(file.plates)) return order;
  const isPrinted = isStep(status) && isFinished(status);
  const state = isPrinted ? 'printed' : status === 'printing' && sent ? 'printing' : 'todo';
  // Made from the order's id, so that every computer gives the plate the same one.
  const plate = { ...file, id: text(id).replace(/^or/, 'pl'), state };
  return { ...order, file: { ...file, plates: [plate] } };
}

/**
 * Up to version 4 an order had two fields in place of `used`:
 * - `taken`: all that it needed when it was finished, including what the last print of each plate took.
 * - `prints`: what each print took, by the print's name. "sent pl1" held what the earlier print file "pl1" had used
 *   otherwise, and its pieces. A piece was noted as stock with the product's id, and its `kind` told what became of
 *   it: `spools` for broken, `parts` for kept and `packaging` for sent.
 */
function withEntries(order: Fields): Fields {
  const { taken, prints, unsettled: _, ...rest } = order;
  if (rest.used) return rest;
  const file = fields(rest.file);
  const plates = list(file.plates) as Plate[];
  const used: Record<string, StockLine[]> = {};
  const pieces: Record<string, EarlierFile['pieces']> = {};
  for (const [name, value] of Object.entries(fields(prints))) {
    // The seller said that this plate was printed, but then wanted it printed again.
    if (plates.some(({ id }) => isReprintOf(id, name))) continue;
    const lines = list(value) as StockLine[];
    const isPiece = ({ id }: StockLine) => name.startsWith('sent ') && id.startsWith('pd');
    used[nameToday(name)] = lines.filter((line) => !isPiece(line));
    for (const { id, kind, amount } of lines.filter(isPiece)) {
      const { made, sent } = (pieces[name.slice(5)] ??= {})[id] ?? { made: 0, sent: 0 };
      pieces[name.slice(5)]![id] = { made: made + amount, sent: sent + (kind === 'packaging' ? amount : 0) };
    }
  }
  const instead = list(file.instead).map(text);
  const others = Object.keys(pieces).filter((id) => !instead.includes(id));
  const earlier = [...others, ...instead].map((id) => ({ id, pieces: pieces[id] ?? {} }));
  const today: Fields = {
    ...rest,
    used,
    ...(isRecord(rest.file) && { file: { ...file, earlier } }),
    history: withFileSteps(rest),
    ...(rest.forgone !== undefined && { forgone: list(rest.forgone).map((deed) => nameToday(text(deed))) }),
  };
  if (!isOrderFinished(today)) return today;
  const printed = stockUsedByPlates(today).map((line) => ({ ...line, amount: -line.amount }));
  return { ...today, used: { ...used, [FINISHING]: [...(list(taken) as StockLine[]), ...printed] } };
}

/**
 * Returns an old order's history, in which all steps from orders files are marked. The first versions didn't mark
 * them, nor did they note when an order came in (`cameIn`). So if a marketplace's order lacks that, a file may have
 * shipped it, and it takes no stock for that.
 */
function withFileSteps({ history, source, cameIn }: Fields): unknown[] {
  const isMarked = cameIn !== undefined || !['etsy', 'tiktok'].includes(text(source));
  return list(history).map((step) =>
    isMarked || fields(step).s !== 'shipped' ? step : { ...fields(step), file: true },
  );
}

/** Up to version 35, the value that another computer had was stored within a sentence. */
function withOtherValues(order: Fields): Fields {
  if (!isRecord(order.doubts)) return order;
  const doubts = Object.entries(order.doubts).map(([key, doubt]) => {
    const otherValue = /^Another computer had the [a-z ]+ "(.*)"\.$/s.exec(text(doubt))?.[1];
    return [key, otherValue === undefined ? doubt : { otherValue }];
  });
  return { ...order, doubts: Object.fromEntries(doubts) as Fields };
}

const nameToday = (name: string): string => name.replace(/^sent /, 'file ');
