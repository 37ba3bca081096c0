import { event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import type { PlateOf, PresetFor, PrinterKind } from '../../printer/core/channels.js';
import type {
  GoneStock,
  MadeFor,
  Product,
  Recipe,
  ShopOrder,
  ShopSettings,
  Source,
  Spool,
  StockItem,
} from './book.js';
import type { FeeTables } from './fees.js';
import type { OrderMoney, PieceCost } from './moneycalc.js';
import type { OrderPieces } from './order_pieces.js';
import type { LowStockItem, MoneySummary, OrderStatus, PlateLive, StockKind } from './orders.js';

/** An order as the page gets it: with its money worked out and what printers last said. */
export interface OrderView extends ShopOrder {
  money: OrderMoney;
  /** By plate: those that are on a printer of this computer's. */
  live: Readonly<Record<string, PlateLive>>;
  /** By item: the spools to load. */
  spools: readonly (readonly string[])[];
  /** The colors that its buyer chose for the pieces, in words. */
  colors: readonly string[];
  statusWord: string;
}

interface ShopProduct extends Product {
  cost: PieceCost;
  /** What to tell of a newer version of its 3D file. */
  newer: string;
}

export interface ShopPrinter {
  id: string;
  name: string;
  kind: PrinterKind;
  model: string;
  preset: PresetFor | null;
}

export interface ShopState {
  /** Nothing can be changed; `readOnlyWhy` is the sentence to show. */
  readOnly: boolean;
  readOnlyWhy: string;
  /** The book was damaged: the backup that was opened instead, or "none" when none could be read. */
  recovered: string | null;
  settings: ShopSettings;
  fees: FeeTables;
  feeDefaults: FeeTables;
  spools: Spool[];
  parts: StockItem[];
  packaging: StockItem[];
  gone: readonly GoneStock[];
  products: ShopProduct[];
  /** At most 600: neither cancelled, nor shipped more than two weeks ago. `orders` finds the others. */
  board: OrderView[];
  /** Canceled orders that two computers disagree about, or that are still being printed. */
  asked: OrderView[];
  /** Orders whose pieces were changed in the 3D Workshop after their file was made. */
  mended: readonly string[];
  orderCount: number;
  low: LowStockItem[];
  /** Empty without the printer module. */
  printers: ShopPrinter[];
  today: string;
  reports: Record<'month' | 'lastMonth' | 'year' | 'all', MoneySummary>;
}

/**
 * Without an id, or with one that is gone, the record is added. Send only what was typed: what is left out keeps its
 * value, so that a form opened before an order took its filament doesn't put the old grams back.
 */
type StockForm = Partial<Spool> | Partial<StockItem>;
export type ProductForm = Partial<Omit<Product, 'model' | 'modelName' | 'created' | 'recipe'>> & {
  recipe?: Partial<Recipe>;
};
/** What is left out keeps its value; `feesOverride: null` goes back to the fee tables. */
export interface OrderForm {
  id?: string;
  source?: Source;
  ref?: string;
  date?: string;
  buyer?: string;
  items?: Partial<ShopOrder['items'][number]>[];
  shipping?: number;
  tax?: number;
  discount?: number;
  offsite?: boolean;
  note?: string;
  tracking?: string;
  feesOverride?: number | null;
  /** The owner has decided what two computers knew differently. */
  settled?: true;
}

export type ImportKind = 'etsy_items' | 'etsy_orders' | 'tiktok';

export interface SkippedRow {
  /** As a spreadsheet counts, blank lines left out: the header is 1. */
  line: number;
  reason: string;
}

/** What an orders file would bring in. Nothing is saved yet; the file's orders wait under `token`. */
export interface ImportPreview {
  token: string;
  kind: ImportKind;
  kindName: string;
  file: string;
  rows: number;
  range: { from: string; to: string } | null;
  /** Orders of the book that the file lacks and that may have been cancelled. */
  missing: string[];
  orders: number;
  /** New ones, known ones that the file changes, and the other known ones. */
  fresh: number;
  update: number;
  same: number;
  /** Numbers that the book has too, on sales typed by hand: in none of these counts until the seller says whether they are one. */
  typedToo: string[];
  /** How many of the new ones are cancelled. */
  cancelled: number;
  skipped: SkippedRow[];
  skippedCount: number;
  warnings: string[];
  /** Item names that lead to no product yet; `import_commit` takes the seller's choice for them. */
  unmatched: { name: string; qty: number }[];
  sample: {
    ref: string;
    date: string;
    buyer: string;
    items: { name: string; qty: number; total: number; productId: string | null; linked: boolean }[];
    money: OrderMoney;
    status: OrderStatus;
    codes: number;
  }[];
  codes: number;
}

/** Calls that open a dialog answer `canceled` without a sentence when the owner closes it. */
export interface MoneyCalls {
  state(): Result<ShopState>;
  low(): Result<{ low: LowStockItem[] }>;
  report(from: string | null, to: string | null): Result<{ report: MoneySummary }>;
  /** The newest 300 orders, of every step and the oldest first, whose number, buyer or items hold the text; or the one with that id. */
  orders(search?: string): Result<{ orders: OrderView[] }>;

  settings(patch: Partial<ShopSettings>): Result<{ settings: ShopSettings }>;
  fees(patch: { [T in keyof FeeTables]?: Partial<FeeTables[T]> }): Result<{ fees: FeeTables }>;
  fees_reset(table: keyof FeeTables): Result<{ fees: FeeTables }>;

  stock_save(kind: StockKind, item: StockForm): Result<{ item: Spool | StockItem }>;
  /** `usedBy`: names of the first products whose recipe still has it. */
  stock_remove(kind: StockKind, id: string): Result<{ usedBy: string[] }>;
  /** Below 0 takes away. */
  stock_add(kind: StockKind, id: string, amount: number): Result<{ item: Spool | StockItem }>;

  /** `linked`: how many items of earlier orders now lead to it. */
  product_save(product: ProductForm): Result<{ product: Product; linked: number }>;
  product_remove(id: string): Result;
  /** Asks for the product's STL. `size`: about how large it prints, in millimetres. */
  product_model(id: string): Result<{ modelName: string; size: Size }>;
  /** Asks for a sliced file and reads its numbers for the product form; saves nothing. */
  product_from_slice(): Result<{
    grams: number;
    hours: number;
    colors: { grams: number | null; hex: string | null }[];
    /** Of so many, these are the first one's numbers. */
    plates?: number;
  }>;

  order_save(order: OrderForm): Result<{ order: OrderView }>;
  order_remove(id: string): Result;
  /** `low`: the stock that ran low by this move. */
  order_status(id: string, step: OrderStatus): Result<{ order: OrderView; low: LowStockItem[] }>;
  /** `remember`: the product takes items of that name or SKU from now on, and those of earlier orders. */
  order_link(
    id: string,
    item: number,
    product: string | null,
    remember?: boolean,
  ): Result<{ order: OrderView }>;
  order_printer(id: string, printer: string | null): Result<{ order: OrderView; preset: PresetFor | null }>;
  /** What the order's print file has to hold, from its products and its buyer's codes. */
  order_pieces(id: string): Result<OrderPieces>;
  /**
   * The print file was made, with these plates; the order goes to "File ready". `madeFor`: what it
   * holds, and what the order asked for when that began. `from`: the order's step then; what was printed since isn't made
   * anew.
   */
  order_file(
    id: string,
    plates: { stl: string; colored?: string | null; material?: string }[],
    madeFor?: MadeFor,
    from?: OrderStatus,
  ): Result<{ order: OrderView; low: LowStockItem[] }>;
  plate_sliced(
    id: string,
    plate: string,
    sliced: { job: string; grams: number | null; seconds: number | null; material: string },
  ): Result<{ order: OrderView }>;
  /** The seller's own word: it is printed, or is to be printed anew, whatever is known of earlier prints. */
  plate_is(id: string, plate: string, state: 'printed' | 'todo'): Result<{ order: OrderView }>;
  /** What to send of a plate that is still to be printed. Nulls when it has to be sliced again. */
  plate_job(id: string, plate: string): Result<{ job: string | null; gap?: string } & PlateOf>;

  /** Asks for an orders file; "progress" events tell how far reading is. */
  import_pick(): Result<ImportPreview>;
  /** `links`: item name to product id, for the preview's `unmatched`. `typedToo`: those sales are the file's orders. */
  import_commit(
    token: string,
    links?: Record<string, string>,
    typedToo?: boolean,
  ): Result<{ added: number; updated: number }>;
  /** Asks where to save the accountant's file. */
  export(from: string | null, to: string | null): Result<{ rows: number; name: string }>;
}

export type MoneyEvent =
  | { what: 'alert'; kind: 'low'; items: LowStockItem[] }
  | { what: 'live'; order: string; plate: string; live: PlateLive }
  /** `auto`: a printer began or finished it. */
  | { what: 'changed'; order: string; status: OrderStatus; auto: boolean }
  | { what: 'changed'; import: true }
  /** An orders file is being read or brought in; 0 to 100. */
  | { what: 'progress'; pct: number };

export const MONEY_EVENT = event<MoneyEvent>('z48:money:event');
