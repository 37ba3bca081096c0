import { editTimes } from './edits.js';

interface Step {
  word: string;
  /** The text of the button that moves an order to this step. Null: only the order's panel does. */
  button: string | null;
  /** The icon of the step's column on the board. Null: it has no column. */
  icon: string | null;
}

/**
 * The steps in their usual order. If two computers took different steps, the later one here wins: a canceled order
 * must not be made, and an order that was sent can't be canceled anymore.
 */
export const STEPS = {
  new: { word: 'New', button: null, icon: 'sheet' },
  file: { word: 'File ready', button: 'File ready', icon: 'model' },
  printing: { word: 'Printing', button: 'Printing', icon: 'printer' },
  done: { word: 'Done', button: 'Mark done', icon: 'tick' },
  packed: { word: 'Packed', button: 'Packed', icon: 'box' },
  cancelled: { word: 'Canceled', button: 'Mark canceled', icon: null },
  shipped: { word: 'Shipped', button: 'Shipped', icon: 'truck' },
} as const satisfies Record<string, Step>;

export type OrderStatus = keyof typeof STEPS;
export type Column = {
  [S in OrderStatus]: (typeof STEPS)[S]['icon'] extends null ? never : S;
}[OrderStatus];

export const STATUSES = Object.keys(STEPS) as OrderStatus[];
export const COLUMNS = STATUSES.filter((step): step is Column => STEPS[step].icon !== null);

export const isStep = (value: unknown): value is OrderStatus => STATUSES.includes(value as OrderStatus);
export const isBefore = (step: OrderStatus, other: OrderStatus): boolean =>
  STATUSES.indexOf(step) < STATUSES.indexOf(other);
/** Whether the order still has to be printed. */
export const isOpen = (step: OrderStatus): boolean => !isBefore('printing', step);
/** Whether an order at this step is made, and has taken its stock. */
export const isFinished = (step: OrderStatus): boolean => STEPS[step].icon !== null && !isOpen(step);
/** The step to which an order moves by itself once all its plates are printed. This takes its stock. */
export const PRINTED = COLUMNS.find(isFinished)!;
export const isShipped = (step: OrderStatus): boolean => !isBefore(step, 'shipped');

interface Dated {
  date: string;
  added: number;
  ref: string;
}

/** Sorts the oldest first. The position in the book doesn't tell, because Etsy's files begin with the newest order. */
export function byDate(a: Dated, b: Dated): number {
  if (a.date !== b.date) return a.date < b.date ? -1 : 1;
  return a.added - b.added || (a.ref < b.ref ? -1 : Number(a.ref > b.ref));
}

const MOST_NAMED = 10;

/** Returns the numbers as text: "#8001, #8002". */
export const namedOrders = (refs: readonly string[]): string =>
  refs
    .slice(0, MOST_NAMED)
    .map((ref) => `#${ref}`)
    .join(', ') + (refs.length > MOST_NAMED ? ' and more' : '');

/** The name of the only item of an order if its orders file doesn't name the items. */
export const summaryLine = (pieces: number): string =>
  `Etsy order (${pieces} item${pieces === 1 ? '' : 's'})`;
export const isSummaryLine = (name: string): boolean => name.startsWith('Etsy order (');

/** Longest note of an order, and longest text of an item, in characters. The codes of a whole wedding fit in. */
export const MOST_WORDS = 5000;

export const STOCK_KINDS = ['spools', 'parts', 'packaging'] as const;
export type StockKind = (typeof STOCK_KINDS)[number];

/** An amount of one piece of stock: grams of a spool, or the number of anything else. */
export interface StockLine {
  kind: StockKind;
  id: string;
  amount: number;
}

export interface OrderItem {
  name: string;
  sku: string;
  listingId: string;
  variations: string;
  qty: number;
  unit: number;
  total: number;
  productId: string | null;
  /** The buyers' codes in `variations`. */
  codes: string[];
  /** How many of `qty` were canceled. */
  canceled?: number;
}

/** Identifies what an item is sold as: its product, or its name if it has none. */
export const keyOf = ({ productId, name }: Pick<OrderItem, 'productId' | 'name'>): string =>
  productId ?? name;

