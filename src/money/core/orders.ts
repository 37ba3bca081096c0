import type { OrderMoney } from './moneycalc.js';

/** The steps of an order, in the board's order. */
export const STATUS_WORDS = Object.freeze({
  new: 'New',
  file: 'File ready',
  printing: 'Printing',
  done: 'Done',
  packed: 'Packed',
  shipped: 'Shipped',
  cancelled: 'Canceled',
});
export type OrderStatus = keyof typeof STATUS_WORDS;
/** Steps in which an order has used its stock. */
export const FINISHED: readonly string[] = ['done', 'packed', 'shipped'];

/** The one line of an order whose items its file didn't name. */
export const summaryLine = (pieces: number): string =>
  `Etsy order (${pieces} item${pieces === 1 ? '' : 's'})`;
export const isSummaryLine = (name: string): boolean => name.startsWith('Etsy order (');

/** What is looked for in orders: their numbers hold no "#". */
export const searched = (typed: string): string =>
  typed.trim().toLowerCase().slice(0, 60).replace(/^#\s*/, '');

export type StockKind = 'spools' | 'parts' | 'packaging';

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
}

/** Money that went back where it may stand for a canceled piece: no orders file says which one that is. */
export function refundForPieces({
  items,
  refunded = 0,
}: {
  items: readonly OrderItem[];
  refunded?: number;
}): number {
  return items.reduce((all, { qty }) => all + qty, 0) > 1 ? refunded : 0;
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

/** One line of stock at or below its low line. */
export interface LowStockItem {
  kind: StockKind;
  id: string;
  name: string;
  left: number;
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
