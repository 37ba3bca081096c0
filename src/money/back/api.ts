import type { Result } from '../../base/core/result.js';
import type { PiecesOf } from '../core/order_pieces.js';
import type { OrderSummary, ShopSettings } from '../core/book.js';
import type { LowStockItem, MoneySummary, OrderStatus, StockLeft } from '../core/orders.js';
import type { layoutOf } from '../core/plates.js';

export { cleanSettings } from './records.js';
export { readBook } from './whole_book.js';

export interface DayRange {
  from?: string | null;
  to?: string | null;
}

/** What other features may ask of My shop. It is answered from the book in memory. */
interface ShopApi {
  summary(range?: DayRange): MoneySummary | null;
  lowStock(): LowStockItem[];
  /** Each product with what one piece takes and costs. `isRough`: it costs more. */
  products(): {
    id: string;
    name: string;
    price: number;
    cost: number;
    isRough: boolean;
    hours: number;
    grams: number;
  }[];
  /** All that is in stock. */
  stock(): StockLeft[];
  /** What the seller has set, such as the price of power. */
  settings(): ShopSettings | null;
  /** What its file holds. After damage there is none until the next change. */
  book(): object | null;
  /** Throws the owner's sentence when a backup's book can't take this one's place. */
  checkNext(book: object): void;
  /** Another book was put in the file's place. */
  reread(): void;
  orders: {
    one(id: string): OrderSummary | undefined;
    /** Without a step: every order; at most the newest 5000, the oldest of them first. */
    list(filter?: { status?: OrderStatus | OrderStatus[] }): OrderSummary[];
    /** Says what an order's print file has to hold, with the offers as they are saved now. */
    pieces(): Promise<PiecesOf>;
    /** How many pieces of each product open orders wait for, by its id. */
    wanted(piecesOf: PiecesOf): ReadonlyMap<string, number>;
    /** How its pieces are laid out on build plates. */
    layout(id: string): ReturnType<typeof layoutOf>;
    /** What each piece is printed of. */
    withMaterials<P extends { productId: string | null }>(pieces: readonly P[]): (P & { material: string })[];
    /** Moving into or out of Done, Packed and Shipped takes stock or gives it back. */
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
  book: () => null,
  reread() {},
  checkNext() {},
  orders: {
    one: () => undefined,
    list: () => [],
    pieces: () => Promise.resolve(() => ({ pieces: [] })),
    wanted: () => new Map(),
    layout: () => ({ title: 'order', bed: null }),
    withMaterials: (pieces) => pieces.map((piece) => ({ ...piece, material: '' })),
    setStatus: () => ({ ok: false, error: CLOSED_MSG }),
  },
};

let current = CLOSED;

/** My shop; empty and closed when its module didn't start. */
export const myShop = (): ShopApi => current;

/** Whether its module is there at all. */
export const shopOpen = (): boolean => current !== CLOSED;

export function offerShop(api: ShopApi): void {
  current = api;
}
