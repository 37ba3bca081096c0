import { lessRefund, r2 } from '../../core/moneycalc.js';
import { summaryLine } from '../../core/orders.js';
import type { Row, RowReader } from './rows.js';
import { spoiltAmount, unsure } from './spoilt.js';

const NEWEST =
  "Etsy's Orders file can leave out the newest orders (about the last 2 weeks). Import it again later to catch them.";
const SHIPPING = ['shipping', 'delivery'];

/** Reads Etsy's Orders file. It has a row for each order, with its amounts but without its items. */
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
      // After a partial refund, the rest of the order still has to be made.
      const isCanceled =
        /cancel/i.test(status) || (/^(?!.*part).*refund/i.test(status) && amounts.refunded === 0);
      return {
        source: 'etsy',
        ref,
        date,
        buyer: known?.buyer || row.text(80, 'fullname', 'buyer'),
        currency: row.text(3, 'currency').toUpperCase(),
        ...amounts,
        status: isCanceled ? 'cancelled' : shipped ? 'shipped' : 'new',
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
 * Returns the order's amounts, or the reason why they can't be read.
 *
 * Etsy fills in the "adjusted" amounts only after a partial refund. Otherwise they're 0.00 and must not replace the
 * real ones. "Adjusted Order Total" is always 0.00.
 */
function moneyOf(row: Row) {
  const read = {
    value: row.amount('ordervalue'),
    // The shipping is already reduced by "Shipping Discount".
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
  // If a single amount can't be read, it's the difference between the payment and the other amounts.
  const [unreadable] = spoilt;
  const canRestore = spoilt.length === 1 && paid !== null;
  if (unreadable && canRestore) read[unreadable] = Math.abs(r2(paid - sum()));
  if (spoilt.includes('value') && !canRestore) return spoiltAmount(row.raw('ordervalue'));

  const total = row.amount('ordertotal');
  const adjustedFee = row.amount('adjustedcardprocessingfees');
  const adjusted = r2((adjustedFee ?? 0) + (row.amount('adjustednetorderamount') ?? 0));
  // The order total includes sales tax that the seller never gets. So only the seller's share of what was paid back
  // counts as a refund.
  const refund =
    adjusted > 0 && total && paid !== null ? Math.max(0, ((total - adjusted) * paid) / total) : 0;
  const gift = paid === null || read.value === null || unreadable ? 0 : r2(paid - sum());
  const actual = adjusted > 0 ? adjustedFee : fee;
  const afterRefund = lessRefund(
    read.value ?? 0,
    {
      discount: Math.abs(read.discount ?? 0),
      shipping: read.shipping ?? 0,
      // Gift wrap has no column. It's what was paid beyond all other amounts.
      giftWrap: gift > 0.01 ? gift : 0,
    },
    refund,
  );
  // An unreadable amount is undefined. A 0 would replace the amount from an earlier import.
  const known = (name: keyof typeof read, amount: number) =>
    spoilt.includes(name) && !canRestore ? undefined : amount;
  return {
    value: read.value,
    shipping: known('shipping', afterRefund.shipping),
    tax: known('tax', read.tax ?? 0),
    discount: known('discount', afterRefund.discount),
    giftWrap: afterRefund.giftWrap,
    refunded: r2(refund),
    processingActual: row.spoilt('cardprocessingfees') ? undefined : actual && Math.abs(actual),
    unread: spoilt.length > 0 && !canRestore,
  };
}
