import type { OrderFile, TakenLine } from './book.js';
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

export interface SoldIn extends Refunded {
  items?: readonly Sold[];
  file?: OrderFile | null;
  prints?: Readonly<Record<string, readonly TakenLine[]>>;
}

/** Pieces that were printed, got their parts, and boxes that were packed. */
export interface Makes {
  printed: number;
  fitted: number;
  packed: number;
}

/**
 * The pieces that an order's earlier files made of a product are noted with its prints: as "packaging" those that were sent,
 * else as "parts". Earlier versions pass them over, as they do with stock that was removed.
 */
export const madeEarlier = (
  { prints = {} }: Pick<SoldIn, 'prints'>,
  productId: string | null | undefined,
): TakenLine[] =>
  Object.values(prints)
    .flat()
    .filter(({ id }) => id === productId);

/** What the order's file makes of an item, and that with all that earlier ones made: it may hold only what broke or got lost. */
export function makesOf(order: SoldIn, item: Sold): { now: Makes; all: Makes } {
  const qty = wantedOf(item);
  const sold = (order.items ?? [])
    .filter(({ productId }) => productId === item.productId)
    .reduce((sum, one) => sum + wantedOf(one), 0);
  const earlier = madeEarlier(order, item.productId).map(({ kind, amount }) => ({
    isSent: kind === 'packaging',
    pieces: sold > 0 ? (amount * qty) / sold : 0,
  }));
  const sent = earlier.filter(({ isSent }) => isSent).map(({ pieces }) => pieces);
  const kept = sumOf(earlier.map(({ pieces }) => pieces)) - sumOf(sent);
  const printed = qty * eachOf(order, item, earlier.length > 0);
  const fitted = Math.max(kept, qty * eachOf(order, item, sent.length > 0));
  const packed = Math.min(qty, fitted);
  return {
    now: { printed, fitted, packed },
    all: {
      printed: printed + kept + sumOf(sent),
      fitted: fitted + sumOf(sent),
      packed: packed + sumOf(sent.map((pieces) => Math.min(qty, pieces))),
    },
  };
}

const sumOf = (amounts: readonly number[]): number => amounts.reduce((sum, amount) => sum + amount, 0);

/**
 * How many pieces were made for each one sold. A recipe tells of one, and the buyer may have chosen a "Set of 3"; what the
 * seller left out was canceled if its money went back. Else pieces may lie ready from before, or be made by hand; but a file
 * that `isOnceMore` holds only what broke or got lost.
 */
function eachOf(
  order: SoldIn,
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
