import { listed } from '../../base/core/listed.js';
import type { StandingCode } from '../../personalize/core/order_row.js';
import { saidIn } from '../../personalize/core/small_talk.js';
import type { ShopBook } from './book.js';
import { refundForPieces, wantedIn, type OrderItem, type Refunded } from './orders.js';
import type { PastPieces, PastPiecesOf } from './past_pieces.js';
import { designFor, parseVariations } from './variations.js';

/* What an item, a piece, a code and a design are is explained at the top of `book.ts`. */

interface Order extends Refunded {
  items: readonly OrderItem[];
  note: string;
}
type Products = readonly Pick<ShopBook['products'][number], 'id' | 'name' | 'model' | 'nameOptional'>[];

export interface WantedPiece {
  /** The buyer's code that it is made from. Null: it is made from the product's own 3D file. */
  code: string | null;
  /** The name of the code's design. */
  design: string | null;
  productId: string | null;
  /** The name of its item in the order. */
  name: string;
  /** 0: the order mentions this piece, but the buyer probably doesn't want it. */
  count: number;
}

/** What the print file of an order has to hold. */
export interface OrderPieces {
  pieces: WantedPiece[];
  /** Questions to the seller. While there are any, the counts of the pieces are only likely. */
  doubt?: string;
  /** Products that were sold with and without a buyer's name. The seller may say that no code means no name. */
  optional?: { id: string; name: string }[];
}

export type PiecesOf = (order: Order) => OrderPieces;

/**
 * Returns how many pieces of each product these orders need, by the product's id. One item sold may be several
 * pieces, such as a "Set of 4". Items whose buyer hasn't sent a code yet are counted, too.
 */
export function wantedPieces(orders: readonly Order[], piecesOf: PiecesOf): ReadonlyMap<string, number> {
  const wanted = new Map<string, number>();
  for (const order of orders) {
    const { pieces } = piecesOf(order);
    const sold = wantedIn(order.items);
    for (const id of new Set(sold.flatMap(({ productId }) => productId ?? []))) {
      const items = sold.reduce((sum, { productId, qty }) => sum + (productId === id ? qty : 0), 0);
      const made = pieces.reduce((sum, { productId, count }) => sum + (productId === id ? count : 0), 0);
      wanted.set(id, (wanted.get(id) ?? 0) + Math.max(items, made));
    }
  }
  return wanted;
}

/** An item with what `parseVariations` found in its text. */
interface ParsedItem {
  item: OrderItem;
  chosen: string;
  typed: string;
}

/** Items of an order with the same product and the same choices. */
interface ItemGroup extends OrderItem {
  key: unknown;
  chosen: string;
  /** The pieces that were made for such items in earlier orders. Undefined if there were none. */
  past: PastPieces | undefined;
  hasFile: boolean;
  /** Whether the seller has said that such an item without a code gets no name. */
  isNameless: boolean;
  /**
   * Whether these are several lines of the order. Then the code of one may have been pasted twice, and that of another
   * forgotten.
   */
  isSplit: boolean;
  /** Codes in the items' own texts. */
  own: StandingCode[];
  /** Codes in the order's note that are probably for these items. */
  noted: StandingCode[];
}

/**
 * Decides which pieces are printed for an order. There is no question if everything in the order is explained: such
 * items were made before, each has as many codes as it needs, their designs were used for such items, and the buyer
 * wrote nothing else but small talk. Otherwise the seller is asked, and gets the likely pieces.
 */
export function piecesOf(
  order: Order,
  products: Products,
  read: (text: string) => StandingCode[],
  past: PastPiecesOf,
): OrderPieces {
  const { items, note } = order;
  const texts = [note, ...items.map(({ variations }) => variations)];
  const codes = texts.flatMap(read).map(({ code }) => code);
  const parsed = wantedIn(items).map((item) => ({ item, ...parseVariations(item.variations, codes) }));
  // If a readable code follows a damaged one, the buyer has sent it again.
  const codesIn = (text: string) =>
    read(text).filter((code, i, all) => isReadable(code) || !all.slice(i).some(isReadable));
  const groups = groupsOf(parsed, products, codesIn, past);
  const noted = codesIn(note);
  const unassigned = noted.filter((code) => !assignCode(code, groups));
  const lacking = groups.filter((group) => lacksCode(group, noted));
  // "2x" says how many pieces are wanted. A code that was only pasted twice doesn't.
  const isCounted = /\b\d+ ?[x×]\b|\b[x×] ?\d+\b/i.test(texts.join('\n'));
  const doubts = [
    aboutWords([saidIn(note, codes), ...parsed.map(({ typed }) => typed)]),
    aboutFirstTime(groups.filter(isFirstTime)),
    ...lacking.map(aboutMissingCode),
    ...[...unassigned, ...groups.flatMap(unusualCodes)].map(aboutNewDesign),
    ...groups.filter((group) => isCountUnclear(group, isCounted)).map(aboutCount),
    noted.length > 0 &&
      items.some(({ canceled }) => canceled) &&
      'A piece was canceled. Was one of the codes for it?',
    refundForPieces(order) > priceOfCanceled(items) &&
      "Part of the money went back to your buyer. If a piece was canceled, leave it out: the order's page at the marketplace says which.",
  ].filter(Boolean);
  const productId = items[0]?.productId ?? null;
  const pieces = added([
    ...groups.flatMap(likelyPieces),
    ...unassigned.map(({ code, design }) => ({ code, design, productId, name: design || code, count: 0 })),
  ]);
  if (doubts.length === 0) return { pieces: pieces.filter(({ count }) => count > 0) };
  const optional = products
    .filter(({ id }) =>
      lacking.some((group) => group.productId === id && !group.isNameless && group.past?.designs.has(null)),
    )
    .map(({ id, name }) => ({ id, name }));
  return { pieces, doubt: [...new Set(doubts)].join(' '), ...(optional.length > 0 && { optional }) };
}

