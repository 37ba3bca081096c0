import type { OrderForm } from '../../core/channels.js';
import { CURRENCIES, r2 } from '../../core/moneycalc.js';
import type { OrderItem } from '../../core/orders.js';
import { own, shop } from '../state.js';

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
export function repriced(row: SaleRow, products: readonly { id: string; price: number }[]): Partial<SaleRow> {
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
