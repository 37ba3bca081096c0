import { fnv1a } from '../../personalize/core/text.js';
import type { ShopOrder } from './book.js';
import { r2 } from './moneycalc.js';

/** What identifies an order on any computer, even if the ids differ. */
export interface Numbered {
  id: string;
  source: string;
  ref: string;
  history: readonly unknown[];
}

export type Amounts = { readonly [A in (typeof AMOUNTS)[number]]?: unknown };

/** A refund may have been taken off any of these amounts. So they're always taken from the same file or computer. */
export const AMOUNTS = ['shipping', 'tax', 'discount', 'giftWrap', 'processingActual', 'refunded'] as const;
/** Fields that a later orders file may correct, unless the seller has typed them. */
export const CORRECTABLE = ['date', 'shipping', 'tax', 'discount', 'items', 'note'] as const;

/** Returns the number of a sale that the seller typed without a marketplace. It may still be a marketplace's order. */
export const typedNumber = ({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string =>
  source === 'manual' ? ref.trim().replace(/^#\s*/, '') : '';

/**
 * Returns the marketplace with its order number. "#8001" and "8001" are the same order. Empty for a sale that no
 * marketplace knows.
 */
export function numberOf({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string {
  const number = ref.trim().replace(/^#\s*/, '');
  return number && source !== 'manual' ? `${source}:${number}` : '';
}

/** Returns the key in an order's `doubts` which notes that the seller has removed a buyer's code from the order. */
export const removedCodeKey = (code: string): string => `code ${fnv1a(code).toString(36)}`;
export const isCodeRemoved = ({ doubts = {} }: Pick<ShopOrder, 'doubts'>, code: string): boolean =>
  removedCodeKey(code) in doubts;

/** Whether the first amounts include a real fee or a refund that the others lack. */
export function knowsMore(a: Amounts, b: Amounts): boolean {
  const fee = ({ processingActual }: Amounts) => typeof processingActual === 'number';
  if (fee(a) !== fee(b)) return fee(a);
  const by = (amount: 'refunded' | 'discount' | 'shipping') =>
    (Number(a[amount]) || 0) - (Number(b[amount]) || 0);
  // Older books lack `refunded`, but include the refund in the discount. If only the shipping differs, the higher
  // amount counts: the other one may come from a file without that column.
  const areRefundsKnown = typeof a.refunded === 'number' && typeof b.refunded === 'number';
  return ((areRefundsKnown && by('refunded')) || by('discount') || by('shipping')) > 0;
}

/** Returns a discount that the seller typed, plus what a file says was refunded since. */
export function typedDiscount(typed: Amounts, fromFile: Amounts): number {
  const [discount, refunded] = [Number(typed.discount) || 0, Number(fromFile.refunded) || 0];
  const newRefund = refunded - (Number(typed.refunded) || 0);
  // The seller may have typed the discount because of this refund. Then it's included already.
  const isIncluded = typed.refunded === undefined ? discount >= refunded : discount === refunded;
  return newRefund <= 0 || isIncluded || discount === fromFile.discount ? discount : r2(discount + newRefund);
}
