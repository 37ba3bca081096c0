import type { Source } from '../../core/book.js';
import type { ImportKind, SkippedRow } from '../../core/channels.js';
import type { OrderStatus } from '../../core/orders.js';
import { clean, isDayFirst, isShortened, norm, parseDate, parseId, parseMoney } from './cells.js';
import type { Pace } from '../pace.js';
import type { OrderItem } from '../../core/orders.js';
import { shortenedSkus } from './spoilt.js';
import type { Table } from './csv.js';

const MOST_ORDERS = 20_000;
const MOST_ITEMS = 200;

type ImportedItem = Omit<OrderItem, 'productId'> & Partial<Pick<OrderItem, 'productId'>>;

/** Separates what the buyer and the seller wrote in an order's note. */
export const NOTE_PARTS = ' · ';

/** An order as it is in a marketplace's file. Amounts that the file lacks are missing. */
export interface ImportedOrder {
  source: Exclude<Source, 'manual'>;
  ref: string;
  date: string;
  /** Whether a spreadsheet seems to have changed the file's dates. */
  datesMoved?: boolean;
  buyer: string;
  items: ImportedItem[];
  currency: string;
  shipping?: number;
  tax?: number;
  discount?: number;
  giftWrap?: number;
  refunded?: number;
  processingActual?: number | null;
  status: Extract<OrderStatus, 'new' | 'shipped' | 'cancelled'>;
  shippedOn: string | null;
  tracking?: string;
  note?: string;
  codes: string[];
}

/**
 * One row of a file. Cells are read by the names of their columns. If several names are given, the first one with a
 * value counts.
 */
export class Row {
  constructor(
    readonly columns: ReadonlyMap<string, number>,
    private readonly cells: readonly string[],
    private readonly dayFirst: boolean,
  ) {}

  raw(...names: string[]): string {
    for (const name of names) {
      const cell = this.cells[this.columns.get(name) ?? -1];
      if (cell !== undefined && cell.trim() !== '') return cell;
    }
    return '';
  }
  text(most: number, ...names: string[]): string {
    return clean(this.raw(...names), most);
  }
  /**
   * Returns a text that a buyer typed, with "↵" between its lines. They may be the lines of a sign, or separate
   * names.
   */
  lines(most: number, name: string): string {
    const typed = this.raw(name).trim();
    // A line break may be inside a code, so a text with a code gets no marks.
    return clean(/qx/i.test(typed) ? typed : typed.replace(/[\r\n]+/g, ' ↵ '), most);
  }
  /**
   * Returns an id, such as an SKU. Empty if a spreadsheet has shortened it, because different ids may look the same
   * then.
   */
  mark(most: number, name: string): string {
    const mark = this.text(most, name);
    return isShortened(mark) ? '' : mark;
  }
  amount(...names: string[]): number | null {
    return parseMoney(this.raw(...names));
  }
  /**
   * Whether the cell has a text that isn't an amount, such as a date that a spreadsheet has made of it. It must not
   * count as 0.
   */
  spoilt(...names: string[]): boolean {
    const cell = this.raw(...names).trim();
    return cell !== '' && cell !== '--' && parseMoney(cell) === null;
  }
  date(...names: string[]): string | null {
    return parseDate(this.raw(...names), this.dayFirst);
  }
  pieces(name: string): number {
    const count = Math.round(this.amount(name) ?? 1);
    return count > 0 ? Math.min(count, 100_000) : 1;
  }
}

export interface RowReader {
  /**
   * Adds a row to its order and returns the order. Returns the reason if the row can't be used, and null if it's a
   * repeated one. `order`: what earlier rows have told about it.
   */
  take(row: Row, order: ImportedOrder | undefined, ref: string, date: string): ImportedOrder | string | null;
  /** Called after the last row. Returns remarks for the seller. */
  end(): string[];
}

const AT_ONCE = 200;
const DATES = ['saledate', 'createdtime', 'orderdate', 'datepaid', 'paidtime'];
const DAMAGED =
  'The order number was damaged by Excel (it shows as 5.77E+17). Download the file again and import it without opening it in Excel.';
const CUT = 'The file ends in the middle of this row.';
const MORE =
  'The file ends in the middle of a row, so more orders may be missing. Download it again, then import it once more.';