function groupsOf(
  parsed: readonly ParsedItem[],
  products: Products,
  codesIn: (text: string) => StandingCode[],
  past: PastPiecesOf,
): ItemGroup[] {
  const groups: ItemGroup[] = [];
  for (const { item, chosen } of parsed) {
    const { name, productId, qty, variations } = item;
    const own = codesIn(variations);
    // A code in an item's own text is for that item alone, so the item gets a group of its own. A code in the note
    // may be for any item of a group.
    const key = own.length > 0 ? item : `${productId ?? name}\n${chosen}`;
    const known = groups.find((group) => group.key === key);
    if (known) {
      // The items may differ in color, so only the choices that they share are kept.
      Object.assign(known, { qty: known.qty + qty, isSplit: true, variations: chosen });
      continue;
    }
    const product = products.find(({ id }) => id === productId);
    const hasFile = Boolean(product?.model);
    groups.push({
      ...item,
      key,
      chosen,
      past: past(item, chosen, hasFile),
      hasFile,
      isNameless: product?.nameOptional === true,
      isSplit: false,
      own,
      noted: [],
    });
  }
  return groups;
}

/** Adds up the counts of equal pieces. */
function added(pieces: readonly WantedPiece[]): WantedPiece[] {
  const byKey = new Map<string, WantedPiece>();
  for (const piece of pieces) {
    const key = JSON.stringify([piece.code, piece.productId, piece.name]);
    byKey.set(key, { ...piece, count: piece.count + (byKey.get(key)?.count ?? 0) });
  }
  return [...byKey.values()];
}

const PASTE = "paste it into the order's note (Edit order)";

function aboutWords(said: readonly string[]): string {
  const words = said.filter(Boolean).join(', ').slice(0, 2000);
  return (
    words &&
    `This order says "${words}". If that changes a piece, make a code of it in Sell personalized > Etsy fields, and ${PASTE}.`
  );
}

function aboutFirstTime(groups: readonly ItemGroup[]): string {
  if (groups.length === 0) return '';
  const names = [...new Set(groups.map(soldAs))];
  const hasNoCode = groups.some((group) => codesOf(group).length === 0);
  return `${listed(names)} ${names.length === 1 ? 'is' : 'are'} made for the first time. Are these the right pieces? Then go on: you won't be asked again.${hasNoCode ? ` If your buyer wants a name, ask for its code, and ${PASTE}.` : ''}`;
}

const aboutMissingCode = (group: ItemGroup): string =>
  `This order has no code for ${soldAs(group)}${group.past?.designs.has(null) ? ', which is sold with and without a name. Does your buyer want one? Then ask' : '. Ask your buyer'} for it, and ${PASTE}.`;

const aboutNewDesign = ({ design }: Pick<StandingCode, 'design'>): string =>
  `${design ? `A code for "${design}"` : "A code that can't be read"} is new for what was ordered. Is it the right one, or for another order of your buyer's?`;

const aboutCount = (group: ItemGroup): string =>
  `${soldAs(group)} was ordered ${group.qty === 1 ? 'once' : `${group.qty} times`}. Which pieces are for it?`;

/**
 * Returns the price of canceled pieces, and half a cent for rounding. The seller needn't be asked what a refund up to
 * this amount was for.
 */
const priceOfCanceled = (items: Order['items']): number =>
  items.reduce((sum, { qty, total, canceled = 0 }) => sum + (total * canceled) / qty, 0.005);

const isReadable = ({ asks }: StandingCode): boolean => asks !== null;
const isIn = (code: StandingCode, codes: readonly StandingCode[]): boolean =>
  codes.some((other) => (other.asks ?? other.code) === (code.asks ?? code.code));
const codesOf = ({ own, noted }: ItemGroup): StandingCode[] => (noted.length > 0 ? noted : own);
const timesIn = (codes: readonly StandingCode[]): number => codes.reduce((sum, { times }) => sum + times, 0);
const neededPieces = ({ qty, past }: ItemGroup): number => qty * (past?.each ?? 1);
const soldAs = ({ name, chosen }: ItemGroup): string =>
  `"${name}"${chosen && ` with "${chosen.slice(0, 200)}"`}`;

