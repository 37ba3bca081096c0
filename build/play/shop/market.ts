/*
 * Writes sales out as the text of three order files, two in Etsy's layout and one in TikTok's. The
 * functions in `FILES` turn sales into flat records, and `csv` makes the lines from them. The
 * totals come from the same small sums, so a sale has the same order total in the Etsy orders and
 * in the TikTok file.
 */
import type { Line } from './notebook.js';

/** An order as its marketplace has it. */
export interface Sale {
  source: 'etsy' | 'tiktok';
  ref: string;
  /**
   * Year first, with two digits for month and day, such as 2031-04-09, because `us` cuts it at
   * fixed positions.
   */
  day: string;
  lines: Line[];
  shipping: number;
  discount: number;
  refund: number;
  shipped: string;
  canceled: string;
}

/**
 * Needs at least one row, since the header comes from the keys of the first. All rows must have
 * the same keys in the same order, as values are written by position.
 */
const csv = (rows: Record<string, string | number>[]): string =>
  [Object.keys(rows[0]!), ...rows.map((row) => Object.values(row))]
    .map((cells) => `${cells.map((cell) => `"${cell}"`).join()}\n`)
    .join('');
/**
 * Turns 2031-04-09 into 04/09/2031. An empty day stays empty.
 */
const us = (day: string) => day && `${day.slice(5, 7)}/${day.slice(8)}/${day.slice(0, 4)}`;
const time = (day: string) => `${day && `${us(day)} 9:05:03 AM`}\t`;
const sold = ({ lines }: Sale) => lines.reduce((sum, { total }) => sum + total, 0);
const paid = (sale: Sale) => sold(sale) + sale.shipping - sale.discount;

/** What Etsy keeps for the payment. */
export const processing = (sale: Sale): number => Math.round(paid(sale) * 3 + 25) / 100;

export const FILES = {
  'Etsy items': (sales: Sale[]) =>
    csv(
      sales.flatMap((sale) =>
        sale.lines.map(({ product, qty, total, color }, i) => ({
          'Sale Date': us(sale.day),
          'Order ID': sale.ref,
          'Transaction ID': `${sale.ref}${i}`,
          'Item Name': product.name,
          Quantity: qty,
          Price: total / qty,
          'Item Total': total,
          'Discount Amount': i === 0 ? sale.discount : 0,
          'Order Shipping': i === 0 ? sale.shipping : 0,
          'Date Shipped': us(sale.shipped),
          Variations: color && `Primary color:${color}`,
        })),
      ),
    ),
  'Etsy orders': (sales: Sale[]) =>
    csv(
      sales.map((sale) => ({
        'Sale Date': us(sale.day),
        'Order ID': sale.ref,
        'Number of Items': sale.lines.reduce((sum, { qty }) => sum + qty, 0),
        'Order Value': sold(sale),
        'Discount Amount': sale.discount,
        Shipping: sale.shipping,
        'Order Total': paid(sale),
        'Card Processing Fees': processing(sale),
        'Order Net': paid(sale) - processing(sale),
        'Adjusted Order Total': '0.00',
        'Adjusted Card Processing Fees': sale.refund && processing(sale),
        'Adjusted Net Order Amount': sale.refund && paid(sale) - sale.refund - processing(sale),
        'Date Shipped': us(sale.shipped),
      })),
    ),
  // Discount and refund stand only in the first row of a sale, while shipping and the order amount
  // repeat in each. Lines of 10 and 6 with a discount of 2 leave subtotals of 8 and 6.
  TikTok: (sales: Sale[]) =>
    csv(
      sales.flatMap((sale) =>
        sale.lines.map(({ product, qty, total, color }, i) => ({
          'Order ID': `${sale.ref}\t`,
          'Order Status': 'A preparar',
          'SKU ID': `${product.name}${color}`,
          'Product Name': product.name,
          Variation: color,
          Quantity: qty,
          'SKU Unit Original Price': total / qty,
          'SKU Subtotal Before Discount': total,
          'SKU Seller Discount': i === 0 ? sale.discount : 0,
          'SKU Subtotal After Discount': total - (i === 0 ? sale.discount : 0),
          'Shipping Fee After Discount': sale.shipping,
          'Order Amount': paid(sale),
          'Order Refund Amount': i === 0 ? sale.refund : 0,
          'Created Time': time(sale.day),
          'Shipped Time': time(sale.shipped),
          'Cancelled Time': time(sale.canceled),
        })),
      ),
    ),
};