export const wantedOf = ({ qty, canceled = 0 }: Pick<OrderItem, 'qty' | 'canceled'>): number =>
  Math.max(0, qty - canceled);

/** Returns the items without their canceled pieces. */
export const wantedIn = (items: readonly OrderItem[]): OrderItem[] =>
  items.flatMap(({ canceled, ...item }) => {
    const qty = wantedOf({ ...item, canceled });
    return qty > 0 ? [{ ...item, qty }] : [];
  });

export interface Refunded {
  refunded?: number;
  soldFor?: number;
  discount?: number;
  discountTyped?: number;
  written?: Record<string, number[]>;
}
type Sale = Refunded & { items?: readonly { total?: number }[] };

/**
 * Returns the price of the items that the seller has taken out of an order because they were refunded. The refund
 * must not be taken off the order's money a second time.
 *
 * Marketplaces don't say what a refund was for. One below half of that price was probably for something else, such as
 * a late parcel.
 */
export function paidBackFor(order: Sale): number {
  const { items = [], soldFor = 0, refunded = 0, discount = 0, discountTyped = discount } = order;
  const out = soldFor - items.reduce((all, { total = 0 }) => all + total, 0);
  const lastTyped = (field: string) => editTimes(order, field).at(-1) ?? -1;
  // A discount that was typed after the items only counts for what is left.
  const back = lastTyped('discount') >= lastTyped('items') ? discount - discountTyped : refunded;
  return out > 0.005 && back >= out / 2 ? out : 0;
}

/** Returns the refund without the part for items that the seller has taken out of the order. */
export const refundLeft = (order: Sale): number =>
  Math.max(0, Math.round(((order.refunded ?? 0) - paidBackFor(order)) * 100) / 100);

/** Returns a refund that may be for a canceled piece. No orders file says which piece that is. */
export function refundForPieces(order: Refunded & { items: readonly OrderItem[] }): number {
  const { items } = order;
  const refunded = refundLeft(order);
  const pieces = items.reduce((all, item) => all + wantedOf(item), 0);
  const price = items.reduce((all, { total }) => all + total, 0);
  // For an order of one piece, a small refund is probably for something else, such as a late parcel.
  return pieces > 1 || refunded >= price / 2 ? refunded : 0;
}

/** What a printer last reported about a plate. Never saved. */
export interface PlateLive {
  printer: string;
  /** The file is on the printer, but its print wasn't started yet. */
  waits: boolean;
  state?: string;
  progress?: number | null;
  minutesLeft?: number | null;
  /** Why the printer didn't answer. */
  error: string | null;
}

export interface StockLeft {
  kind: StockKind;
  name: string;
  /** Grams of a spool, or pieces of anything else. */
  left: number;
  /** Only for a spool. */
  costPerKg?: number;
}

/** Returns "120 g" or "2.5 left". Fractions matter, as for wax that is counted in kilos. */
export const leftWords = ({ kind, left }: StockLeft): string =>
  kind === 'spools' ? `${Math.round(left)} g` : `${left} left`;

export interface LowStockItem extends StockLeft {
  id: string;
  unit: 'g' | 'pcs';
  lowAt: number;
}

export interface ProductNumbers {
  id: string;
  name: string;
  qty: number;
  revenue: number;
  profit: number;
}

/** The money of all orders from one day to another, both included. */
export interface MoneySummary {
  from: string | null;
  to: string | null;
  currency: string;
  sales: number;
  items: number;
  revenue: number;
  fees: number;
  costs: number;
  profit: number;
  tax: number;
  /** The part of `tax` that no marketplace has collected. */
  taxByHand: number;
  /** The number of pieces without a product, and the ids of the newest orders with such pieces. */
  unmatched: number;
  unmatchedOrders: string[];
  /** Typed sales with the number of a marketplace's order. If these are the same, they're counted twice. */
  twice: { id: string; ref: string }[];
  /** The number of orders in each currency other than the shop's. Their amounts are added up without conversion. */
  foreign: Record<string, number>;
  open: number;
  perProduct: ProductNumbers[];
  topProducts: ProductNumbers[];
  slowProducts: ProductNumbers[];
}
