import type { Result } from '../../base/core/result.js';
import type { PiecesOf } from '../core/order_pieces.js';
import type { OrderSummary, ShopSettings } from '../core/book.js';
import type { LowStockItem, MoneySummary, OrderStatus, StockLeft } from '../core/orders.js';
import type { FeeTables } from '../core/fees.js';
import type { PieceFilament } from '../core/channels.js';
import type { MadePiece } from '../core/counts.js';
import type { layoutOf } from '../core/plates.js';

export { cleanSettings } from './records.js';
export { readBook } from './whole_book.js';

export interface DayRange {
  from?: string | null;
  to?: string | null;
}

/** What other features may ask My shop. The answers come from the book in memory. */
interface ShopApi {
  summary(range?: DayRange): MoneySummary | null;
  lowStock(): LowStockItem[];
  /**
   * Returns each product with the costs of one piece. `isRough`: some costs are missing, so the real cost is higher.
   */
  products(): {
    id: string;
    name: string;
    price: number;
    cost: number;
    isRough: boolean;
    hours: number;
    grams: number;
  }[];
  stock(): StockLeft[];
  settings(): ShopSettings | null;
  fees(): FeeTables | null;
  /** Returns the whole book, or null while My shop isn't running. */
  book(): object | null;
  /** Throws if a backup's book can't replace this one. The error's message can be shown to the seller. */
  checkNext(book: object): void;
  /** Has to be called after the book's file was replaced. */
  reread(): void;
  orders: {
    one(id: string): OrderSummary | undefined;
    /** Returns the newest 5000 orders, the oldest of them first. Without a status, orders at every step. */
    list(filter?: { status?: OrderStatus | OrderStatus[] }): OrderSummary[];
    /**
     * Returns a function that decides which pieces an order's print file must contain. For personalized pieces, it
     * uses the seller's offers as they are saved now.
     */
    pieces(): Promise<PiecesOf>;
    /**
     * Returns how many pieces of each product are needed for orders that still have to be printed, by the product's
     * id.
     */
    wanted(piecesOf: PiecesOf): ReadonlyMap<string, number>;
    /**
     * Returns what is needed to lay out the order's pieces on build plates: their folder's name and the printer's bed.
     */
    layout(id: string): ReturnType<typeof layoutOf>;
    /** Returns what these pieces of an order are printed in. */
    filaments(id: string, pieces: readonly MadePiece[]): PieceFilament[];
    /**
     * Moves an order to another step. Moving it to Done, Packed or Shipped takes stock, and moving it back returns
     * what wasn't printed.
     */
    setStatus(id: string, step: OrderStatus): Result<{ order: OrderSummary }>;
  };
}

const CLOSED_MSG = "The shop book isn't open.";

const CLOSED: ShopApi = {
  summary: () => null,
  lowStock: () => [],
  products: () => [],
  stock: () => [],
  settings: () => null,
  fees: () => null,
  book: () => null,
  reread() {},
  checkNext() {},
  orders: {
    one: () => undefined,
    list: () => [],
    pieces: () => Promise.resolve(() => ({ pieces: [] })),
    wanted: () => new Map(),
    layout: () => ({ title: 'order', bed: null }),
    filaments: () => [],
    setStatus: () => ({ ok: false, error: CLOSED_MSG }),
  },
};

let current = CLOSED;

/** Returns My shop. If its module didn't start, the shop is empty and closed. */
export const myShop = (): ShopApi => current;

export const shopOpen = (): boolean => current !== CLOSED;

export function offerShop(api: ShopApi): void {
  current = api;
}
