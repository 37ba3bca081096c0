import { dayKey } from '../../../base/core/dates.js';
import { attempt } from '../../../base/page/attempt.js';
import type { OrderForm } from '../../core/channels.js';
import { CURRENCIES, r2, SOURCES } from '../../core/moneycalc.js';
import type { OrderItem } from '../../core/orders.js';
import { typedNumber } from '../../core/same_order.js';
import { back, own, shop } from '../state.js';
import { fullDayOf } from '../words.js';

/** A row of the form. Imported items have more fields, such as a SKU, which are saved again unchanged. */
export interface SaleRow extends Partial<OrderItem> {
  key: number;
  name: string;
  qty: number;
  /** The price of all its pieces together. */
  total: number;
  productId: string | null;
  /** Whether `total` was calculated from the product's usual price, and not typed. */
  usual: boolean;
}
type Item = NonNullable<OrderForm['items']>[number];

/** Returns the new total after the product or the number of pieces has changed. A typed total stays as it is. */
export function repriced(
  row: Omit<SaleRow, 'key'>,
  products: readonly { id: string; price: number }[],
): Partial<SaleRow> {
  if (!row.usual && row.total > 0) return {};
  const price = products.find(({ id }) => id === row.productId)?.price ?? 0;
  return { total: r2(price * row.qty), usual: true };
}

/** Converts the form's rows to items. Rows that have neither a product nor a name are left out. */
export function itemsOf(rows: readonly SaleRow[], products: readonly { id: string; name: string }[]): Item[] {
  return rows
    .filter(({ productId, name }) => productId !== null || name.trim() !== '')
    .map((row) => ({
      ...row,
      name: products.find(({ id }) => id === row.productId)?.name ?? row.name.trim(),
      unit: r2(row.total / row.qty),
    }));
}

/**
 * Warns the seller before saving a sale by hand that was already imported, because it would count twice. Returns
 * whether to save it.
 */
export async function askAboutDuplicate(
  { source = 'manual', ref = '' }: Pick<OrderForm, 'source' | 'ref'>,
  id?: string,
): Promise<boolean> {
  const number = typedNumber({ source, ref });
  if (!number) return true;
  const found = await attempt(back.orders(number));
  const duplicate = found.ok && found.orders.find((one) => one.id !== id && one.ref === number);
  if (!duplicate) return true;
  return own.office.confirm({
    title: 'Is it the same sale?',
    text: `Order #${number} is in your shop book already: ${[SOURCES[duplicate.source], fullDayOf(duplicate.date), duplicate.buyer].filter(Boolean).join(', ')}. Saved once more, it counts as another sale.`,
    yes: 'Save it as another',
    danger: false,
  });
}

/**
 * Asks the seller to confirm a date in the future. In January, a date typed without its year gets the new year, so a
 * sale from December would count for the wrong one.
 */
export function askAboutDate(date = ''): Promise<boolean> {
  // Ignores the century, because browsers turn a year typed as "27" into 0027.
  if (date.slice(2) <= dayKey().slice(2)) return Promise.resolve(true);
  return own.office.confirm({
    title: 'Is the date right?',
    text: `This sale is dated ${fullDayOf(date)}, and that day hasn't come yet. Save it anyway?`,
    yes: 'Save it anyway',
    danger: false,
  });
}

/** Asks the seller to confirm items without a price, because a forgotten price would make the year's profit wrong. */
export function askAboutPrices(items: readonly Item[]): Promise<boolean> {
  const unpriced = items.filter(({ total }) => !(total! > 0)).length;
  if (unpriced === 0) return Promise.resolve(true);
  const zero = `${CURRENCIES[shop().settings.currency]!}0`;
  const text =
    unpriced === items.length
      ? `No price was typed, so this sale is saved as ${zero} (no money in, the costs still count). Save it anyway?`
      : unpriced === 1
        ? `1 item has no price, so it's saved as ${zero}. Save it anyway?`
        : `${unpriced} items have no price, so they're saved as ${zero}. Save it anyway?`;
  return own.office.confirm({ title: 'No price', text, yes: `Save at ${zero}`, danger: false });
}
