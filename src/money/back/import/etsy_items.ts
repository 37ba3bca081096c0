import { r2 } from '../../core/moneycalc.js';
import { MOST_WORDS } from '../../core/orders.js';
import { spoiltAmount, unsure } from './spoilt.js';
import type { ImportedOrder, Row, RowReader } from './rows.js';

const CANCELLED =
  "Etsy's Order Items file doesn't say which orders were canceled or refunded. Also import the Orders file for the same dates (Etsy: Shop Manager > Settings > Options > Download Data > Orders): canceled and refunded orders are then marked, and the Orders file's status wins.";

/** Reads Etsy's Order Items file. It has a row for each item sold. */
export function etsyItems(): RowReader {
  const seen = new Set<string>();
  const doubtful = new Set<string>();

  return {
    take(row, known, ref, date) {
      const transaction = row.text(40, 'transactionid');
      if (seen.has(transaction)) return null;
      const qty = row.pieces('quantity');
      const price = row.amount('price');
      const sum = row.amount('itemtotal');
      if (price === null && sum === null && (row.spoilt('price') || row.spoilt('itemtotal')))
        return spoiltAmount(row.raw('itemtotal', 'price'));
      if (transaction) seen.add(transaction);

      const order = known ?? start(row, ref, date);
      // The shipping, tax and discount of an order are in only one of its rows. It needn't be the first, because the
      // seller may have sorted the file.
      for (const [field, ...names] of ORDER_AMOUNTS) {
        if (row.spoilt(...names)) doubtful.add(ref);
        order[field] = Math.max(order[field] ?? 0, Math.abs(row.amount(...names) ?? 0));
      }
      order.items.push({
        name: row.text(200, 'itemname') || 'Item',
        sku: row.mark(64, 'sku'),
        listingId: row.mark(24, 'listingid'),
        variations: row.lines(MOST_WORDS, 'variations'),
        qty,
        unit: price ?? r2((sum ?? 0) / qty),
        total: sum ?? r2((price ?? 0) * qty),
        codes: [],
      });
      return order;
    },
    end: () => [...unsure(doubtful.size), CANCELLED],
  };
}

const ORDER_AMOUNTS = [
  ['shipping', 'ordershipping', 'orderdelivery'],
  ['tax', 'ordersalestax'],
  // "Shipping Discount" isn't added, because the shipping is already reduced by it.
  ['discount', 'discountamount'],
] as const;

function start(row: Row, ref: string, date: string): ImportedOrder {
  const shipped = row.raw('dateshipped', 'dateposted') !== '';
  return {
    source: 'etsy',
    ref,
    date,
    buyer: row.text(80, 'buyer', 'shipname', 'fullname'),
    items: [],
    currency: row.text(3, 'currency').toUpperCase(),
    status: shipped ? 'shipped' : 'new',
    shippedOn: row.date('dateshipped', 'dateposted'),
    codes: [],
  };
}
