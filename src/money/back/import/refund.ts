import { r2 } from '../../core/moneycalc.js';

interface Paid {
  discount: number;
  shipping: number;
  giftWrap: number;
}

/**
 * What is left of an order's money after a part refund. It counts as a discount; but a discount can only take off what
 * the items cost, so the rest comes off the shipping.
 */
export function lessRefund(items: number, paid: Paid, refund: number): Paid {
  const off = (most: number) => {
    const part = Math.min(Math.max(0, most), refund);
    refund -= part;
    return part;
  };
  return {
    discount: r2(paid.discount + off(items - paid.discount)),
    shipping: r2(paid.shipping - off(paid.shipping)),
    giftWrap: r2(paid.giftWrap - off(paid.giftWrap)),
  };
}
