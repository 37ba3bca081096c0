import type { FeeTables } from './fees.js';
import type { Step } from './history.js';
import type { OrderItem, OrderStatus, StockLine } from './orders.js';
import type { MATERIALS, OrderMoney, SOURCES } from './moneycalc.js';
import type { EarlierFile, MadePiece } from './counts.js';

/*
 * The shop's book: stock, products and orders. It is kept as a bookkeeper keeps one: what is in stock is what was bought or
 * counted, less what orders used, and each order holds its own entries (`used`). The life of an order:
 *
 * 1. It comes in, typed or from an orders file. Its items are sold; a product's recipe says what one of its pieces takes.
 * 2. It gets a print file: the plates that its pieces are laid out on.
 * 3. Each print enters what its plate took, when it ends: all of it, or as far as it came. What was printed is gone.
 * 4. Finishing the order enters what it needs beyond its prints: parts, boxes, and filament that no printer told of.
 * 5. Going back, canceling and removing strike that entry out. The prints stay.
 * 6. Something broke or got lost: it gets another print file. The earlier one's pieces, and what they used, are remembered.
 *
 * A *piece* is what a buyer gets, a *plate* what one print makes, a *print* one run of a plate on a printer, a *print file* all
 * plates made for an order. *Used* is what was taken from stock, *needs* what would be.
 */

type Material = (typeof MATERIALS)[number];
export type Source = keyof typeof SOURCES;

export interface ShopSettings {
  currency: string;
  /** Electricity per kWh, the printer's watts, and percent of prints that fail. */
  kwh: number;
  power: number;
  failure: number;
  labourRate: number;
  /** For filament whose spool is gone. */
  priceKg: number;
  lowGrams: number;
  lowCount: number;
  phoneAlerts: boolean;
  started: string | null;
}

/** Each under a name of its own. One below zero is what an order had printed that was removed long ago. */
export type Refills = Record<string, number>;

export interface Spool {
  id: string;
  material: Material;
  color: string;
  hex: string;
  brand: string;
  grams: number;
  /** With them, sync tells a refill from a count, and one computer's from another's. */
  refills?: Refills;
  full: number;
  costPerKg: number;
  /** Null: the settings' line holds. */
  lowAt: number | null;
}

/** A part or a piece of packaging. */
export interface StockItem {
  id: string;
  name: string;
  qty: number;
  refills?: Refills;
  unitCost: number;
  lowAt: number | null;
}

/** What is remembered of stock that was removed, for the sales that it was made into. */
export interface GoneStock {
  id: string;
  /** The same for all of that name. */
  like: string;
  /** Of a spool. */
  material?: Material;
  /** Of a kilo, or of one piece. */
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
  /** Names, SKUs and listing ids by which imported items find this product. */
  match: string[];
  recipe: Recipe;
  /** The STL to print, inside the Models folder, and the name of the file that the seller picked. */
  model: string | null;
  modelName: string;
  /** Sold with and without a buyer's name: an order that says nothing of one gets its own 3D file. */
  nameOptional?: boolean;
  created: string | null;
}

/** "unknown": only the seller can say how its print ended. */
export const PLATE_STATES = ['todo', 'printing', 'printed', 'stopped', 'failed', 'unknown'] as const;
export type PlateState = (typeof PLATE_STATES)[number];

/** What one print makes of an order. */
export interface Plate {
  /** A plate that is to be printed anew gets another one: no earlier print speaks for it. */
  id: string;
  stl: string | null;
  /** The same with its colors, for the owner's own slicer. */
  colored: string | null;
  /** The printer module's job, known until Pelmora closes. */
  sliced: string | null;
  name: string;
  grams: number | null;
  seconds: number | null;
  /** What it was sliced for; empty while it wasn't. */
  material: string;
  state: PlateState;
  /** The print that the state tells of. Another computer's record may have it. */
  print?: string;
  /** Prints that another computer made of it at the same time. */
  alsoPrints?: string[];
  /** While it is printed again: an earlier print that nobody saw end, on whichever computer. */
  unseen?: string;
  /** Another computer prints it for an order that has its file from elsewhere. */
  extra?: true;
}

