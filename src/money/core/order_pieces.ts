import { listed } from '../../base/core/listed.js';
import type { StandingCode } from '../../personalize/core/order_row.js';
import { saidIn } from '../../personalize/core/small_talk.js';
import type { ShopBook } from './book.js';
import type { Kind, Past } from './kinds.js';
import { refundForPieces, wantedIn, type OrderItem, type Refunded } from './orders.js';
import { choiceIn, designFor } from './said.js';

interface Order extends Refunded {
  items: readonly OrderItem[];
  note: string;
}

export interface WantedPiece {
  /** The buyer's code to make it from, and its design's name; null: it is the product's own 3D file. */
  code: string | null;
  design: string | null;
  productId: string | null;
  /** What the order calls it. */
  name: string;
  /** 0: it stands in the order, but doesn't seem to be meant. */
  count: number;
}

/** What the order's print file has to hold. */
export interface OrderPieces {
  pieces: WantedPiece[];
  /** Why the owner has to look at it: the counts are only likely. */
  doubt?: string;
  /** Products that were made with and without a name. The owner may say that no code means no name. */
  optional?: { id: string; name: string }[];
}

export type PiecesOf = (order: Order) => OrderPieces;

/**
 * How many pieces of each product those orders need, by its id: one sold may be a "Set of 4". What its buyer hasn't sent the
 * code of is needed, too.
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

/** Items of one kind. */
interface Line extends OrderItem {
  key: unknown;
  /** What the buyer chose of it, and what such items were made as; missing where there were none yet. */
  chosen: string;
  kind: Kind | undefined;
  hasFile: boolean;
  /** The owner has said that no code means no name. */
  isNameless: boolean;
  /** It stands in the order several times: one's code may have been pasted twice, and the other's forgotten. */
  isSplit: boolean;
  /** Its own codes, and those of the note that are for it. */
  own: StandingCode[];
  noted: StandingCode[];
}

const PASTE = "paste it into the order's note (Edit order)";

/**
 * Decides what is printed for an order. It is settled when everything in it is explained: each item is of a kind that was
 * made before, and gets what that was made as; each code is for one of them, in the right number and of a design that it
 * was made from; and nothing else is said but small talk. Otherwise the owner is asked, with the likely pieces.
 */
