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
  // The buyer's shipping is in it, and what the label cost isn't known.
  'Profit before postage',
  'Currency',
  'Shipped on',
  'Tracking number',
];

/** One row for each order of the range, cancelled ones too: those with nothing earned and nothing spent. */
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
        // Without a column of its own, gift wrap would be missing between the sales and the revenue.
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

/** Rows as a file that spreadsheets open by a double click. */
export function toCSV(rows: readonly Cell[][], locale: string): string {
  const isComma = hasDecimalComma(locale);
  const written = (value: Cell) =>
    typeof value === 'number' && isComma ? cell(value).replace(/(.+)\.(.+)/, '"$1,$2"') : cell(value);
  return `\ufeff${rows.map((row) => `${row.map(written).join(isComma ? ';' : ',')}\r\n`).join('')}`;
}

export function cell(value: Cell): string {
  if (typeof value === 'number') return Number.isFinite(value) ? String(r2(value)) : '';
  const text = (value ?? '')
    // A spreadsheet would run these as a formula.
    .replace(/^(?=[=+\-@\t\r])/, "'")
    // It rounds long numbers, which makes one order number of many, and drops the zeros before a tracking number. TikTok
    // ends its numbers with a tab for that reason.
    .replace(/^(\d{16,}|0\d+)$/, '$&\t');
  // Some spreadsheets split at semicolons and tabs too.
  return /[",;\t\r\n]|^\s|\s$/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
