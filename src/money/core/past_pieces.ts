import type { StandingCode } from '../../personalize/core/order_row.js';
import { saidIn } from '../../personalize/core/small_talk.js';
import type { OrderFile } from './book.js';
import { piecesInSets, piecesOfEarlierFiles } from './counts.js';
import { keyOf, refundForPieces, wantedIn, type OrderItem } from './orders.js';
import { designFor, parseVariations } from './variations.js';

/*
 * An order doesn't say how many pieces an item is, or which designs it may be made from. The seller decides that when
 * such an item is made for the first time. This file learns the answer from the print files of past orders, so that
 * the seller isn't asked again.
 */

/** The pieces that were made for earlier items of the same listing, with the same choices. */
export interface PastPieces {
  /** Pieces for each item sold, the last time. */
  each: number;
  /** False if the number of pieces was another one the time before. */
  isSure: boolean;
  /**
   * The designs of the codes that such items were made from, also with what `designFor` adds, as in "Sign, 48 mm". Null
   * stands for the product's own 3D file.
   */
  designs: ReadonlySet<string | null>;
  /**
   * Whether this design of the code's offer was made before, but never for such items. Two offers may have designs of
   * the same name, so the name alone doesn't tell.
   */
  isOther?: (code: string, design: string) => boolean;
}

/**
 * Returns the pieces that were made for such items, or undefined if there were none. `chosen` is the buyer's choice as
 * `parseVariations` returns it. `hasFile`: the product has a 3D file.
 */
export type PastPiecesOf = (item: OrderItem, chosen: string, hasFile: boolean) => PastPieces | undefined;

type PastOrder = Parameters<typeof refundForPieces>[0] & {
  note?: string;
  codes?: readonly string[];
  file: Pick<OrderFile, 'madeFor' | 'again' | 'earlier'> | null;
};

/** How an item of a past order was made. `chosen`: the buyer's choices without colors. `each`: pieces per item sold. */
interface Lesson {
  item: OrderItem;
  chosen: string;
  each: number;
  designs: (string | null)[];
  /** The designs of its codes, each with the id of its offer (see `offerDesign`). */
  offerDesigns: string[];
}

/** Returns the name of a code's design together with the id of its offer, which follows "QX1-" in the code. */
const offerDesign = (code: string, design: string): string =>
  `${/^\w+\W+(\w+)/.exec(code)?.[1]?.toUpperCase()} ${design}`;

/**
 * Returns what an order tells about its items. Nothing is learned from an order with words of the buyer's: "Two,
 * please" says nothing about other orders.
 */
function lessonsOf(order: PastOrder, read: (code: string) => StandingCode[]): Lesson[] {
  const { items, note = '', codes = [], file } = order;
  const made = file?.madeFor;
  const wanted = wantedIn(items);
  const isUnchanged = made?.items.every(({ count }, i) => count === wanted[i]?.qty);
  if (!made || !isUnchanged || refundForPieces(order) > 0 || saidIn(note, codes)) return [];
  const parsed = wanted.map((item) => ({ item, ...parseVariations(item.variations, codes) }));
  if (parsed.some(({ typed }) => typed)) return [];
  return parsed.flatMap(({ item, chosen }) => {
    const sameProduct = parsed.filter((other) => keyOf(other.item) === keyOf(item));
    const sold = sameProduct.map((other) => other.item);
    // If an item was linked to its product only after the file was made, the file has the item's name instead.
    const pieces = made.pieces.filter(
      (piece) => piece.count > 0 && [keyOf(item), item.name].includes(keyOf(piece)),
    );
    const coded = pieces.flatMap(({ code, design }) => (code && design ? [{ code, design }] : []));
    const designs = pieces.flatMap(({ design }) => (design === undefined ? [] : [design]));
    const inFile = pieces.reduce((sum, { count }) => sum + count, 0);
    const each = piecesForAll(order, item, sold, inFile) / sold.reduce((sum, { qty }) => sum + qty, 0);
    const isClear = each >= 1 && each % 1 === 0 && pieces.length > 0 && designs.length === pieces.length;
    if (!isClear || sameProduct.some((other) => other.chosen !== chosen)) return [];
    const named = coded
      .flatMap(({ code }) => read(code))
      .map((code) => designAsChosen(code, item, chosen, sold));
    const offerDesigns = coded.map(({ code, design }) => offerDesign(code, design));
    return { item, chosen, each, designs: [...designs, ...named], offerDesigns };
  });
}

/**
 * Returns how many pieces were made for all items of a product; 0 if that isn't clear. Only the first print file
 * tells: a later one holds what broke, or some pieces for a market.
 */