export function piecesOf(
  order: Order,
  products: readonly Pick<ShopBook['products'][number], 'id' | 'name' | 'model' | 'nameOptional'>[],
  read: (text: string) => StandingCode[],
  past: Past,
): OrderPieces {
  const { items, note } = order;
  // A damaged code that a right one follows was sent again.
  const codesIn = (text: string) =>
    read(text).filter((code, i, all) => isRead(code) || !all.slice(i).some(isRead));
  const texts = [note, ...items.map(({ variations }) => variations)];
  const codes = texts.flatMap(read).map(({ code }) => code);
  const said = [saidIn(note, codes)];
  const lines: Line[] = [];
  for (const item of wantedIn(items)) {
    const { name, productId, qty, variations } = item;
    const { chosen, typed } = choiceIn(variations, codes);
    said.push(typed);
    const own = codesIn(variations);
    // Codes in the note may be for any items of a kind; those in an item's own text are for that one alone.
    const key = own.length > 0 ? item : `${productId ?? name}\n${chosen}`;
    const same = lines.find((line) => line.key === key);
    // What they share: their colors may differ.
    if (same) Object.assign(same, { qty: same.qty + qty, isSplit: true, variations: chosen });
    else {
      const product = products.find(({ id }) => id === productId);
      const hasFile = Boolean(product?.model);
      const isNameless = product?.nameOptional === true;
      const kind = past(item, chosen, hasFile);
      lines.push({ ...item, key, chosen, kind, hasFile, isNameless, isSplit: false, own, noted: [] });
    }
  }
  const noted = codesIn(note);
  const left = noted.filter((code) => !giveOut(code, lines));
  const strange = lines.flatMap((line) =>
    codesOf(line).flatMap((code) => {
      const design = designFor(line.variations, code);
      return (line.kind ? fits(line, code) : design === code.design) ? [] : { ...code, design };
    }),
  );
  const lacking = lines.filter((line) => lacksCode(line, noted));
  const first = lines.filter(isFirst);
  const firstNames = [...new Set(first.map(soldAs))];
  const isBare = first.some((line) => codesOf(line).length === 0);
  const words = said.filter(Boolean).join(', ').slice(0, 2000);
  // "2x" says how many, and what is pasted twice doesn't.
  const isCounted = /\b\d+ ?[x×]\b|\b[x×] ?\d+\b/i.test(texts.join('\n'));
  const doubts = [
    words &&
      `This order says "${words}". If that changes a piece, make a code of it in Sell personalized > Etsy fields, and ${PASTE}.`,
    first.length > 0 &&
      `${listed(firstNames)} ${firstNames.length === 1 ? 'is' : 'are'} made for the first time. Are these the right pieces? Then go on: you won't be asked again.${isBare ? ` If your buyer wants a name, ask for its code, and ${PASTE}.` : ''}`,
    ...lacking.map(
      (line) =>
        `This order has no code for ${soldAs(line)}${line.kind?.designs.has(null) ? ', which is sold with and without a name. Does your buyer want one? Then ask' : '. Ask your buyer'} for it, and ${PASTE}.`,
    ),
    ...[...left, ...strange].map(
      ({ design }) =>
        `${design ? `A code for "${design}"` : "A code that can't be read"} is new for what was ordered. Is it the right one, or for another order of your buyer's?`,
    ),
    ...lines
      .filter((line) => isUneven(line, isCounted))
      .map(
        (line) =>
          `${soldAs(line)} was ordered ${line.qty === 1 ? 'once' : `${line.qty} times`}. Which pieces are for it?`,
      ),
    noted.length > 0 &&
      items.some(({ canceled }) => canceled) &&
      'A piece was canceled. Was one of the codes for it?',
    refundForPieces(order) > priceOfCanceled(items) &&
      "Part of the money went back to your buyer. If a piece was canceled, leave it out: the order's page at the marketplace says which.",
  ].filter(Boolean);
  const pieces = new Map<string, WantedPiece>();
  const productId = items[0]?.productId ?? null;
  for (const piece of [
    ...lines.flatMap(likelyPieces),
    ...left.map(({ code, design }) => ({ code, design, productId, name: design || code, count: 0 })),
  ]) {
    const key = JSON.stringify([piece.code, piece.productId, piece.name]);
    pieces.set(key, { ...piece, count: piece.count + (pieces.get(key)?.count ?? 0) });
  }
  const all = [...pieces.values()];
  if (doubts.length === 0) return { pieces: all.filter(({ count }) => count > 0) };
  const optional = products
    .filter(({ id }) =>
      lacking.some((line) => line.productId === id && !line.isNameless && line.kind?.designs.has(null)),
    )
    .map(({ id, name }) => ({ id, name }));
  return { pieces: all, doubt: [...new Set(doubts)].join(' '), ...(optional.length > 0 && { optional }) };
}

/** Of their refund nobody has to be asked what it is for. */
const priceOfCanceled = (items: Order['items']): number =>
  items.reduce((sum, { qty, total, canceled = 0 }) => sum + (total * canceled) / qty, 0.005);

const isRead = ({ asks }: StandingCode): boolean => asks !== null;
const isIn = (code: StandingCode, codes: readonly StandingCode[]): boolean =>
  codes.some((one) => (one.asks ?? one.code) === (code.asks ?? code.code));
const codesOf = ({ own, noted }: Line): StandingCode[] => (noted.length > 0 ? noted : own);
const timesOf = (codes: readonly StandingCode[]): number => codes.reduce((sum, { times }) => sum + times, 0);
const needOf = ({ qty, kind }: Line): number => qty * (kind?.each ?? 1);
const soldAs = ({ name, chosen }: Line): string => `"${name}"${chosen && ` with "${chosen.slice(0, 200)}"`}`;

