import type { FeeTables } from './fees.js';
import type { Step } from './history.js';
import type { OrderItem, OrderStatus, StockLine } from './orders.js';
import type { MATERIALS, OrderMoney, SOURCES } from './moneycalc.js';
import type { EarlierFile, MadePiece } from './counts.js';

/*
 * The shop's book holds stock, products and orders. What is in stock is what was bought or counted, minus what orders
 * used. Each order keeps its own entries of what it used (`ShopOrder.used`), like a bookkeeper's ledger.
 *
 * The life of an order:
 * 1. It comes in: the seller types it, or imports an orders file from a marketplace. Each item is linked to a product,
 *    whose recipe says what one piece takes from stock.
 * 2. It gets a print file: its pieces, laid out on plates.
 * 3. When a print ends, the order gets an entry with what the plate used: all of it, or the part that was printed. That
 *    filament is gone for good.
 * 4. Finishing the order adds an entry for what it needs beyond its prints: parts, packaging, and filament if no
 *    printer has reported a print. If the order is changed later, only the difference is taken or returned.
 * 5. Going back a step, canceling or removing the order takes the entry for finishing away. The entries of prints stay.
 * 6. If something breaks or gets lost, the order gets another print file. It remembers the pieces of the earlier file,
 *    and what they used.
 *
 * The words for it:
 * - Seller: the owner of the shop. Buyer: their customer.
 * - Item: one line of an order. Piece: one thing that a buyer gets. An item such as "Set of 3" is several pieces.
 * - Plate: the pieces that are printed together. Print: one run of a plate on a printer.
 * - Print file: all plates made for an order.
 * - Code: the text "QX1-…" that tells what a buyer wants on a personalized piece. Design: what it is made from. Offer:
 *   designs that are sold together (see `src/personalize/core/offer.ts`).
 * - Used: taken from stock. Needs: what would be taken from stock.
 * - Finished: at a step where the order has taken everything that it needs.
 * - Doubt: a question about an order that only the seller can answer.
 */

type Material = (typeof MATERIALS)[number];
export type Source = keyof typeof SOURCES;

export interface ShopSettings {
  currency: string;
  /** The price of a kWh, the printer's power in watts, and the percentage of prints that fail. */
  kwh: number;
  power: number;
  failure: number;
  labourRate: number;
  /** The price of a kilo of filament whose spool isn't in the book. */
  priceKg: number;
  lowGrams: number;
  lowCount: number;
  phoneAlerts: boolean;
  /** The printers change filament by themselves, so all colors of an order share a plate. */
  changesFilament: boolean;
  started: string | null;
}

/**
 * Grams or pieces that were added to stock, by the refill's id. A negative amount was used by a removed order that the
 * book doesn't keep anymore (see `withoutOldest`).
 */
export type Refills = Record<string, number>;

export interface Spool {
  id: string;
  material: Material;
  color: string;
  hex: string;
  brand: string;
  grams: number;
  /** Sync adds up what was refilled on two computers. Without this list, only the later amount would remain. */
  refills?: Refills;
  full: number;
  costPerKg: number;
  /** Stock at or below this is reported as low. Null: the shop's setting applies. */
  lowAt: number | null;
}

/** A part, such as a magnet, or packaging. */
export interface StockItem {
  id: string;
  name: string;
  qty: number;
  refills?: Refills;
  unitCost: number;
  lowAt: number | null;
}

/** Stock that was removed. The costs of sales that used it are still worked out from this. */
export interface GoneStock {
  id: string;
  /** A key that all stock of the same name has in common (see `nameKeyOf`). */
  like: string;
  /** Only for a spool. */
  material?: Material;
  /** Per kilo of filament, or per piece of anything else. */
  price: number;
  /** The day on which it was removed. */
  on: string;
}

/** What one piece of a product uses. */
export interface Recipe {
  colors: { spool: string; grams: number }[];
  parts: { id: string; qty: number }[];
  packaging: { id: string; qty: number }[];
  hours: number;
  labourMin: number;
}

export interface Product {
  id: string;
  name: string;
  price: number;
  /** Names, SKUs and listing ids by which items of orders find this product. */
  match: string[];
  recipe: Recipe;
  /** The path of the STL to print, inside the Models folder. `modelName` is the file that the seller picked. */
  model: string | null;
  modelName: string;
  /** Sold with and without a buyer's name. An order without a code gets the product's own 3D file. */
  nameOptional?: boolean;
  created: string | null;
}

/** "unknown": nobody saw how the print ended, so the seller has to say. */
export const PLATE_STATES = ['todo', 'printing', 'printed', 'stopped', 'failed', 'unknown'] as const;
export type PlateState = (typeof PLATE_STATES)[number];

/** One build plate with pieces of an order. */
export interface Plate {
  /**
   * Changes when the plate has to be printed again, so that its earlier prints don't count for it (see `reprintId`).
   */
  id: string;
  stl: string | null;
  /** The same pieces with their colors, for the seller's own slicer. */
  colored: string | null;
  /** The id under which the printer module has the sliced file. It's valid until Pelmora closes. */
  sliced: string | null;
  name: string;
  grams: number | null;
  seconds: number | null;
  /** What it is printed in, such as "PLA" or "ABS / ASA". Empty if that isn't known. */
  material: string;
  /**
   * The color of its filament, such as "Teal", or all colors of its pieces, such as "Navy + White". Missing if the whole
   * order takes the same filament, and in files of earlier versions.
   */
  color?: string;
  state: PlateState;
  /** The id of the print that `state` is about. Another computer may have made this print. */
  print?: string;
  /** Other prints of this plate that are still running, because another computer started one at the same time. */
  alsoPrints?: string[];
  /** While the plate is printed again: an earlier print whose end nobody saw. */
  unseen?: string;
  /**
   * The plate belongs to another print file of this order, which another computer is still printing (see
   * `mergePrintFiles`).
   */
  extra?: true;
}