function piecesForAll(order: PastOrder, item: OrderItem, sold: OrderItem[], inFile: number): number {
  const [first, ...later] = piecesOfEarlierFiles(order, item.productId);
  if (!first && !order.file!.again) return inFile;
  // If a choice such as "Set of 3" explains how many pieces the first file has, that number is right. But if it
  // explains both files together, the first one may have been printed only in part.
  const isSet =
    first?.sent === 0 && piecesInSets(sold, [first.made]) && !piecesInSets(sold, [first.made + inFile]);
  if (isSet) return first.made;
  return first && later.length === 0 ? first.sent : 0;
}

/**
 * Returns the name of a code's design, and how the buyer's choices for this item differ from the code: "Sign, 48 mm"
 * (see `designFor`). `chosen`: the choices without colors. `sold`: all items of the same product.
 */
function designAsChosen(code: StandingCode, item: OrderItem, chosen: string, sold: OrderItem[]): string {
  // If the product was sold in several colors, only a code in the item's own text certainly belongs to it.
  if (sold.length > 1 && !item.codes.includes(code.code)) return designFor(chosen, code);
  // A code in the color of another item may have been swapped with that item's code. So its color says nothing.
  const isInColor = sold.some(
    ({ variations }) => designFor(variations, { ...code, size: '' }) === code.design,
  );
  return designFor(item.variations, isInColor ? { ...code, colors: [] } : code, true);
}

/** An order is never changed in place, so its lessons stay the same. */
const lessons = new WeakMap<PastOrder, Lesson[]>();

const MADE_TO_WORDS = /personali[sz]|custom|\bnames?\b/i;

/**
 * Learns from past orders what the shop's items were made as. If two orders differ, the later one in the list counts.
 * `isOffering`: the shop has offers for personalized pieces. `filaments`: the names of its filaments.
 */
export function learnPastPieces(
  orders: readonly PastOrder[],
  isOffering: boolean,
  filaments: readonly string[] = [],
  read: (code: string) => StandingCode[] = () => [],
): PastPiecesOf {
  const colors = new Set(filaments.map((color) => color.toLowerCase()));
  const choicesIn = (chosen: string) => chosen.toLowerCase().split(', ').filter(Boolean);
  const shapesIn = (chosen: string) => choicesIn(chosen).filter((choice) => !colors.has(choice));
  // Two listings of one product may differ in their number of pieces, so the product doesn't count. A listing's title
  // may change, so each of these names finds it.
  const listingNames = ({ sku, listingId, name }: OrderItem) => [sku, listingId, name].filter(Boolean);
  /**
   * The names of listings, each with the number of choices that named a shape in some order. An item with this many
   * choices has no color among them: where "Lily" was sold, "Rose" is another flower, even if there's a filament of
   * that name.
   */
  const shapeListings = new Set<string>();
  const keysOf = (item: OrderItem, chosen: string) =>
    listingNames(item).map((name) => {
      const choices = choicesIn(chosen);
      const shapes = shapeListings.has(`${name}\n${choices.length}`) ? choices : shapesIn(chosen);
      return `${name}\n${shapes.join()}`;
    });
  const past = new Map<string, PastPieces>();
  const keysByDesign = new Map<string, Set<string>>();
  for (const order of orders) {
    if (!lessons.has(order)) lessons.set(order, lessonsOf(order, read));
    for (const { item, chosen, each, designs, offerDesigns } of lessons.get(order)!) {
      const shapes = shapesIn(chosen).length;
      for (const name of listingNames(item)) if (shapes > 0) shapeListings.add(`${name}\n${shapes}`);
      for (const key of keysOf(item, chosen)) {
        const before = past.get(key);
        for (const design of offerDesigns)
          keysByDesign.set(design, (keysByDesign.get(design) ?? new Set()).add(key));
        past.set(key, {
          each,
          isSure: !before || before.each === each,
          designs: new Set([...(before?.designs ?? []), ...designs]),
          isOther: (code, design) => keysByDesign.get(offerDesign(code, design))?.has(key) === false,
        });
      }
    }
  }
  const onePlainPiece = { each: 1, isSure: true, designs: new Set([null]) };
  return (item, chosen, hasFile) => {
    const keys = keysOf(item, chosen);
    const found = keys.map((key) => past.get(key)).find(Boolean);
    if (found) return found;
    // A shop without offers sells its products as they are, except those that it makes by hand to a buyer's words.
    const hasShape = keys.some((key) => !key.endsWith('\n'));
    const isPlain = !isOffering && !hasShape && hasFile && !MADE_TO_WORDS.test(item.name);
    return isPlain ? onePlainPiece : undefined;
  };
}
