import { fnv1a } from '../../personalize/core/text.js';
import type { ShopOrder } from './book.js';
import { r2 } from './moneycalc.js';

/** What tells one order from another, whatever the book it stands in calls it. */
export interface Numbered {
  id: string;
  source: string;
  ref: string;
  history: readonly unknown[];
}

export type Amounts = { readonly [A in (typeof AMOUNTS)[number]]?: unknown };

/** They belong together: a refund may come off any of them. */
export const AMOUNTS = ['shipping', 'tax', 'discount', 'giftWrap', 'processingActual', 'refunded'] as const;
/** What an orders file may correct later, unless the seller typed it. */
export const CORRECTED = ['date', 'shipping', 'tax', 'discount', 'items', 'note'] as const;

/** The number of a sale that was typed without saying where it was sold. Perhaps a marketplace has it too. */
export const typedNumber = ({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string =>
  source === 'manual' ? ref.trim().replace(/^#\s*/, '') : '';

/** The marketplace and its order number, however that was typed: "#8001" is 8001. Empty: nobody but this book knows it. */
export function numberOf({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string {
  const number = ref.trim().replace(/^#\s*/, '');
  return number && source !== 'manual' ? `${source}:${number}` : '';
}

/** Where an order's doubts remember that the seller has taken a buyer's code out. */
export const outOf = (code: string): string => `code ${fnv1a(code).toString(36)}`;
export const isLeftOut = ({ doubts = {} }: Pick<ShopOrder, 'doubts'>, code: string): boolean =>
  outOf(code) in doubts;

/** Whether an order's file told its real fee, or a refund, that the other one's didn't. */
export function knowsMore(a: Amounts, b: Amounts): boolean {
  const fee = ({ processingActual }: Amounts) => typeof processingActual === 'number';
  if (fee(a) !== fee(b)) return fee(a);
  const by = (amount: 'refunded' | 'discount' | 'shipping') =>
    (Number(a[amount]) || 0) - (Number(b[amount]) || 0);
  // Older books don't say what was refunded, but it came off the items. Else less shipping is a column that a file lacked.
  const known = typeof a.refunded === 'number' && typeof b.refunded === 'number';
  return ((known && by('refunded')) || by('discount') || by('shipping')) > 0;
}

/** A discount that the seller typed, with what a file says was refunded since. */
export function typedDiscount(typed: Amounts, told: Amounts): number {
  const [discount, back] = [Number(typed.discount) || 0, Number(told.refunded) || 0];
  const more = back - (Number(typed.refunded) || 0);
  // It may have been typed because of that refund.
  const isIn = typed.refunded === undefined ? discount >= back : discount === back;
  return more <= 0 || isIn || discount === told.discount ? discount : r2(discount + more);
}