const BAD_ID = { excel: DAMAGED, empty: 'No order number.', format: "The order number doesn't look right." };

export function columnsOf({ header }: Pick<Table, 'header'>): Map<string, number> {
  const columns = new Map<string, number>();
  for (const [at, name] of header.map(norm).entries()) if (!columns.has(name)) columns.set(name, at);
  return columns;
}

const NUMBERS = /^\s*order.?id\s*$/i;

/**
 * Returns the columns of each row. If the seller has joined several files, each may have its own columns. Null for a
 * row that only names the columns.
 */
function columnsIn(table: Table): (ReadonlyMap<string, number> | null)[] {
  const first = columnsOf(table);
  let columns = first;
  return table.rows.map((cells) => {
    if (!cells.some((cell) => NUMBERS.test(cell))) return columns;
    const again = columnsOf({ header: cells });
    if ([...again.keys()].filter((name) => first.has(name)).length < 5) return columns;
    columns = again;
    return null;
  });
}

export async function toOrders(
  kind: ImportKind,
  table: Table,
  reader: RowReader,
  pace: Pace,
): Promise<{ orders: ImportedOrder[]; skipped: SkippedRow[]; notes: string[] }> {
  const columns = columnsIn(table);
  const dates: string[] = [];
  const numbers: string[] = [];
  for (const [i, cells] of table.rows.entries()) {
    const row = columns[i] && new Row(columns[i], cells, false);
    dates.push(row?.raw(...DATES) ?? '');
    numbers.push(row?.raw('orderid') ?? '');
    if (dates.length % AT_ONCE === 0) await pace(0);
  }
  const dayFirst = isDayFirst(dates, kind === 'tiktok');
  const rounded = areRounded(numbers);
  const [beforeLast = [], last = []] = [table.header, ...table.rows.slice(-2)].slice(-2);
  const isCut = !table.isEnded && last.length < beforeLast.length;
  const orders = new Map<string, ImportedOrder>();
  const skipped: SkippedRow[] = [];
  let shortened = 0;

  for (const [i, cells] of table.rows.entries()) {
    if (!columns[i]) continue;
    const row = new Row(columns[i], cells, dayFirst);
    if (isShortened(row.raw('sku', 'sellersku'))) shortened++;
    const reason = isCut && i === table.rows.length - 1 ? CUT : take(row, i === 0);
    if (reason && skipped.length < 500) skipped.push({ line: i + 2, reason });
    if (i % AT_ONCE === 0) await pace(i / table.rows.length);
  }
  return {
    orders: [...orders.values()],
    skipped,
    notes: [...(isCut ? [MORE] : []), ...shortenedSkus(shortened), ...reader.end()],
  };

  function take(row: Row, first: boolean): string | null {
    const number = parseId(row.raw('orderid'));
    if ('bad' in number) {
      // In some TikTok files, the first row describes the columns.
      const isDescription = kind === 'tiktok' && first && !/\d/.test(row.raw('orderid'));
      return isDescription ? null : BAD_ID[number.bad];
    }
    if (rounded && isRounded(number.id)) return DAMAGED;
    const date = row.date(...DATES);
    if (!date) return 'No order date.';
    const known = orders.get(number.id);
    if (!known && orders.size >= MOST_ORDERS) return `More than ${MOST_ORDERS} orders in one file.`;
    if (known && kind !== 'etsy_orders' && known.items.length >= MOST_ITEMS)
      return 'Too many items in one order.';
    const made = reader.take(row, known, number.id, date);
    if (typeof made === 'string') return made;
    if (made) orders.set(number.id, made);
    return null;
  }
}

const isRounded = (id: string) => /^\d{13,}000$/.test(id);

/**
 * Whether a spreadsheet has rounded the order numbers. It keeps only 15 digits and adds zeros, so that many orders
 * get the same number.
 *
 * One in a thousand of TikTok's own numbers ends with such zeros, too. These still have the tab that TikTok puts
 * behind each number.
 */
function areRounded(cells: string[]): boolean {
  const long = cells.filter((cell) => /^ *\d{16,} *$/.test(cell)).map((cell) => cell.trim());
  return long.filter(isRounded).length * 2 > long.length;
}
