import type { Recipe, Spool } from '../../core/book.js';
import type { OrderView } from '../../core/channels.js';
import { byDate, wantedOf } from '../../core/orders.js';

export interface SliceNumbers {
  grams: number;
  hours: number;
  colors: { grams: number | null; hex: string | null }[];
}

/**
 * Returns grams and print time of one piece, from the newest order that has only this product and a single sliced
 * plate.
 */
export function lastPrintOf<O extends Pick<OrderView, 'items' | 'file' | 'date' | 'added' | 'ref'>>(
  product: string | null,
  orders: readonly O[],
): { order: O; slice: SliceNumbers } | null {
  const order = orders
    .filter(({ items, file }) => {
      const [only, ...others] = items;
      const isOnlyProduct = others.length === 0 && product !== null && only?.productId === product;
      return isOnlyProduct && file?.plates.length === 1 && file.plates[0]!.seconds;
    })
    .sort(byDate)
    .at(-1);
  if (!order) return null;
  const { plates, madeFor } = order.file!;
  const { grams, seconds } = plates[0]!;
  // The order may have been changed after its file was made, so the pieces in the file count.
  const pieces = madeFor?.pieces.reduce((sum, { count }) => sum + count, 0) || wantedOf(order.items[0]!);
  const perPiece = (amount: number) => Math.round((amount / pieces) * 100) / 100;
  return { order, slice: { grams: perPiece(grams ?? 0), hours: perPiece(seconds! / 3600), colors: [] } };
}

export function recipeFromSlice(
  { colors }: Pick<Recipe, 'colors'>,
  slice: SliceNumbers,
  spools: readonly Pick<Spool, 'id' | 'hex'>[],
): Partial<Recipe> {
  const { hours, grams } = slice;
  const [first] = spools;
  if (slice.colors.length > 1 && first) {
    const isInRecipe = ({ id }: Pick<Spool, 'id'>) => colors.some(({ spool }) => spool === id);
    const spoolFor = (hex: string | null, place: number) => {
      const sameColor = spools.filter((spool) => spool.hex === hex?.toLowerCase());
      return sameColor.find(isInRecipe) ?? sameColor[0] ?? spools[place] ?? spools.at(-1)!;
    };
    return {
      hours,
      colors: slice.colors.map((color, i) => ({ spool: spoolFor(color.hex, i).id, grams: color.grams ?? 0 })),
    };
  }
  const spool = colors[0]?.spool ?? first?.id;
  return { hours, ...(grams > 0 && spool && { colors: [{ spool, grams }] }) };
}
