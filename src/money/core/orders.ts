import { timesOf } from './written.js';

interface Step {
  word: string;
  /** On the button that leads an order here; null where only its panel does. */
  button: string | null;
  /** Stands over its column of the board; null: it has none. */
  icon: string | null;
  /** Whether an order has used its stock by then. */
  usesStock: boolean;
}

/**
 * The steps in the order in which they are taken. Of two computers' steps the later one stands: what is canceled must not
 * be made, and what was sent can't be canceled anymore.
 */
export const STEPS = {
  new: { word: 'New', button: null, icon: 'sheet', usesStock: false },
  file: { word: 'File ready', button: 'File ready', icon: 'model', usesStock: false },
  printing: { word: 'Printing', button: 'Printing', icon: 'printer', usesStock: false },
  done: { word: 'Done', button: 'Mark done', icon: 'tick', usesStock: true },
  packed: { word: 'Packed', button: 'Packed', icon: 'box', usesStock: true },
  cancelled: { word: 'Canceled', button: 'Mark canceled', icon: null, usesStock: false },
  shipped: { word: 'Shipped', button: 'Shipped', icon: 'truck', usesStock: true },
} as const satisfies Record<string, Step>;

export type OrderStatus = keyof typeof STEPS;
export type Column = {
  [S in OrderStatus]: (typeof STEPS)[S]['icon'] extends null ? never : S;
}[OrderStatus];

export const STATUSES = Object.keys(STEPS) as OrderStatus[];
export const COLUMNS = STATUSES.filter((step): step is Column => STEPS[step].icon !== null);

export const isStep = (value: unknown): value is OrderStatus => STATUSES.includes(value as OrderStatus);
export const isFinished = (step: OrderStatus): boolean => STEPS[step].usesStock;
export const isBefore = (step: OrderStatus, other: OrderStatus): boolean =>
  STATUSES.indexOf(step) < STATUSES.indexOf(other);
/** Still to be printed. */
export const isOpen = (step: OrderStatus): boolean => !isBefore('printing', step);
export const isMade = (step: OrderStatus): boolean => STEPS[step].icon !== null && !isOpen(step);
/** Where an order goes by itself once it is printed. */
export const PRINTED = COLUMNS.find(isMade)!;
/** Where it takes its stock. */
export const FINISHED = COLUMNS.find(isFinished)!;
/** Its parcel has left the shop. */
export const isShipped = (step: OrderStatus): boolean => !isBefore(step, 'shipped');

interface Dated {
  date: string;
  added: number;
  ref: string;
}

/** The oldest first. Where an order stands in the book says nothing: Etsy's files begin with the newest. */
export function byDate(a: Dated, b: Dated): number {
  if (a.date !== b.date) return a.date < b.date ? -1 : 1;
  return a.added - b.added || (a.ref < b.ref ? -1 : Number(a.ref > b.ref));
}

const MOST_NAMED = 10;

/** "#8001, #8002" */
export const namedOrders = (refs: readonly string[]): string =>
  refs
    .slice(0, MOST_NAMED)
    .map((ref) => `#${ref}`)
    .join(', ') + (refs.length > MOST_NAMED ? ' and more' : '');

/** The one line of an order whose items its file didn't name. */
export const summaryLine = (pieces: number): string =>
  `Etsy order (${pieces} item${pieces === 1 ? '' : 's'})`;
export const isSummaryLine = (name: string): boolean => name.startsWith('Etsy order (');

/** Letters in an order's note and in an item's text: room for the codes of a whole wedding. */
export const MOST_WORDS = 5000;

export const STOCK_KINDS = ['spools', 'parts', 'packaging'] as const;
export type StockKind = (typeof STOCK_KINDS)[number];

/** Grams of a spool, or a count of the others. */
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
  /** Buyers' codes of personalized offers found in the line. */
  codes: string[];
  /** How many of them were canceled. */
  canceled?: number;
}

/** What is remembered of an item goes by its product; or by its name, while it has none. */
export const keyOf = ({ productId, name }: Pick<OrderItem, 'productId' | 'name'>): string =>
  productId ?? name;

export const wantedOf = ({ qty, canceled = 0 }: Pick<OrderItem, 'qty' | 'canceled'>): number =>
  Math.max(0, qty - canceled);

/** What is to be made and sent: the items without their canceled pieces. */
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
 * The price of what the seller has taken out of an order because its money went back: with the refund it would be taken off
 * twice. Marketplaces tell of one for a piece as for a late parcel, so it has to be at least half of that price.
 */
export function paidBackFor(order: Sale): number {
  const { items = [], soldFor = 0, refunded = 0, discount = 0, discountTyped = discount } = order;
  const out = soldFor - items.reduce((all, { total = 0 }) => all + total, 0);
  const lastTyped = (field: string) => timesOf(order, field).at(-1) ?? -1;
  // A discount that was typed since then is for what is left.
  const back = lastTyped('discount') >= lastTyped('items') ? discount - discountTyped : refunded;
  return out > 0.005 && back >= out / 2 ? out : 0;
}

/** What else went back. */
export const refundLeft = (order: Sale): number =>
  Math.max(0, Math.round(((order.refunded ?? 0) - paidBackFor(order)) * 100) / 100);

/** Money that went back where it may stand for a canceled piece: no orders file says which one that is. */
export function refundForPieces(order: Refunded & { items: readonly OrderItem[] }): number {
  const { items } = order;
  const refunded = refundLeft(order);
  const pieces = items.reduce((all, item) => all + wantedOf(item), 0);
  const price = items.reduce((all, { total }) => all + total, 0);
  // Of a single piece, some of the price may be for a late parcel.
  return pieces > 1 || refunded >= price / 2 ? refunded : 0;
}

/** What was last heard of a plate that is on a printer; never saved. */
export interface PlateLive {
  printer: string;
  /** Its file only lies there, and can be started on the printer. */
  waits: boolean;
  state?: string;
  progress?: number | null;
  minutesLeft?: number | null;
  /** Why the printer didn't tell. */
  error: string | null;
}

export interface StockLeft {
  kind: StockKind;
  name: string;
  /** Grams of a spool, else pieces. */
  left: number;
  /** Of a spool. */
  costPerKg?: number;
}

/** "120 g" or "2.5 left": half a kilo of wax isn't one. */
export const leftWords = ({ kind, left }: StockLeft): string =>
  kind === 'spools' ? `${Math.round(left)} g` : `${left} left`;

/** One line of stock at or below its low line. */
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

/** The money of a range of days, both included. */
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
  /** What of it no marketplace collected. */
  taxByHand: number;
  /** Pieces without a product, and the newest orders that hold them. */
  unmatched: number;
  unmatchedOrders: string[];
  /** Sales typed by hand whose number a marketplace's order has too: typed on one computer, brought in on another. */
  twice: { id: string; ref: string }[];
  /** Orders that are in another currency than the shop's, by currency. Their amounts are in the sums as they are. */
  foreign: Record<string, number>;
  open: number;
  perProduct: ProductNumbers[];
  topProducts: ProductNumbers[];
  slowProducts: ProductNumbers[];
}