/** What a print file holds, and what its order asked for when it was made. */
export interface MadeFor {
  /** Buyers' names in the note, and a refund that may stand for a piece. */
  note: string;
  items: AskedItem[];
  pieces: MadePiece[];
}

export interface AskedItem {
  count: number;
  /** Buyers' names in its own text. */
  names: string;
  /** The 3D file that it is printed from; empty for a buyer's code, and where its product is gone. */
  file: string;
}

/** The print file made for an order. */
export interface OrderFile {
  /** Null where that isn't known. */
  madeFor: MadeFor | null;
  plates: Plate[];
  /** Made for an order that was sent already, and goes on being so while it is printed once more. */
  again?: boolean;
  /** The files that it took the place of, oldest first, and when the first of them all began to be printed. */
  earlier?: EarlierFile[];
  begun?: number;
}

export interface ShopOrder {
  id: string;
  source: Source;
  /** The marketplace's order number. */
  ref: string;
  date: string;
  buyer: string;
  items: OrderItem[];
  /** Empty: the shop's own. */
  currency: string;
  shipping: number;
  tax: number;
  discount: number;
  giftWrap: number;
  /** The discount as the seller wrote it, without refunds that came later. */
  discountTyped?: number;
  /** What of the discount went back to the buyer, as far as a file told it; missing where none did. */
  refunded?: number;
  /** What a marketplace's order had sold for before the seller first changed its items. */
  soldFor?: number;
  processingActual: number | null;
  /** Typed in by the seller; used instead of the fee tables. */
  feesOverride: number | null;
  /** Sold through an Etsy Offsite Ad. */
  offsite: boolean;
  status: OrderStatus;
  /** Where its next plate is to be printed. */
  printer: string | null;
  tracking: string;
  note: string;
  codes: string[];
  file: OrderFile | null;
  /**
   * What it took from stock, by what took it: each print, good or bad; `FINISHING` it; and having finished an earlier print
   * file. It used the sum of them.
   */
  used: Record<string, StockLine[]>;
  history: Step[];
  shippedOn: string | null;
  /** When it came into the book; for a marketplace's order, the day on which it was sold. */
  added: number;
  /** When an orders file brought it in here. */
  cameIn?: number;
  /** What the seller changed by hand: no orders file changes it back. */
  byHand?: HandField[];
  /** When the seller wrote a field, the last time at the end. */
  written?: Record<string, number[]>;
  /** What two computers knew differently, and only the owner can decide; empty once they have. */
  doubts?: Record<string, string>;
  /** What had been done to it when it was removed. With more than that it is an order again. */
  forgone?: string[];
}

/** What other features may read of an order. My shop's own record holds more. */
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

/** By name, as they are put together. */
export const HAND_FIELDS = ['date', 'discount', 'items', 'note', 'shipping', 'status', 'tax'] as const;
type HandField = (typeof HAND_FIELDS)[number];

/** The whole shop. Never changed in place: a change makes a new book, which counts once it is saved. */
export interface ShopBook {
  readonly v: number;
  readonly settings: Readonly<ShopSettings>;
  readonly fees: Readonly<FeeTables>;
  readonly spools: readonly Readonly<Spool>[];
  readonly parts: readonly Readonly<StockItem>[];
  readonly packaging: readonly Readonly<StockItem>[];
  readonly gone: readonly Readonly<GoneStock>[];
  readonly products: readonly Readonly<Product>[];
  /** In the order they were added. */
  readonly orders: readonly Readonly<ShopOrder>[];
  /** Another computer may have gone on with one, or brought it in by itself. */
  readonly removed: readonly Readonly<ShopOrder>[];
  /** Stock that was reported as low and hasn't been filled up since. */
  readonly alerted: readonly string[];
}
