import { hasDecimalComma } from '../../base/core/amount.js';
import type { ShopBook } from '../core/book.js';
import { COST_PARTS, COSTS, r2, SOURCES } from '../core/moneycalc.js';
import { STEPS, wantedIn } from '../core/orders.js';
import type { DayRange } from './api.js';
import { inRange } from './summary.js';
import type { Sums } from './sums.js';

type Cell = string | number | null;

const COLUMNS = [
  'Date',
  'Platform',
  'Order number',
  'Status',
  'Items',
  'Pieces',
  'Item sales',
  'Discounts',
  'Shipping charged',
  'Revenue',
  'Sales tax collected',
  'Marketplace fees',
  ...COST_PARTS.map((part) => (part === 'material' ? 'Material' : COSTS[part].word)),
  'Total costs',
  // The profit includes what the buyer paid for shipping, but not the shipping label, whose cost isn't known.
  'Profit before postage',
  'Currency',
  'Shipped on',
  'Tracking number',
];

/**
 * Returns the column names, and a row for each order of the range. Canceled orders are listed with no income and no
 * costs.
 */
export function exportRows(book: ShopBook, sums: Sums, range: DayRange): Cell[][] {
  const within = inRange(range);
  const { money } = sums.of(book);
  const rows = book.orders
    .filter(({ date }) => within(date))
    .map((order): Cell[] => {
      const { qty, discount, revenue, tax, fees, costParts, costs, profit } = money(order);
      const counted = (amount: number) => (order.status === 'cancelled' ? 0 : amount);
      return [
        order.date,
        SOURCES[order.source],
        order.ref,
        STEPS[order.status].word,
        [
          ...wantedIn(order.items).map((item) => `${item.qty} x ${item.name}`),
          ...(order.giftWrap > 0 ? ['Gift wrap'] : []),
        ].join(' + '),
        qty,
        // Gift wrap has no column of its own. Its price is added to the items' price, so that the columns add up to
        // the revenue.
        r2(order.items.reduce((sum, item) => sum + item.total, order.giftWrap)),
        discount,
        order.shipping,
        counted(revenue),
        counted(tax),
        counted(fees),
        ...COST_PARTS.map((part) => costParts[part]),
        counted(costs),
        counted(profit),
        order.currency || book.settings.currency,
        order.shippedOn,
        order.tracking,
      ];
    });
  return [COLUMNS, ...rows];
}

/**
 * Returns a CSV file with the separators that are usual in the seller's country, so that a spreadsheet shows it
 * correctly.
 */
export function toCSV(rows: readonly Cell[][], locale: string): string {
  const isComma = hasDecimalComma(locale);
  const written = (value: Cell) =>
    typeof value === 'number' && isComma ? cell(value).replace(/(.+)\.(.+)/, '"$1,$2"') : cell(value);
  return `\ufeff${rows.map((row) => `${row.map(written).join(isComma ? ';' : ',')}\r\n`).join('')}`;
}

export function cell(value: Cell): string {
  if (typeof value === 'number') return Number.isFinite(value) ? String(r2(value)) : '';
  const text = (value ?? '')
    // Without this apostrophe, a spreadsheet would run the text as a formula.
    .replace(/^(?=[=+\-@\t\r])/, "'")
    // A spreadsheet rounds long numbers, so that different order numbers look the same. It also drops zeros at the
    // start of a tracking number. A tab at the end prevents both. TikTok's files do the same.
    .replace(/^(\d{16,}|0\d+)$/, '$&\t');
  // Semicolons and tabs need quotes, too, because some spreadsheets also split lines there.
  return /[",;\t\r\n]|^\s|\s$/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
