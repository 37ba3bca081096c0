import { refundLeft, wantedOf, type OrderItem, type Refunded } from './orders.js';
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

/** A print file that another one took the place of. */
export interface EarlierFile {
  /** Its first plate's; the order's where that was made without a file. */
  id: string;
  /** By product: how many pieces it made, and how many left in its parcel, with those that had waited for it. */
  pieces: Record<string, { made: number; sent: number }>;
}

export interface SoldIn extends Refunded {
  items?: readonly Sold[];
  file?: {
    madeFor: { pieces: readonly MadePiece[] } | null;
    earlier?: readonly EarlierFile[];
  } | null;
}

/** Pieces that were printed, got their parts, and boxes that were packed. */
export interface Counts {
  printed: number;
  fitted: number;
  packed: number;
}

/** How many pieces of a product each of an order's earlier files made and sent, where it made any. */
export const madeEarlier = (
  { file }: Pick<SoldIn, 'file'>,
  productId: string | null | undefined,
): EarlierFile['pieces'][string][] =>
  (file?.earlier ?? []).flatMap(({ pieces }) => pieces[productId ?? ''] ?? []);

/**
 * What the order's file makes of a product, and that with all that earlier ones made: it may hold only what broke or got lost.
 * `held`: pieces in the file. `of`: how many of the order's pieces each of the product's items is.
 */
export function countsOfProduct(
  order: SoldIn,
  productId: Sold['productId'],
): { now: Counts; all: Counts; held: number; of: Map<Sold, number> } {
  const { items = [], file } = order;
  const same = items.filter((item) => item.productId === productId);
  const sold = sumOf(same.map(wantedOf));
  const held = file?.madeFor?.pieces.length ? heldOf(order, same) : sold;
  const earlier = madeEarlier(order, productId);
  const isFirst = earlier.length === 0;
  const sent = earlier.map((one) => one.sent);
  // They go with the next parcel.
  const waiting = earlier.slice(sent.findLastIndex(Boolean) + 1).map(({ made }) => made);
  const sums = [held, held + sumOf(waiting), ...earlier.map((one) => one.sent || one.made)];
  const sets = isFirst && held <= sold ? undefined : setsOf(same, sums);

  const price = sumOf(same.map(({ total = 0 }) => total));
  const isLeftOut = isFirst && refundLeft(order) > ((1 - held / sold) * price) / 2;
  // Pieces may lie ready from before, or be made by hand.
  const ordered = sets ? sumOf(sets) : isLeftOut ? Math.min(held, sold) : sold;
  const printed = isFirst ? ordered : held;
  // What broke gave its parts to the next one.
  const fitted = Math.max(sent.some(Boolean) ? held : ordered, ...waiting);
  const boxes = (pieces: number) => Math.min(sold, pieces);
  return {
    now: { printed, fitted, packed: boxes(fitted) },
    all: {
      printed: printed + sumOf(earlier.map(({ made }) => made)),
      fitted: fitted + sumOf(sent),
      packed: boxes(fitted) + sumOf(sent.map(boxes)),
    },
    held,
    of: new Map(same.map((item, i) => [item, sets?.[i] ?? wantedOf(item)])),
  };
}

/** The same for one item: several may share the pieces of one product. */
export function countsOf(order: SoldIn, item: Sold): { now: Counts; all: Counts } {
  const { now, all, of } = countsOfProduct(order, item.productId);
  const pieces = sumOf([...of.values()]);
  const part = (count: number) => (pieces > 0 ? (count * (of.get(item) ?? 0)) / pieces : 0);
  const partOf = ({ printed, fitted, packed }: Counts): Counts => ({
    printed: part(printed),
    fitted: part(fitted),
    packed: part(packed),
  });
  return { now: partOf(now), all: partOf(all) };
}

const sumOf = (amounts: readonly number[]): number => amounts.reduce((sum, amount) => sum + amount, 0);

/** The pieces of one product in the order's file. */
function heldOf({ items = [], file }: SoldIn, same: readonly Sold[]): number {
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
