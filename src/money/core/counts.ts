import { refundLeft, wantedOf, type OrderItem, type Refunded } from './orders.js';
import { parseVariations } from './variations.js';

/** The fields of an order's item that decide how many pieces are made for it. */
export interface SoldItem {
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
  /** The buyer's code. Null: it was made from the product's own 3D file. */
  code: string | null;
  count: number;
  /**
   * The name of the code's design; null without a code. Missing if the code may have been for another product of the
   * order.
   */
  design?: string | null;
}

/** A print file that was replaced by another one. */
export interface EarlierFile {
  /** The id of its first plate. If the order had no print file, the order's id. */
  id: string;
  /**
   * By the product's id: how many pieces it made, and how many were in its parcel. A parcel also takes the pieces
   * that earlier files had left.
   */
  pieces: Record<string, { made: number; sent: number }>;
}

export interface SoldOrder extends Refunded {
  items?: readonly SoldItem[];
  file?: {
    madeFor: { pieces: readonly MadePiece[] } | null;
    earlier?: readonly EarlierFile[];
  } | null;
}

/** How many pieces were printed, how many got their parts, and how many boxes were packed. */
export interface Counts {
  printed: number;
  fitted: number;
  packed: number;
}

/**
 * Returns how many pieces of a product each earlier print file made and sent. Files without such pieces are left out.
 */
export const piecesOfEarlierFiles = (
  { file }: Pick<SoldOrder, 'file'>,
  productId: string | null | undefined,
): EarlierFile['pieces'][string][] =>
  (file?.earlier ?? []).flatMap(({ pieces }) => pieces[productId ?? ''] ?? []);

/**
 * Returns how many pieces of a product were printed, got their parts and were packed for an order: `now` for its
 * current print file, and `all` with those of earlier files. The current file may hold only what broke or got lost.
 *
 * `held`: pieces in the current file. `of`: how many pieces each item of this product is.
 */
export function countsOfProduct(
  order: SoldOrder,
  productId: SoldItem['productId'],
): { now: Counts; all: Counts; held: number; of: Map<SoldItem, number> } {
  const { items = [], file } = order;
  const ofProduct = items.filter((item) => item.productId === productId);
  const sold = sumOf(ofProduct.map(wantedOf));
  const held = file?.madeFor?.pieces.length ? piecesHeld(order, ofProduct) : sold;
  const earlier = piecesOfEarlierFiles(order, productId);
  const isFirstFile = earlier.length === 0;
  const sent = earlier.map((one) => one.sent);
  // Pieces of earlier files that weren't sent yet. They go into the next parcel.
  const waiting = earlier.slice(sent.findLastIndex(Boolean) + 1).map(({ made }) => made);
  // If more pieces were made than items sold, the items may be sets, such as "Set of 3". Then one of these numbers is
  // the number of pieces in all sets.
  const made = [held, held + sumOf(waiting), ...earlier.map((one) => one.sent || one.made)];
  const sets = isFirstFile && held <= sold ? undefined : piecesInSets(ofProduct, made);

  // Pieces that the file lacks were canceled if more than half of their price was refunded.
  const price = sumOf(ofProduct.map(({ total = 0 }) => total));
  const isLeftOut = isFirstFile && refundLeft(order) > ((1 - held / sold) * price) / 2;
  // The file may hold fewer pieces than were ordered, because some were ready before or are made by hand.
  const ordered = sets ? sumOf(sets) : isLeftOut ? Math.min(held, sold) : sold;
  const printed = isFirstFile ? ordered : held;
  // If a piece broke before it was sent, its magnets and other parts go into the new piece. So they count once.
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
    of: new Map(ofProduct.map((item, i) => [item, sets?.[i] ?? wantedOf(item)])),
  };
}

/** Returns the counts for one item. Several items may share the pieces of one product. */
export function countsOf(order: SoldOrder, item: SoldItem): { now: Counts; all: Counts } {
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

/** Returns how many pieces of one product are in the order's print file. */
function piecesHeld({ items = [], file }: SoldOrder, ofProduct: readonly SoldItem[]): number {
  // If the item was linked to its product only after the file was made, the names have to match.
  const isOf = ({ productId, name }: Pick<SoldItem, 'productId' | 'name'>) =>
    productId === ofProduct[0]?.productId ||
    (ofProduct.some((one) => one.name === name) && !items.some((one) => one.productId === productId));
  return sumOf((file?.madeFor?.pieces ?? []).filter(isOf).map(({ count }) => count));
}

/**
 * Returns how many pieces each item is if the items are sets, such as "Set of 3", and the pieces in all sets add up to
 * one of these `sums`.
 *
 * If an order has sets of several sizes, their numbers all stand in the same place of the text.
 */
export function piecesInSets(items: readonly SoldItem[], sums: readonly number[]): number[] | undefined {
  const sizes = items.map(
    ({ variations = '' }) => parseVariations(variations, []).chosen.match(/\d+/g) ?? [],
  );
  return sizes
    .flat()
    .map((_, i) => items.map((item, n) => wantedOf(item) * Number(sizes[n]![i] ?? 1)))
    .find((pieces) => sums.includes(sumOf(pieces)));
}
