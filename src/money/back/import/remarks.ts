import { CURRENCIES } from '../../core/moneycalc.js';
import { PRINTED, namedOrders, STEPS } from '../../core/orders.js';

/* Warnings that the seller gets before an orders file is imported. */

export const UNNAMED =
  "Etsy's Orders file doesn't say what was sold. Also import the Order Items file for the same dates, so that each order's costs are counted.";

const orders = (n: number): string => (n === 1 ? '1 order' : `${n} orders`);

/** Amounts aren't converted. A shop that still counts in dollars would show pounds as dollars. */
export function inOtherCurrency(code: string, n: number, own: string): string {
  const way = Object.hasOwn(CURRENCIES, code)
    ? `If you sell in ${code}, choose it under Fees & settings.`
    : `Your totals will mix ${code} and ${own}.`;
  return `${orders(n)} ${n === 1 ? 'is' : 'are'} in ${code}, but your shop counts in ${own}, and amounts aren't converted. ${way}`;
}

export const typedWithoutNumber = (refs: readonly string[]): string =>
  `You typed sales of the same day and price without an order number: compare them with ${namedOrders(refs)}. If one is the same, it would count twice: press Cancel, type its number there (Edit order), then import the file again.`;

export function stockNotTaken(n: number): string {
  const [are, them, their] = n === 1 ? ['is', 'it', 'its'] : ['are', 'them', 'their'];
  const step = STEPS[PRINTED].word;
  return `${orders(n)} on your board ${are} shipped in this file but never got to ${step}, so ${their} filament and parts are still counted in your stock. To take them off, press Cancel, move ${them} to ${step}, then import the file again.`;
}

export const stillPrinted = (refs: readonly string[]): string =>
  `Canceled in this file, but being printed now: ${namedOrders(refs)}. Stop the print at its printer.`;

/** Marketplaces mark an order as shipped as soon as its label is bought. */
export function shippedEarly(refs: readonly string[], isBegun: boolean): string {
  const [goes, it] = refs.length === 1 ? ['It goes', 'it'] : ['They go', 'them'];
  const [how, step, rest] = isBegun
    ? ['a plate is still unprinted', 'Printing', 'the rest']
    : ['not printed here', 'New', it];
  return `Shipped in this file, but ${how}: ${namedOrders(refs)}. ${goes} to Shipped. If you only bought the label early, move ${it} back to ${step} and print ${rest}.`;
}

/** Known items keep their codes, because the file may be older than what the seller has typed. */
export const otherCodes = (refs: readonly string[]): string =>
  `This file has another personalization code than your book for ${namedOrders(refs)}. Ask your buyer which one is right, and paste it into the order's note (Edit order).`;
