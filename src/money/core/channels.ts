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
import type { MadePiece } from './counts.js';
import type { FeeTables } from './fees.js';
import type { OrderMoney, PieceCost } from './moneycalc.js';
import type { OrderPieces } from './order_pieces.js';
import type { LowStockItem, MoneySummary, OrderStatus, PlateLive, StockKind } from './orders.js';

/** An order as the page shows it, with its money and what its printers last reported. */
export interface OrderView extends ShopOrder {
  money: OrderMoney;
  /** By the plate's id. Only plates on a printer that this computer follows. */
  live: Readonly<Record<string, PlateLive>>;
  /** The ids of the spools to load, for each item. */
  spools: readonly (readonly string[])[];
  /** The names of the colors that the buyer chose. */
  colors: readonly string[];
  statusWord: string;
}

interface ShopProduct extends Product {
  cost: PieceCost;
  /** Tells the seller that there's a newer version of the 3D file. Empty if there's none. */
  newer: string;
}

/** What `count` pieces of one kind are printed in. */
export interface PieceFilament {
  /** The index of this kind in the list of pieces. */
  piece: number;
  count: number;
  material: string;
  /** All colors of a piece, the main color first, such as "Navy + White". Empty if nobody chose any. */
  color: string;
  /** The color of its only spool, such as "#0f766e", if all colors share a plate. */
  hex?: string;
}

export interface ShopPrinter {
  id: string;
  name: string;
  kind: PrinterKind;
  model: string;
  preset: PresetFor | null;
}

export interface ShopState {
  /** Whether the book can't be changed now. `readOnlyWhy` tells the seller why. */
  readOnly: boolean;
  readOnlyWhy: string;
  /** The backup that was opened because the book was damaged, or "none" if no backup could be read. */
  recovered: string | null;
  settings: ShopSettings;
  fees: FeeTables;
  feeDefaults: FeeTables;
  spools: Spool[];
  parts: StockItem[];
  packaging: StockItem[];
  gone: readonly GoneStock[];
  products: ShopProduct[];
  /**
   * The orders on the board, at most 600: those that are neither canceled, nor shipped more than two weeks ago.
   * `orders` finds the others.
   */
  board: OrderView[];
  /**
   * Canceled orders that the seller has to look at: two computers disagree about them, or they're still being
   * printed.
   */
  asked: OrderView[];
  /** Ids of orders with a piece that the seller has changed in the 3D Workshop after the print file was made. */
  mended: readonly string[];
  orderCount: number;
  low: LowStockItem[];
  printers: ShopPrinter[];
  today: string;
  reports: Record<'month' | 'lastMonth' | 'year' | 'all', MoneySummary>;
}

/**
 * Without the id of an existing record, a new one is added. Send only what the seller typed, because every field
 * replaces the saved one: an order may have used filament since the form was opened.
 */
type StockForm = Partial<Spool> | Partial<StockItem>;
export type ProductForm = Partial<Omit<Product, 'model' | 'modelName' | 'created' | 'recipe'>> & {
  recipe?: Partial<Recipe>;
};
/** Missing fields keep their values. `feesOverride: null` goes back to the fee tables. */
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
  /** The seller has answered all open questions about the order (`ShopOrder.doubts`). */
  settled?: true;
}

export type ImportKind = 'etsy_items' | 'etsy_orders' | 'tiktok';

export interface SkippedRow {
  /** The line's number in a spreadsheet, without blank lines. The header is line 1. */
  line: number;
  reason: string;
}

/** What an orders file would change. Nothing is saved until `import_commit` gets the `token`. */
export interface ImportPreview {
  token: string;
  kind: ImportKind;
  kindName: string;
  file: string;
  rows: number;
  range: { from: string; to: string } | null;
  /** Numbers of orders that the file lacks, so that they may have been canceled. */
  missing: string[];
  orders: number;
  /** How many orders are new, how many known ones change, and how many stay the same. */
  fresh: number;
  update: number;
  same: number;
  /**
   * Numbers of orders that the seller may have typed before, as a sale of the same number. They aren't counted above
   * until the seller says whether these are the same.
   */
  typedToo: string[];
  /** How many of the new orders are canceled. */
  cancelled: number;
  skipped: SkippedRow[];
  skippedCount: number;
  warnings: string[];
  /** Names of items without a product. The seller can choose one, which `import_commit` takes as `links`. */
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

/** If the seller closes a dialog without choosing, the call returns `canceled` and no error text. */
export interface MoneyCalls {
  state(): Result<ShopState>;
  low(): Result<{ low: LowStockItem[] }>;
  report(from: string | null, to: string | null): Result<{ report: MoneySummary }>;
  /**
   * Returns the order with this id, or those whose number, buyer or items contain the text: the newest 300, the
   * oldest of them first.
   */
  orders(search?: string): Result<{ orders: OrderView[] }>;

