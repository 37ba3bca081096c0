import type { ShopBook, ShopOrder } from '../core/book.js';
import { costOf, r2 } from '../core/moneycalc.js';
import { otherCurrency } from '../core/other_currency.js';
import { typedNumber } from '../core/same_order.js';
import { byDate, isFinished, wantedOf, type MoneySummary, type ProductNumbers } from '../core/orders.js';
import { countsOf } from '../core/counts.js';
import type { DayRange } from './api.js';
import type { Sums } from './sums.js';
import { day } from './values.js';

/** Returns a function that tells whether a date is in the range. A missing or invalid end leaves the range open. */
export function inRange({ from, to }: { from?: unknown; to?: unknown }): (date: string) => boolean {
  const first = day(from) ?? '0000-00-00';
  const last = day(to) ?? '9999-99-99';
  return (date) => date >= first && date <= last;
}

export function summarize(book: ShopBook, sums: Sums, range: DayRange = {}): MoneySummary {
  const within = inRange(range);
  const { money, pieces } = sums.of(book);
  const total = {
    sales: 0,
    items: 0,
    revenue: 0,
    fees: 0,
    costs: 0,
    profit: 0,
    tax: 0,
    taxByHand: 0,
    unmatched: 0,
    open: 0,
  };
  const unlinked: ShopOrder[] = [];
  const foreign: MoneySummary['foreign'] = {};
  const typed = new Map<string, string>();
  const lines = new Map(
    book.products.map(({ id, name }): [string, ProductNumbers] => [
      id,
      { id, name, qty: 0, revenue: 0, profit: 0 },
    ]),
  );

  for (const order of book.orders) {
    if (order.status === 'cancelled' || !within(order.date)) continue;
    const earned = money(order);
    total.sales++;
    total.items += earned.qty;
    for (const key of ['revenue', 'fees', 'costs', 'profit', 'tax'] as const) total[key] += earned[key];
    if (order.source === 'manual') total.taxByHand += earned.tax;
    total.unmatched += earned.unknown;
    if (earned.unknown > 0) unlinked.push(order);
    if (!isFinished(order.status)) total.open++;
    if (typedNumber(order)) typed.set(typedNumber(order), order.id);
    const paidIn = otherCurrency(order, book.settings);
    if (paidIn) foreign[paidIn] = (foreign[paidIn] ?? 0) + 1;
    shareOut(order, earned);
  }

  const products = [...lines.values()].map(({ id, name, qty, revenue, profit }): ProductNumbers => ({
    id,
    name,
    qty,
    revenue: r2(revenue),
    profit: r2(profit),
  }));
  return {
    from: day(range.from),
    to: day(range.to),
    currency: book.settings.currency,
    ...total,
    revenue: r2(total.revenue),
    fees: r2(total.fees),
    costs: r2(total.costs),
    profit: r2(total.profit),
    tax: r2(total.tax),
    taxByHand: r2(total.taxByHand),
    unmatchedOrders: unlinked
      .sort(byDate)
      .slice(-20)
      .reverse()
      .map(({ id }) => id),
    twice: twice(book, typed),
    foreign,
    perProduct: [...products].sort((a, b) => b.revenue - a.revenue),
    topProducts: products
      .filter(({ qty }) => qty > 0)
      .sort((a, b) => b.profit - a.profit || b.qty - a.qty)
      .slice(0, 5),
    slowProducts: [...products].sort((a, b) => a.qty - b.qty || a.revenue - b.revenue).slice(0, 5),
  };

  /**
   * Shares an order's money out to its products, in proportion to their prices. Canceled pieces get nothing, because
   * they were refunded.
   */
  function shareOut(order: ShopOrder, { revenue, fees }: { revenue: number; fees: number }): void {
    const soldFor = (item: ShopOrder['items'][number]) => (item.total * wantedOf(item)) / item.qty;
    const sales = order.items.reduce((sum, item) => sum + soldFor(item), 0) || 1;
    const [ofRevenue, ofFees, ofCosts] = [inCents(), inCents(), inCents()];
    for (const [i, item] of order.items.entries()) {
      const line = lines.get(item.productId ?? '');
      const share = soldFor(item) / sales;
      const income = ofRevenue(revenue * share);
      const piece = line && pieces(order)[i];
      const costs = piece ? costOf(piece, countsOf(order, item).all).total : 0;
      const profit = income - ofFees(fees * share) - ofCosts(costs);
      if (!line) continue;
      line.qty += wantedOf(item);
      line.revenue += income;
      line.profit += profit;
    }
  }
}

/** Returns a function that rounds amounts to cents, one after the other, so that they add up to the rounded total. */
function inCents(): (part: number) => number {
  let sum = 0;
  return (part) => {
    const before = r2(sum);
    sum += part;
    return r2(sum) - before;
  };
}

function twice({ orders }: ShopBook, typed: ReadonlyMap<string, string>): MoneySummary['twice'] {
  if (typed.size === 0) return [];
  return orders
    .filter(({ source, status, ref }) => source !== 'manual' && status !== 'cancelled' && typed.has(ref))
    .map(({ ref }) => ({ ref, id: typed.get(ref)! }));
}
