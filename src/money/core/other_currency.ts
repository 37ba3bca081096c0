/* Amounts are never converted. What was paid in another currency counts as if it were the shop's. */

/** Returns the order's currency if it isn't the shop's, or else an empty string. */
export const otherCurrency = (order: { currency: string }, shop: { currency: string }): string =>
  order.currency === shop.currency ? '' : order.currency;

/** Returns the note next to the amounts of an order in another currency. */
export function countedAs(order: { currency: string }, shop: { currency: string }): string {
  const paidIn = otherCurrency(order, shop);
  return paidIn && `Your buyer paid in ${paidIn}. It's counted as if it were ${shop.currency}.`;
}

/** Returns the notes next to sums that include orders in other currencies. */
export const mixedSums = (orders: Readonly<Record<string, number>>, own: string): string[] =>
  Object.entries(orders).map(
    ([code, n]) =>
      `${n.toLocaleString('en-US')} ${n === 1 ? 'order is' : 'orders are'} in ${code}. Amounts aren't converted, so these sums mix ${code} and ${own}.`,
  );
