import type { OrderFile, TakenLine } from './book.js';
import { refundLeft, wantedOf, type Refunded, type StockKind } from './orders.js';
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
 * How many pieces of a product each of an order's earlier files made. They are noted with its prints, and earlier versions pass
 * them over, as they do with stock that was removed: "packaging" were sent, "spools" broke before that, and "parts" is what
 * else there was; it goes down again once the order is sent.
 */
export const madeEarlier = (
  { prints = {} }: Pick<SoldIn, 'prints'>,
  productId: string | null | undefined,
): Record<StockKind, number>[] =>
  Object.values(prints).flatMap((lines) => {
    const own = lines.filter(({ id }) => id === productId);
    const made = (wanted: StockKind) => sumOf(own.map(({ kind, amount }) => (kind === wanted ? amount : 0)));
    return own.length > 0
      ? [{ spools: made('spools'), parts: made('parts'), packaging: made('packaging') }]
      : [];
  });

/**
 * What the order's file makes of an item, and that with all that earlier ones made: it may hold only what broke or got lost.
 * `kept`: made earlier, and not sent.
 */
export function makesOf(order: SoldIn, item: Sold): { now: Makes; all: Makes; kept: number } {
  const qty = wantedOf(item);
  const sold = (order.items ?? [])
    .filter(({ productId }) => productId === item.productId)
    .reduce((sum, one) => sum + wantedOf(one), 0);
  const earlier = madeEarlier(order, item.productId);
  const of = (kind: StockKind) => earlier.map((made) => (sold > 0 ? (made[kind] * qty) / sold : 0));
  const [broken, there, sent] = [of('spools'), of('parts'), of('packaging')];
  const kept = sumOf(there);
  const printed = qty * eachOf(order, item, earlier.length > 0);
  // What broke gave its parts to the next one.
  const whole = Math.min(kept, Math.max(0, ...there));
  const fitted = Math.max(whole, qty * eachOf(order, item, sent.some(Boolean)));
  const packed = Math.min(qty, fitted);
  return {
    now: { printed, fitted, packed },
    all: {
      printed: printed + kept + sumOf(sent) + sumOf(broken),
      fitted: fitted + sumOf(sent),
      packed: packed + sumOf(sent.map((pieces) => Math.min(qty, pieces))),
    },
    kept,
  };
}

const sumOf = (amounts: readonly number[]): number => amounts.reduce((sum, amount) => sum + amount, 0);

/**
 * How many pieces were made for each one sold. A recipe tells of one, and the buyer may have chosen a "Set of 3"; what the
 * seller left out was canceled if its money went back. Else pieces may lie ready from before, or be made by hand; but a file
 * that `isOnceMore` holds only what broke or got lost.
 */
function eachOf(order: SoldIn, item: Sold, isOnceMore = false): number {
  const { items = [], file } = order;
  if (!file?.madeFor?.pieces.length) return 1;
  // Its product may have come later.
  const isSame = (one: Pick<Sold, 'productId' | 'name'>) =>
    one.productId === item.productId || one.name === item.name;
  const same = items.filter(isSame);
  const sold = sumOf(same.map(wantedOf));
  const made = sumOf(file.madeFor.pieces.filter(isSame).map(({ count }) => count));
  const each = made / sold;
  if (each === 1 || (isOnceMore && sold > 0)) return each;
  if (each < 1) return refundLeft(order) > ((1 - each) * (item.total ?? 0)) / 2 ? each : 1;
  // Sets of several sizes may be sold together. All of them say it in the same place.
  const sizesOf = ({ variations = '' }: Sold) =>
    choiceIn(variations, []).chosen.match(/\d+/g)?.map(Number) ?? [];
  const sizes = same.map(sizesOf);
  const place = sizesOf(item)
    .concat(...sizes)
    .findIndex((_, i) => sumOf(same.map((one, n) => wantedOf(one) * (sizes[n]![i] ?? 1))) === made);
  return sizesOf(item)[place] ?? 1;
}