/** What a print file holds, and what its order asked for when the file was made. */
export interface MadeFor {
  /** A hash of the buyers' codes in the order's note, and of a refund that may stand for a canceled piece. */
  note: string;
  items: AskedItem[];
  pieces: MadePiece[];
}

export interface AskedItem {
  count: number;
  /** A hash of the codes in the item's own text. */
  names: string;
  /**
   * The end of the path of the product's 3D file. Empty if the item was made from a code, or its product was removed.
   */
  file: string;
}

export interface OrderFile {
  /** Null if it isn't known. */
  madeFor: MadeFor | null;
  plates: Plate[];
  /**
   * The order had been sent already when this file was made. It keeps its step while something is printed once more.
   */
  again?: boolean;
  /**
   * The print files that this one replaced, the oldest first. `begun` is when the first of them all began to be
   * printed.
   */
  earlier?: EarlierFile[];
  begun?: number;
}

export interface ShopOrder {
  id: string;
  source: Source;
  /** The marketplace's order number, without "#". */
  ref: string;
  date: string;
  buyer: string;
  items: OrderItem[];
  /** Empty: the shop's own currency. */
  currency: string;
  shipping: number;
  tax: number;
  discount: number;
  giftWrap: number;
  /** The discount as the seller typed it. `discount` also includes refunds that came later. */
  discountTyped?: number;
  /** How much of `discount` was paid back to the buyer. Missing if no orders file contained it. */
  refunded?: number;
  /** The price of all items of a marketplace's order, before the seller first changed them. */
  soldFor?: number;
  processingActual: number | null;
  /** The fees as the seller typed them. They replace those from the fee tables. */
  feesOverride: number | null;
  /** Sold through an Etsy Offsite Ad. */
  offsite: boolean;
  status: OrderStatus;
  /** The printer for its next plate. */
  printer: string | null;
  tracking: string;
  note: string;
  codes: string[];
  file: OrderFile | null;
  /**
   * What the order took from stock, by what caused it: the id of a print, `FINISHING`, or "file pl1" for having
   * finished the order with the earlier print file "pl1". Altogether, the order used the sum of these entries. After
   * sync, `OUTDATED_FINISHING` may stand in place of `FINISHING` until My shop opens the book.
   */
  used: Record<string, StockLine[]>;
  /** Nothing in Pelmora sets or shows this. It is stored again as it was read. */
  printState: { state: string; progress: number | null; at: number; problem: boolean } | null;
  history: Step[];
  shippedOn: string | null;
  /**
   * When it came into the book. A marketplace's order gets a time from its own date, so that it's the same on every
   * computer.
   */
  added: number;
  /** When an orders file brought it in on this computer. */
  cameIn?: number;
  /** Fields that the seller changed by hand. No orders file changes them back. */
  byHand?: HandField[];
  /** When the seller typed each field, the last time at the end (see `editTimes`). */
  written?: Record<string, number[]>;
  /**
   * Questions that only the seller can answer, such as which of two notes is right. The key says what a question is
   * about: "file", or "note 1790000000000" for the note that was typed at that time. A settled question is an empty
   * text.
   */
  doubts?: Record<string, Doubt>;
  /**
   * Everything that had been done to the order when it was removed. If another computer has done more to it, the
   * order comes back.
   */
  forgone?: string[];
}

/** The text of a question; or the value that another computer had, from which `doubtText` makes the question. */
export type Doubt = string | { otherValue: string };

/** What other features may read about an order. */
export interface OrderSummary {
  id: string;
  date: string;
  buyer: string;
  note: string;
  status: OrderStatus;
  statusWord: string;
  items: OrderItem[];
  codes: string[];
  refunded?: number;
  money: OrderMoney;
}

/**
 * The fields that `ShopOrder.byHand` may contain, sorted by name as `mergeOrders` sorts them. Otherwise, merged orders
 * would count as changed.
 */
export const HAND_FIELDS = ['date', 'discount', 'items', 'note', 'shipping', 'status', 'tax'] as const;
type HandField = (typeof HAND_FIELDS)[number];

/** The whole shop. It's never changed in place: a change makes a new book, which counts once it is saved. */
export interface ShopBook {
  readonly v: number;
  readonly settings: Readonly<ShopSettings>;
  readonly fees: Readonly<FeeTables>;
  readonly spools: readonly Readonly<Spool>[];
  readonly parts: readonly Readonly<StockItem>[];
  readonly packaging: readonly Readonly<StockItem>[];
  readonly gone: readonly Readonly<GoneStock>[];
  readonly products: readonly Readonly<Product>[];
  /** In the order in which they were added. */
  readonly orders: readonly Readonly<ShopOrder>[];
  /** Removed orders are kept, because another computer may go on with one or import it again. */
  readonly removed: readonly Readonly<ShopOrder>[];
  /** Ids of stock that was reported as low and hasn't been refilled since. */
  readonly alerted: readonly string[];
}
