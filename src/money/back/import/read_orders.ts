import { textOfFile } from '../../../base/back/text_of_file.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { codeReader } from '../../../personalize/back/api.js';
import type { ImportKind, SkippedRow } from '../../core/channels.js';
import { parseDate } from './cells.js';
import { withCodes } from '../order_codes.js';
import { part, type Pace } from '../pace.js';
import { parseCSV, type Table } from './csv.js';
import { etsyItems } from './etsy_items.js';
import { etsyOrders } from './etsy_orders.js';
import { columnsOf, toOrders, type ImportedOrder, type RowReader } from './rows.js';
import { movedDates } from './spoilt.js';
import { tiktok } from './tiktok.js';

export const XLSX_MSG =
  "That's an Excel file. TikTok can export Excel or CSV: please choose CSV in Seller Center's Export window, then pick that file here.";

interface OrdersFile {
  kind: ImportKind;
  orders: ImportedOrder[];
  skipped: SkippedRow[];
  warnings: string[];
  rows: number;
}

interface FileKind {
  /** The file is of this kind if it has at least one column of each list. */
  columns: string[][];
  read: () => RowReader;
}

export const KIND_NAMES: Readonly<Record<ImportKind, string>> = {
  etsy_items: 'Etsy order items',
  etsy_orders: 'Etsy orders',
  tiktok: 'TikTok Shop orders',
};

/** If a file fits several kinds, the first one counts. */
const KINDS: Readonly<Record<ImportKind, FileKind>> = {
  tiktok: {
    columns: [
      ['orderid'],
      ['productname', 'skuid'],
      ['skuid', 'sellersku', 'skusubtotalafterdiscount', 'skuunitoriginalprice', 'orderamount'],
    ],
    read: tiktok,
  },
  etsy_items: {
    columns: [['orderid'], ['itemname'], ['transactionid', 'listingid', 'itemtotal']],
    read: etsyItems,
  },
  etsy_orders: {
    columns: [['orderid'], ['ordervalue', 'numberofitems', 'cardprocessingfees', 'ordernet']],
    read: etsyOrders,
  },
};

/** How many lines may be above the columns' names. Spreadsheets add lines such as "sep=;", "Table 1" or blank ones. */
const MOST_ABOVE = 10;

/** Returns the kind of the file, and its table without the lines above the columns' names. */
function detect(table: Table): { kind: ImportKind; table: Table } | undefined {
  for (const [above, names] of [table.header, ...table.rows.slice(0, MOST_ABOVE)].entries()) {
    const header = names.map((name) => name.trim());
    const columns = columnsOf({ header });
    const fits = (kind: ImportKind) =>
      KINDS[kind].columns.every((known) => known.some((name) => columns.has(name)));
    const kind = (Object.keys(KINDS) as ImportKind[]).find(fits);
    if (kind) return { kind, table: { ...table, header, rows: table.rows.slice(above) } };
  }
  return undefined;
}

/** Reads an orders file of any marketplace. Throws if the file isn't one. */
export async function readOrders(bytes: Uint8Array, pace: Pace): Promise<OrdersFile> {
  const start = [...bytes.subarray(0, 4)].join();
  if (start === '80,75,3,4' || start === '208,207,17,224') throw new PlainError(XLSX_MSG);
  const whole = await parseCSV(textOfFile(bytes), part(pace, 0, 0.5));
  if (whole.header.length === 0) throw new PlainError('That file is empty.');
  const found = detect(whole);
  if (!found)
    throw new PlainError(
      "This doesn't look like an Etsy or TikTok Shop order file. On Etsy: Shop Manager > Settings > Options > Download Data > Orders or Order Items. On TikTok Shop: Orders > Manage orders > Export (choose CSV, with Seller Center's language set to English).",
    );
  const { kind, table } = found;
  const { orders, skipped, notes } = await toOrders(kind, table, KINDS[kind].read(), part(pace, 0.5, 1));
  const codesIn = await codeReader();
  for (const [i, order] of orders.entries()) {
    if (i % 200 === 0) await pace(1);
    orders[i] = withCodes(order, codesIn);
  }
  const moved = kind === 'tiktok' ? [] : await datesMoved(table, pace);
  if (moved.length > 0) for (const order of orders) order.datesMoved = true;
  return {
    kind,
    orders,
    skipped,
    warnings: [...table.warnings, ...moved, ...notes],
    rows: table.rows.length,
  };
}

async function datesMoved(table: Table, pace: Pace): Promise<string[]> {
  const columns = columnsOf(table);
  const places = ['saledate', 'datepaid', 'dateshipped', 'dateposted'].flatMap(
    (name) => columns.get(name) ?? [],
  );
  let [first, last] = ['9999', '0000'];
  for (const [i, cells] of table.rows.entries()) {
    for (const place of places) {
      const date = parseDate(cells[place] ?? '');
      if (date && date < first) first = date;
      if (date && date > last) last = date;
    }
    if (i % 200 === 0) await pace(1);
  }
  return first < last ? movedDates(first, last) : [];
}
