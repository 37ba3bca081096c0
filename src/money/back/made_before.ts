import { fnv1a } from '../../personalize/core/text.js';
import type { MadeFor, ShopOrder } from '../core/book.js';
import { madeOf, namesIn } from '../core/made_for.js';
import { refundForPieces } from '../core/orders.js';

/** What a file was made for, as earlier versions kept it: in two hashed words, the first of which tells its pieces. */
export function madeBefore(order: Omit<ShopOrder, 'file'>, words: string): MadeFor | null {
  const [told, second] = words.split(' ');
  if (!second) return null;
  const { items, codes, note } = order;
  const lines = items.map(({ qty, productId, variations }) =>
    [qty, ...(codes.length > 0 ? [] : [productId]), ...namesIn(variations)].join(),
  );
  const refund = [refundForPieces(order)].filter(Boolean);
  const now = JSON.stringify([lines.toSorted(), codes.toSorted(), namesIn(note), ...refund]);
  const made = madeOf(
    order,
    items.map(({ name, productId, qty }) => ({
      name,
      productId,
      code: codes[0] ?? null,
      // Which design it was, only the offers know.
      design: codes.length > 0 ? '' : null,
      count: qty,
    })),
    [],
  );
  return fnv1a(now).toString(36) === told ? made : { ...made, items: [] };
}
