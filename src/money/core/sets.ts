import { refundLeft, wantedOf, type OrderItem, type Refunded, type StockKind } from './orders.js';
import { choiceIn } from './said.js';

/** So many pieces of a product. */
export interface Sold {
  productId?: string | null;
  name?: string;
  qty: number;
  canceled?: number;
  total?: number;
  variations?: string;
  codes?: readonly string[];
}

/** A piece that a print file holds. */
export interface MadePiece extends Pick<OrderItem, 'name' | 'productId'> {
  /** The buyer's. */
  code: string | null;
  count: number;
  /** Its design; null: it is the product's own 3D file. Missing where several products leave open whose the code was. */
  design?: string | null;
}

/** Grams of a spool, or a count of the others. */
export interface TakenLine {
  kind: StockKind;
  id: string;
  amount: number;
}

export interface SoldIn extends Refunded {
  items?: readonly Sold[];
  file?: { madeFor: { pieces: readonly MadePiece[] } | null } | null;
  prints?: Readonly<Record<string, readonly TakenLine[]>>;
}

/** Pieces that were printed, got their parts, and boxes that were packed. */
export interface Makes {
  printed: number;
  fitted: number;
  packed: number;
}

/**
 * What became of the pieces that an order's earlier files made; those that are still there are sent with its next parcel. It is
 * noted with its prints as stock of the product's id: earlier versions pass that over, as they do with stock that was removed.
 */
export const ENDED = { broken: 'spools', there: 'parts', sent: 'packaging' } as const;

/** How many pieces of a product each of an order's earlier files made. */
export const madeEarlier = (
  { prints = {} }: Pick<SoldIn, 'prints'>,
  productId: string | null | undefined,
): Record<keyof typeof ENDED, number>[] =>
  Object.values(prints).flatMap((lines) => {
    const own = lines.filter(({ id }) => id === productId);
    const made = (end: keyof typeof ENDED) =>
      sumOf(own.map(({ kind, amount }) => (kind === ENDED[end] ? amount : 0)));
    return own.length > 0 ? [{ broken: made('broken'), there: made('there'), sent: made('sent') }] : [];
  });

/**
 * What the order's file makes of an item, and that with all that earlier ones made: it may hold only what broke or got lost.
 * `held`: pieces in the file. `kept`: made earlier, and not sent.
 */
export function makesOf(order: SoldIn, item: Sold): { now: Makes; all: Makes; held: number; kept: number } {
  const { items = [], file } = order;
  // Several items may share the pieces of one product.
  const same = items.filter(({ productId }) => productId === item.productId);
  const sold = sumOf(same.map(wantedOf));
  const earlier = madeEarlier(order, item.productId);
  const broken = earlier.map((made) => made.broken);
  const there = earlier.map((made) => made.there);
  const sent = earlier.map((made) => made.sent);
  const kept = sumOf(there);
  const made = file?.madeFor?.pieces.length ? madeOf(order, same) : sold;
  const isFirst = earlier.length === 0;
  const sets = isFirst && made <= sold ? undefined : setsOf(same, [made, made + kept, ...there, ...sent]);

  const price = sumOf(same.map(({ total = 0 }) => total));
  const isLeftOut = isFirst && refundLeft(order) > ((1 - made / sold) * price) / 2;
  // Pieces may lie ready from before, or be made by hand.
  const wanted = sets ? sumOf(sets) : isLeftOut ? Math.min(made, sold) : sold;
  const printed = isFirst ? wanted : made;
  // What broke gave its parts to the next one.
  const whole = Math.min(kept, Math.max(0, ...there));
  const fitted = Math.max(whole, sent.some(Boolean) ? made : wanted);
  const packed = Math.min(sold, fitted);

  const [own, all] = sets ? [sets[same.indexOf(item)] ?? 0, sumOf(sets)] : [wantedOf(item), sold];
  const part = (pieces: number) => (all > 0 ? (pieces * own) / all : 0);
  return {
    now: { printed: part(printed), fitted: part(fitted), packed: part(packed) },
    all: {
      printed: part(printed + kept + sumOf(sent) + sumOf(broken)),
      fitted: part(fitted + sumOf(sent)),
      packed: part(packed + sumOf(sent.map((pieces) => Math.min(sold, pieces)))),
    },
    held: part(made),
    kept: part(kept),
  };
}

const sumOf = (amounts: readonly number[]): number => amounts.reduce((sum, amount) => sum + amount, 0);

/** The pieces of one product in the order's file. */
function madeOf({ items = [], file }: SoldIn, same: readonly Sold[]): number {
  // Its product may have come later.
  const isOf = ({ productId, name }: Pick<Sold, 'productId' | 'name'>) =>
    productId === same[0]?.productId ||
    (same.some((one) => one.name === name) && !items.some((one) => one.productId === productId));
  return sumOf((file?.madeFor?.pieces ?? []).filter(isOf).map(({ count }) => count));
}

/**
 * How many pieces each of these items is, where their choices explain one of those sums: a recipe tells of one piece, and the
 * buyer may have chosen a "Set of 3". Sets of several sizes all say it in the same place.
 */
export function setsOf(same: readonly Sold[], sums: readonly number[]): number[] | undefined {
  const sizes = same.map(({ variations = '' }) => choiceIn(variations, []).chosen.match(/\d+/g) ?? []);
  return sizes
    .flat()
    .map((_, i) => same.map((item, n) => wantedOf(item) * Number(sizes[n]![i] ?? 1)))
    .find((pieces) => sums.includes(sumOf(pieces)));
}
