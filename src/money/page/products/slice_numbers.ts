import type { Recipe, Spool } from '../../core/book.js';
import type { OrderView } from '../../core/channels.js';
import { byDate, wantedOf } from '../../core/orders.js';

export interface SliceNumbers {
  grams: number;
  hours: number;
  colors: { grams: number | null; hex: string | null }[];
}

/** What the newest print file made for an order says of one piece, where it holds nothing but that product. */
export function pieceOf<O extends Pick<OrderView, 'items' | 'file' | 'date' | 'added' | 'ref'>>(
  product: string | null,
  orders: readonly O[],
): { order: O; slice: SliceNumbers } | null {
  const order = orders
    .filter(({ items, file }) => {
      const [only, ...others] = items;
      const one = others.length === 0 && product !== null && only?.productId === product;
      return one && file?.plates.length === 1 && file.plates[0]!.seconds;
    })
    .sort(byDate)
    .at(-1);
  if (!order) return null;
  const { plates, madeFor } = order.file!;
  const { grams, seconds } = plates[0]!;
  // The order may ask for more by now.
  const pieces = madeFor?.pieces.reduce((all, { count }) => all + count, 0) || wantedOf(order.items[0]!);
  const each = (amount: number) => Math.round((amount / pieces) * 100) / 100;
  return { order, slice: { grams: each(grams ?? 0), hours: each(seconds! / 3600), colors: [] } };
}

/** The recipe with what a sliced file says of one piece. */
export function withSlice(
  { colors }: Pick<Recipe, 'colors'>,
  slice: SliceNumbers,
  spools: readonly Pick<Spool, 'id' | 'hex'>[],
): Partial<Recipe> {
  const { hours, grams } = slice;
  const [first] = spools;
  if (slice.colors.length > 1 && first) {
    const isOwn = ({ id }: Pick<Spool, 'id'>) => colors.some(({ spool }) => spool === id);
    const spoolFor = (hex: string | null, place: number) => {
      const same = spools.filter((spool) => spool.hex === hex?.toLowerCase());
      return same.find(isOwn) ?? same[0] ?? spools[place] ?? spools.at(-1)!;
    };
    return {
      hours,
      colors: slice.colors.map((color, i) => ({ spool: spoolFor(color.hex, i).id, grams: color.grams ?? 0 })),
    };
  }
  const spool = colors[0]?.spool ?? first?.id;
  return { hours, ...(grams > 0 && spool && { colors: [{ spool, grams }] }) };
}
