import type { OrderFile } from './book.js';
import { refundLeft, wantedOf, type Refunded } from './orders.js';
import { choiceIn } from './said.js';

/** So many pieces of a product. */
export interface Sold {
  productId?: string | null;
  name?: string;
  qty: number;
  canceled?: number;
  total?: number;
  variations?: string;
}

/**
 * How many pieces were made for each one sold. A recipe tells of one, and the buyer may have chosen a "Set of 3"; what the
 * seller left out was canceled if its money went back. Else pieces may lie ready from before, or be made by hand; but a file
 * that `isOnceMore` holds only what broke or got lost.
 */
export function eachOf(
  order: Refunded & { items?: readonly Sold[]; file?: OrderFile | null },
  { productId, name, variations = '', total = 0 }: Sold,
  isOnceMore = false,
): number {
  const { items = [], file } = order;
  if (!file?.madeFor?.pieces.length) return 1;
  // Its product may have come later.
  const isSame = (one: Pick<Sold, 'productId' | 'name'>) => one.productId === productId || one.name === name;
  const sold = items.filter(isSame).reduce((sum, item) => sum + wantedOf(item), 0);
  const each = file.madeFor.pieces.filter(isSame).reduce((sum, { count }) => sum + count, 0) / sold;
  if (each === 1 || (isOnceMore && sold > 0)) return each;
  const isKnown =
    each < 1
      ? refundLeft(order) > ((1 - each) * total) / 2
      : choiceIn(variations, []).chosen.match(/\d+/g)?.includes(`${each}`);
  return isKnown ? each : 1;
}
