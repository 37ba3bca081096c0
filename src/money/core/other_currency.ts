/** Nothing converts money: what was paid in another currency is counted as if it were the shop's. */

/** The currency that an order was paid in where that isn't the shop's, else ''. */
export const otherCurrency = (order: { currency: string }, shop: { currency: string }): string =>
  order.currency === shop.currency ? '' : order.currency;

/** Stands beside the amounts of one such order. */
export function countedAs(order: { currency: string }, shop: { currency: string }): string {
  const paidIn = otherCurrency(order, shop);
  return paidIn && `Your buyer paid in ${paidIn}. It's counted as if it were ${shop.currency}.`;
}

/** What everybody has to know who is shown sums that hold such orders, by currency. */
export const mixedSums = (orders: Readonly<Record<string, number>>, own: string): string[] =>
  Object.entries(orders).map(
    ([code, n]) =>
      `${n.toLocaleString('en-US')} ${n === 1 ? 'order is' : 'orders are'} in ${code}. Amounts aren't converted, so these sums mix ${code} and ${own}.`,
  );
