import { lessRefund, r2 } from '../../core/moneycalc.js';
import { summaryLine } from '../../core/orders.js';
import type { Row, RowReader } from './rows.js';
import { spoiltAmount, unsure } from './spoilt.js';

const NEWEST =
  "Etsy's Orders file can leave out the newest orders (about the last 2 weeks). Import it again later to catch them.";
const SHIPPING = ['shipping', 'delivery'];

/** One row for each order, with its money but without its items. */
export function etsyOrders(): RowReader {
  const doubtful = new Set<string>();

  return {
    take(row, known, ref, date) {
      const money = moneyOf(row);
      if (typeof money === 'string') return money;
      const { value, unread, ...amounts } = money;
      if (unread) doubtful.add(ref);
      const qty = row.pieces('numberofitems');
      const shipped = row.raw('dateshipped', 'dateposted') !== '';
      const status = row.raw('status');
      // Where only a part of the money went back, the rest is still to be made.
      const isOff = /cancel/i.test(status) || (/^(?!.*part).*refund/i.test(status) && amounts.refunded === 0);
      return {
        source: 'etsy',
        ref,
        date,
        buyer: known?.buyer || row.text(80, 'fullname', 'buyer'),
        currency: row.text(3, 'currency').toUpperCase(),
        ...amounts,
        status: isOff ? 'cancelled' : shipped ? 'shipped' : 'new',
        shippedOn: row.date('dateshipped', 'dateposted'),
        codes: [],
        items:
          value === null
            ? (known?.items ?? [])
            : [
                {
                  name: summaryLine(qty),
                  sku: row.mark(64, 'sku'),
                  listingId: '',
                  variations: '',
                  qty,
                  unit: r2(value / qty),
                  total: value,
                  codes: [],
                },
              ],
      };
    },
    end: () => [...unsure(doubtful.size), NEWEST],
  };
}

/**
 * The order's amounts. "Adjusted Order Total" is 0.00 in every order, so it says nothing; after a part refund the
 * other adjusted amounts are filled in. Without one they are 0.00 too, and must not replace the real fee.
 */
function moneyOf(row: Row) {
  const read = {
    value: row.amount('ordervalue'),
    // "Shipping Discount" is taken off already.
    shipping: row.amount(...SHIPPING),
    tax: row.amount('salestax'),
    discount: row.amount('discountamount'),
  };
  const fee = row.amount('cardprocessingfees');
  const net = row.amount('ordernet');
  const paid = fee === null || net === null ? null : r2(fee + net);

  const spoilt = [
    row.spoilt('ordervalue') && 'value',
    row.spoilt(...SHIPPING) && 'shipping',
    row.spoilt('salestax') && 'tax',
    row.spoilt('discountamount') && 'discount',
  ].filter((name) => name !== false) as (keyof typeof read)[];
  const sum = () => (read.value ?? 0) - Math.abs(read.discount ?? 0) + (read.shipping ?? 0) + (read.tax ?? 0);
  // One amount that can't be read is what the others leave of the payment.
  const [lost] = spoilt;
  const found = spoilt.length === 1 && paid !== null;
  if (lost && found) read[lost] = Math.abs(r2(paid - sum()));
  if (spoilt.includes('value') && !found) return spoiltAmount(row.raw('ordervalue'));

  const total = row.amount('ordertotal');
  const adjustedFee = row.amount('adjustedcardprocessingfees');
  const adjusted = r2((adjustedFee ?? 0) + (row.amount('adjustednetorderamount') ?? 0));
  // The order total holds sales tax that never reaches the seller; the factor takes it out.
  const refund =
    adjusted > 0 && total && paid !== null ? Math.max(0, ((total - adjusted) * paid) / total) : 0;
  const gift = paid === null || read.value === null || lost ? 0 : r2(paid - sum());
  const actual = adjusted > 0 ? adjustedFee : fee;
  const left = lessRefund(
    read.value ?? 0,
    {
      discount: Math.abs(read.discount ?? 0),
      shipping: read.shipping ?? 0,
      // In no column, but paid.
      giftWrap: gift > 0.01 ? gift : 0,
    },
    refund,
  );
  // Missing rather than 0: it may be known from an earlier import.
  const known = (name: keyof typeof read, amount: number) =>
    spoilt.includes(name) && !found ? undefined : amount;
  return {
    value: read.value,
    shipping: known('shipping', left.shipping),
    tax: known('tax', read.tax ?? 0),
    discount: known('discount', left.discount),
    giftWrap: left.giftWrap,
    refunded: r2(refund),
    processingActual: row.spoilt('cardprocessingfees') ? undefined : actual && Math.abs(actual),
    unread: spoilt.length > 0 && !found,
  };
}