/** Such items were made from that design. One that can't be read may be for whatever is made from codes. */
const fits = (
  { kind, variations }: Line,
  code: StandingCode,
  design = designFor(variations, code, true),
): boolean =>
  code.asks === null
    ? [...(kind?.designs ?? [])].some(Boolean)
    : kind?.designs.has(design) === true && !kind.isOther?.(code.asks, code.design);

/** Gives a code of the note to the items that it is most likely for; false where it seems to be for none. */
function giveOut(code: StandingCode, lines: readonly Line[]): boolean {
  const isFree = (line: Line) => !line.kind || line.noted.length < needOf(line);
  const fresh = lines.filter(
    ({ kind, own }) => !kind && own.every(({ design }) => !design || design === code.design),
  );
  const free = lines.filter((line) => fits(line, code) && isFree(line));
  // It came later, and replaces no other's while an item waits for one.
  const isLater = free[0]?.own.some(isRead);
  const home =
    free.find(({ own }) => isIn(code, own)) ??
    (isLater ? free.find(({ own, kind }) => own.length === 0 && !kind?.designs.has(null)) : null) ??
    free[0] ??
    lines.find((line) => fits(line, code, code.design) && isFree(line)) ??
    lines.find((line) => fits(line, code, code.design)) ??
    // What has a 3D file and no code of its own is rather made from that.
    fresh.find(({ own, hasFile }) => own.length > 0 || !hasFile) ??
    // Its offer may have a new design.
    lines.find((line) => line.kind?.designs.has(null) === false && line.own.length === 0 && isFree(line)) ??
    fresh[0];
  home?.noted.push(code);
  return home !== undefined;
}

/** Nobody has said yet what it is made as. Making it says that it has no 3D file, or a damaged code. */
const isFirst = (line: Line): boolean =>
  !line.kind && (codesOf(line).length > 0 ? codesOf(line).some(isRead) : line.hasFile || line.chosen !== '');

/** Its code was forgotten or given to another item, or it is meant without a name. */
const lacksCode = (line: Line, noted: readonly StandingCode[]): boolean =>
  line.kind !== undefined &&
  codesOf(line).length === 0 &&
  (!line.kind.designs.has(null) ||
    noted.some((code) => fits(line, code, code.design)) ||
    (line.kind.designs.size > 1 && !line.isNameless));

/** It was ordered in another number than it has codes, or some may stand for others. */
function isUneven(line: Line, isCounted: boolean): boolean {
  const { own, noted, kind, isSplit } = line;
  if (!kind) return false;
  const codes = codesOf(line);
  const isRepeated = own.length === noted.length && own.every((code) => isIn(code, noted));
  const isFromOnePlace = noted.length === 0 || !own.some(isRead) || isRepeated;
  // Each as often as it is written; or each once, where all of them were pasted again.
  const isAgain =
    codes.length === needOf(line) && codes.every(({ times }) => times === codes[0]!.times) && !isCounted;
  const isWhole = codes.length === 0 || isAgain || (timesOf(codes) === needOf(line) && !isSplit);
  const isLater = needOf(line) > 1 && noted.some(({ instead }) => instead);
  return !kind.isSure || !isFromOnePlace || !isWhole || isLater;
}

/** All that items could be printed as. What was written last is likely what the buyer means. */
function likelyPieces(line: Line): WantedPiece[] {
  const { name, productId, own, noted, hasFile, kind } = line;
  const need = needOf(line);
  const all = [...own, ...noted.filter((code) => !isIn(code, own))];
  // Several names in one place may be for one piece that is sold as a set.
  const isSet = (noted.length === 0 || (!kind && own.length === 0)) && !all.some(({ instead }) => instead);
  const countOf = ({ times }: StandingCode, i: number) => {
    if (timesOf(all) === need) return times;
    return all.length === 1 ? need : Number(isSet || i >= all.length - need);
  };
  const asItIs = { code: null, design: null, productId, name, count: all.length === 0 ? need : 0 };
  return [
    ...all.map((one, i) => ({ ...asItIs, code: one.code, design: one.design, count: countOf(one, i) })),
    ...(all.length === 0 || hasFile ? [asItIs] : []),
  ];
}
