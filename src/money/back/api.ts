import type { Result } from '../../base/core/result.js';
import type { LowStockItem, MoneySummary, OrderStatus, OrderSummary } from '../core/orders.js';

export interface DayRange {
  from?: string | null;
  to?: string | null;
}

/** What other features may ask of My shop. Everything is answered at once, from the book in memory. */
export interface ShopApi {
  summary(range?: DayRange): MoneySummary | null;
  lowStock(): LowStockItem[];
  orders: {
    /** Without a step: every order; at most the last 5000. */
    list(filter?: { status?: OrderStatus | OrderStatus[] }): OrderSummary[];
    /** Moving into or out of Done, Packed and Shipped takes stock or gives it back. */
    setStatus(id: string, step: OrderStatus): Result<{ order: OrderSummary }>;
  };
}

const CLOSED: ShopApi = {
  summary: () => null,
  lowStock: () => [],
  orders: { list: () => [], setStatus: () => ({ ok: false, error: "The shop book isn't open." }) },
};

let current = CLOSED;

/** My shop; empty and closed when its module didn't start. */
export const shop = (): ShopApi => current;

/** Whether its module is there at all. */
export const shopOpen = (): boolean => current !== CLOSED;

export function offerShop(api: ShopApi): void {
  current = api;
}