/**
 * Whether such items were made from the code's design. A code that can't be read fits all items that were made from
 * codes.
 */
const fits = (
  { past, variations }: ItemGroup,
  code: StandingCode,
  design = designFor(variations, code, true),
): boolean =>
  code.asks === null
    ? [...(past?.designs ?? [])].some(Boolean)
    : past?.designs.has(design) === true && !past.isOther?.(code.asks, code.design);

/**
 * Returns the codes whose design such items weren't made from yet, or that differ from what the buyer chose in the
 * listing.
 */
const unusualCodes = (group: ItemGroup): { design: string }[] =>
  codesOf(group).flatMap((code) => {
    const design = designFor(group.variations, code);
    return (group.past ? fits(group, code) : design === code.design) ? [] : { design };
  });

/** Adds a code from the note to the items that it is most likely for. Returns false if it seems to be for none. */
function assignCode(code: StandingCode, groups: readonly ItemGroup[]): boolean {
  const needsMore = (group: ItemGroup) => !group.past || group.noted.length < neededPieces(group);
  const firstTimes = groups.filter(
    ({ past, own }) => !past && own.every(({ design }) => !design || design === code.design),
  );
  const fitting = groups.filter((group) => fits(group, code) && needsMore(group));
  // A code in the note was sent later. If another item has no code at all, the new one is probably for that item, and
  // doesn't correct the first one.
  const hasOwnCode = fitting[0]?.own.some(isReadable);
  const group =
    fitting.find(({ own }) => isIn(code, own)) ??
    (hasOwnCode ? fitting.find(({ own, past }) => own.length === 0 && !past?.designs.has(null)) : null) ??
    fitting[0] ??
    groups.find((other) => fits(other, code, code.design) && needsMore(other)) ??
    groups.find((other) => fits(other, code, code.design)) ??
    // A product with a 3D file and without a code is probably made from the file.
    firstTimes.find(({ own, hasFile }) => own.length > 0 || !hasFile) ??
    // An item that was always made from a code has none yet. So the code is probably for it, with a new design.
    groups.find(
      (other) => other.past?.designs.has(null) === false && other.own.length === 0 && needsMore(other),
    ) ??
    firstTimes[0];
  group?.noted.push(code);
  return group !== undefined;
}

/**
 * Whether the seller has to confirm the pieces, because such items were never made. If the product has no 3D file, or
 * only a damaged code, making the file asks about that instead.
 */
const isFirstTime = (group: ItemGroup): boolean =>
  !group.past &&
  (codesOf(group).length > 0 ? codesOf(group).some(isReadable) : group.hasFile || group.chosen !== '');

/**
 * Whether a code may be missing. The buyer may have forgotten it, it may have been assigned to another item, or the
 * piece is wanted without a name.
 */
const lacksCode = (group: ItemGroup, noted: readonly StandingCode[]): boolean =>
  group.past !== undefined &&
  codesOf(group).length === 0 &&
  (!group.past.designs.has(null) ||
    noted.some((code) => fits(group, code, code.design)) ||
    (group.past.designs.size > 1 && !group.isNameless));

/** Whether the number of codes doesn't match the number of pieces, or one code may replace another. */
function isCountUnclear(group: ItemGroup, isCounted: boolean): boolean {
  const { own, noted, past, isSplit } = group;
  if (!past) return false;
  const codes = codesOf(group);
  const need = neededPieces(group);
  const isRepeated = own.length === noted.length && own.every((code) => isIn(code, noted));
  const isFromOnePlace = noted.length === 0 || !own.some(isReadable) || isRepeated;
  // All codes were pasted equally often, and there is one for each piece.
  const isOneEach =
    codes.length === need && codes.every(({ times }) => times === codes[0]!.times) && !isCounted;
  const isMatch = codes.length === 0 || isOneEach || (timesIn(codes) === need && !isSplit);
  const mayReplace = need > 1 && noted.some(({ instead }) => instead);
  return !past.isSure || !isFromOnePlace || !isMatch || mayReplace;
}

/** Returns each piece that may be wanted, with its likely count. If there are too many codes, the last ones count. */
function likelyPieces(group: ItemGroup): WantedPiece[] {
  const { name, productId, own, noted, hasFile, past } = group;
  const need = neededPieces(group);
  const codes = [...own, ...noted.filter((code) => !isIn(code, own))];
  // Several codes in one place may all be wanted, for an item that is sold as a set.
  const isSet = (noted.length === 0 || (!past && own.length === 0)) && !codes.some(({ instead }) => instead);
  const countOf = ({ times }: StandingCode, i: number) => {
    if (timesIn(codes) === need) return times;
    return codes.length === 1 ? need : Number(isSet || i >= codes.length - need);
  };
  const fromFile = { code: null, design: null, productId, name, count: codes.length === 0 ? need : 0 };
  return [
    ...codes.map((code, i) => ({
      ...fromFile,
      code: code.code,
      design: code.design,
      count: countOf(code, i),
    })),
    ...(codes.length === 0 || hasFile ? [fromFile] : []),
  ];
}