  settings(patch: Partial<ShopSettings>): Result<{ settings: ShopSettings }>;
  fees(patch: { [T in keyof FeeTables]?: Partial<FeeTables[T]> }): Result<{ fees: FeeTables }>;
  fees_reset(table: keyof FeeTables): Result<{ fees: FeeTables }>;

  stock_save(kind: StockKind, item: StockForm): Result<{ item: Spool | StockItem }>;
  /** `usedBy`: the names of up to five products whose recipes still need it. */
  stock_remove(kind: StockKind, id: string): Result<{ usedBy: string[] }>;
  /** A negative amount takes stock away. */
  stock_add(kind: StockKind, id: string, amount: number): Result<{ item: Spool | StockItem }>;

  /** `linked`: how many items of existing orders were linked to the product. */
  product_save(product: ProductForm): Result<{ product: Product; linked: number }>;
  product_remove(id: string): Result;
  /** Lets the seller pick the product's STL. `size` is its size in millimeters. */
  product_model(id: string): Result<{ modelName: string; size: Size }>;
  /** Lets the seller pick a sliced file, and returns its numbers for the product form. Saves nothing. */
  product_from_slice(): Result<{
    grams: number;
    hours: number;
    colors: { grams: number | null; hex: string | null }[];
    /** The number of plates in the file, if there are several. All other numbers are those of the first plate. */
    plates?: number;
  }>;

  order_save(order: OrderForm): Result<{ order: OrderView }>;
  order_remove(id: string): Result;
  /** `low`: stock that has just run low. */
  order_status(id: string, step: OrderStatus): Result<{ order: OrderView; low: LowStockItem[] }>;
  /** `remember`: also links other items of that name or SKU, in existing orders and in new ones. */
  order_link(
    id: string,
    item: number,
    product: string | null,
    remember?: boolean,
  ): Result<{ order: OrderView }>;
  order_printer(id: string, printer: string | null): Result<{ order: OrderView; preset: PresetFor | null }>;
  /** Returns what the order's print file has to hold. */
  order_pieces(id: string): Result<OrderPieces>;
  /** Returns what these pieces are printed in. Those of one product may have been sold in several colors. */
  order_filaments(id: string, pieces: MadePiece[]): Result<{ filaments: PieceFilament[] }>;
  /**
   * Saves the print file that was made for an order, and moves the order to "File ready". `madeFor`: what the file
   * holds, and what the order asked for when making it began. `from`: the order's step at that time. If it has been
   * printed since, the call fails.
   */
  order_file(
    id: string,
    plates: { stl: string; colored?: string | null; material?: string; color?: string }[],
    madeFor?: MadeFor,
    from?: OrderStatus,
  ): Result<{ order: OrderView; low: LowStockItem[] }>;
  plate_sliced(
    id: string,
    plate: string,
    sliced: { job: string; grams: number | null; seconds: number | null; material: string },
  ): Result<{ order: OrderView }>;
  /**
   * Saves what the seller says about a plate: that it is printed, or has to be printed again. This counts more than
   * what the printers reported.
   */
  plate_is(id: string, plate: string, state: 'printed' | 'todo'): Result<{ order: OrderView }>;
  /**
   * Returns what to send to the printer for a plate. The job and the printer are null if the plate has to be sliced
   * again.
   */
  plate_job(
    id: string,
    plate: string,
  ): Result<{ job: string | null; gap?: string; unsupported?: boolean } & PlateOf>;

  /** Lets the seller pick an orders file. "progress" events tell how much of it was read. */
  import_pick(): Result<ImportPreview>;
  /**
   * `links`: the ids of products, by the item names in the preview's `unmatched`. `typedToo`: the sales in the
   * preview's `typedToo` are the same as the file's orders.
   */
  import_commit(
    token: string,
    links?: Record<string, string>,
    typedToo?: boolean,
  ): Result<{ added: number; updated: number }>;
  /** Lets the seller choose where to save the file for their accountant. */
  export(from: string | null, to: string | null): Result<{ rows: number; name: string }>;
}

export type MoneyEvent =
  | { what: 'alert'; kind: 'low'; items: LowStockItem[] }
  | { what: 'live'; order: string; plate: string; live: PlateLive }
  /** `auto`: the order moved because a printer began or finished it. */
  | { what: 'changed'; order: string; status: OrderStatus; auto: boolean }
  | { what: 'changed'; import: true }
  /** An orders file is being read or imported. In percent. */
  | { what: 'progress'; pct: number };

export const MONEY_EVENT = event<MoneyEvent>('z48:money:event');
