import { dayKey } from '../../../base/core/dates.js';
import { attempt } from '../../../base/page/attempt.js';
import type { OrderForm } from '../../core/channels.js';
import { CURRENCIES, r2, SOURCES } from '../../core/moneycalc.js';
import type { OrderItem } from '../../core/orders.js';
import { typedNumber } from '../../core/same_order.js';
import { back, own, shop } from '../state.js';
import { when } from '../words.js';

/** One line of a sale. What an imported item has besides goes along unchanged. */
export interface SaleRow extends Partial<OrderItem> {
  key: number;
  name: string;
  qty: number;
  /** For all of its pieces. */
  total: number;
  productId: string | null;
  /** The total is the product's usual price, and not what somebody typed. */
  usual: boolean;
}
type Item = NonNullable<OrderForm['items']>[number];

/** A usual price goes along with another product or number of pieces; a typed one stays. */
export function repriced(
  row: Omit<SaleRow, 'key'>,
  products: readonly { id: string; price: number }[],
): Partial<SaleRow> {
  if (!row.usual && row.total > 0) return {};
  const price = products.find(({ id }) => id === row.productId)?.price ?? 0;
  return { total: r2(price * row.qty), usual: true };
}

/** Lines without a product and a name are none. */
export function itemsOf(rows: readonly SaleRow[], products: readonly { id: string; name: string }[]): Item[] {
  return rows
    .filter(({ productId, name }) => productId !== null || name.trim() !== '')
    .map((row) => ({
      ...row,
      name: products.find(({ id }) => id === row.productId)?.name ?? row.name.trim(),
      unit: r2(row.total / row.qty),
    }));
}

/** A sale typed by hand that a marketplace's file has brought in already would count twice. */
export async function askAboutTwin(
  { source = 'manual', ref = '' }: Pick<OrderForm, 'source' | 'ref'>,
  id?: string,
): Promise<boolean> {
  const number = typedNumber({ source, ref });
  if (!number) return true;
  const found = await attempt(back.orders(number));
  const twin = found.ok && found.orders.find((one) => one.id !== id && one.ref === number);
  if (!twin) return true;
  return own.office.confirm({
    title: 'Is it the same sale?',
    text: `Order #${number} is in your shop book already: ${[SOURCES[twin.source], when(twin.date), twin.buyer].filter(Boolean).join(', ')}. Saved once more, it counts as another sale.`,
    yes: 'Save it as another',
    danger: false,
  });
}

/** Who types only day and month of December's sales in January would have them in the new year. */
export function askAboutDate(date = ''): Promise<boolean> {
  // Its year may have been typed as 27.
  if (date.slice(2) <= dayKey().slice(2)) return Promise.resolve(true);
  return own.office.confirm({
    title: 'Is the date right?',
    text: `This sale is dated ${when(date)}, and that day hasn't come yet. Save it anyway?`,
    yes: 'Save it anyway',
    danger: false,
  });
}

/** A price that was forgotten would make the year's profit wrong. */
export function askAboutPrices(items: readonly Item[]): Promise<boolean> {
  const free = items.filter(({ total }) => !(total! > 0)).length;
  if (free === 0) return Promise.resolve(true);
  const nothing = `${CURRENCIES[shop().settings.currency]!}0`;
  const text =
    free === items.length
      ? `No price was typed, so this sale is saved as ${nothing} (no money in, the costs still count). Save it anyway?`
      : free === 1
        ? `1 item has no price, so it's saved as ${nothing}. Save it anyway?`
        : `${free} items have no price, so they're saved as ${nothing}. Save it anyway?`;
  return own.office.confirm({ title: 'No price', text, yes: `Save at ${nothing}`, danger: false });
}
