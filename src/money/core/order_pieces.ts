import { listed } from '../../base/core/listed.js';
import type { StandingCode } from '../../personalize/core/order_row.js';
import type { ShopBook } from './book.js';
import { keyOf, typedFor, type Habit, type Past } from './made_for.js';
import { refundForPieces, wantedIn, type OrderItem } from './orders.js';

interface Order {
  items: readonly OrderItem[];
  note: string;
  refunded?: number;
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

/** A product of an order with all that says how it is printed. */
interface Line {
  name: string;
  productId: string | null;
  qty: number;
  /** It stands in the order several times, in two colors perhaps. */
  isSplit: boolean;
  hasFile: boolean;
  habit: Habit;
  /** The owner has said that no code means no name, and nothing in the order speaks of one. */
  isNameless: boolean;
  /** What the buyer typed for it, in case that is no code. */
  words: string;
  /** The order or the shop calls it by the code's design. */
  isNamed: (code: StandingCode) => boolean;
  /** It was made from that design before, or its name says that it is. */
  fits: (code: StandingCode) => boolean;
  /** Its own codes, and those of the note that are likely for it. */
  own: StandingCode[];
  noted: StandingCode[];
}

const UNKNOWN: Past = { habitOf: () => null, isMadeOf: () => true, isPlainWith: () => false };

/**
 * Decides what is printed for an order. A product is settled when it has as many codes as were sold, all from one place and
 * each of a design that belongs to it; or when it is always made from its own 3D file. Everything else is a doubt with the
 * likely pieces, as a wrong name costs more than a question. Where nobody remembers what was made, the order is taken at
 * its word.
 */
export function piecesOf(
  order: Order,
  products: readonly Pick<ShopBook['products'][number], 'id' | 'name' | 'model' | 'nameOptional'>[],
  read: (text: string) => StandingCode[],
  { habitOf, isMadeOf, isPlainWith }: Past = UNKNOWN,
): OrderPieces {
  // A damaged code that a right one follows was sent again.
  const codesIn = (text: string) =>
    read(text).filter((code, i, all) => isRead(code) || !all.slice(i).some(isRead));
  const inCodes = new Set(read(order.note).flatMap(({ code }) => wordsOf(code)));
  const isSaid = wordsOf(order.note).some((word) => !inCodes.has(word));
  const lines = grouped(wantedIn(order.items), codesIn).map((items): Line => {
    const { name, productId } = items[0]!;
    const key = keyOf(items[0]!);
    const product = products.find(({ id }) => id === productId);
    const [hasFile, habit] = [Boolean(product?.model), habitOf(key)];
    const isNamed = ({ design }: StandingCode) => holdsWords(`${name} ${product?.name ?? ''}`, design);
    // A plain product may be called like the design of a personalized one.
    const isPlain = hasFile && (habit === 'file' || habit === 'new');
    return {
      name,
      productId,
      qty: items.reduce((all, item) => all + item.qty, 0),
      isSplit: items.length > 1,
      hasFile,
      habit,
      isNameless: product?.nameOptional === true && hasFile && !isSaid,
      words: items.map(typedFor).find((words) => words && !isPlainWith(key, words)) ?? '',
      isNamed,
      fits: (code) => (isNamed(code) && !isPlain) || isMadeOf(key, code.design),
      // Written in one go: a new line begins no second thought there.
      own: items.flatMap(({ variations }) => codesIn(variations.replace(/\s+/g, ' '))),
      noted: [],
    };
  });
  const noted = codesIn(order.note);
  const left = noted.filter((code) => !giveOut(code, lines));
  const found = [
    ...left.map(
      ({ design }) =>
        `${design ? `The note has a code for "${design}"` : "The note has a code that can't be read"}. Is it for this order, or for another one of your buyer's?`,
    ),
    noted.length > 0 &&
      order.items.some(({ canceled }) => canceled) &&
      'A piece was canceled. Was one of the codes for it?',
    ...lines.map((line) => doubtOf(line, lines)),
    refundForPieces(order) > 0 &&
      "Part of the money went back to your buyer. If a piece was canceled, leave it out: the order's page at the marketplace says which.",
  ].filter(Boolean);
  const doubts = [...new Set(found)];
  const optional = products
    .filter(
      ({ id, nameOptional }) =>
        !nameOptional && lines.some((line) => line.productId === id && isEither(line)),
    )
    .map(({ id, name }) => ({ id, name }));
  const productId = order.items[0]?.productId ?? null;
  const pieces = [
    ...lines.flatMap(likelyPieces),
    ...left.map(({ code, design }) => ({ code, design, productId, name: design || code, count: 0 })),
  ];
  return doubts.length > 0
    ? { pieces, doubt: doubts.join(' '), ...(optional.length > 0 && { optional }) }
    : { pieces: pieces.filter(({ count }) => count > 0) };
}

/** By product. Codes in the note may be for any of its items; those in an item's own text are for that one alone. */
function grouped(
  items: readonly OrderItem[],
  codesIn: (text: string) => readonly StandingCode[],
): OrderItem[][] {
  const groups = new Map<unknown, OrderItem[]>();
  for (const item of items) {
    const group = codesIn(item.variations).length > 0 ? item : keyOf(item);
    groups.set(group, [...(groups.get(group) ?? []), item]);
  }
  return [...groups.values()];
}

const isRead = ({ asks }: StandingCode): boolean => asks !== null;
const isIn = (code: StandingCode, codes: readonly StandingCode[]): boolean =>
  codes.some((one) => (one.asks ?? one.code) === (code.asks ?? code.code));

/** Gives a code of the note to the product that it is most likely for; false where it seems to be for none. */
function giveOut(code: StandingCode, lines: readonly Line[]): boolean {
  const home =
    lines.find((line) => line.isNamed(code) && line.fits(code)) ??
    lines.find(({ own }) => own.some(({ design }) => design === code.design)) ??
    lines.find((line) => line.fits(code)) ??
    lines.find((line) => line.isNamed(code) && line.habit !== 'file') ??
    lines.find(({ hasFile, own, noted, qty }) => !hasFile && [...own, ...noted].filter(isRead).length < qty);
  home?.noted.push(code);
  return home !== undefined;
}

/** All that a product could be printed as. What was written last is likely what the buyer means. */
function likelyPieces({ name, productId, qty, own, noted, hasFile }: Line): WantedPiece[] {
  const all = [...own, ...noted.filter((code) => !isIn(code, own))];
  // Each name once, before one is taken again: it may only have been pasted twice.
  const again = all.flatMap((code) => Array<StandingCode>(code.times - 1).fill(code));
  // Several names in its own field may be for one piece that is sold as a set.
  const isSet = noted.length === 0 && !own.some(({ instead }) => instead);
  const most = isSet || !all.some(isRead) ? Math.max(qty, all.length) : qty;
  const chosen = [...again, ...all].slice(-most);
  const countOf = (code: StandingCode) =>
    all.length === 1 ? qty : chosen.filter((one) => one === code).length;
  const asItIs = { code: null, design: null, productId, name, count: all.length === 0 ? qty : 0 };
  return [
    ...all.map((one) => ({ ...asItIs, code: one.code, design: one.design, count: countOf(one) })),
    ...(all.length === 0 || (hasFile && own.length === 0) ? [asItIs] : []),
  ];
}

/** Why a product isn't settled. */
function doubtOf(line: Line, lines: readonly Line[]): string | false {
  const { name, qty, own, noted, fits } = line;
  const codes = noted.length > 0 ? noted : own;
  if (!codes.some(isRead)) {
    // Making it says what is wrong with a damaged code, and that a 3D file is missing.
    const isDamaged = codes.length > 0 && (own.length > 0 || !line.hasFile);
    return !isDamaged && uncoded(line, lines);
  }
  // What stands in a product's own field and is called like it is for it, also when it is the first one.
  const strange = codes.find(
    (code) => isRead(code) && !fits(code) && !(own.includes(code) && line.isNamed(code)),
  );
  if (strange) return `"${name}" was ordered, but the code is for "${strange.design}". Is it the right one?`;
  const isRepeated = noted.length === own.length && noted.every((code) => isIn(code, own));
  const isFromOnePlace = noted.length === 0 || !own.some(isRead) || isRepeated;
  // Each name once, however often the whole of them was pasted; or one name for all. Where the product stands twice, that
  // one may have been pasted twice, and the other's forgotten.
  const [{ times }] = codes as [StandingCode];
  const isEven = codes.length === qty && codes.every((code) => code.times === times);
  const isWhole = isEven || (codes.length === 1 && times === qty && !line.isSplit);
  const isListed = qty === 1 || !codes.some(({ instead }) => instead);
  const isOpen = noted.some((code) => lines.some((other) => other !== line && other.fits(code)));
  if (isFromOnePlace && isWhole && isListed && !isOpen) return false;
  return `"${name}" was ordered ${qty === 1 ? 'once' : `${qty} times`}. Which of the codes count?`;
}

/** Why a product's own 3D file may be the wrong piece: it may show another buyer's name, or a sample. */
function uncoded(line: Line, lines: readonly Line[]): string | false {
  const { name, words, habit } = line;
  const paste = "paste it into the order's note (Edit order)";
  if (words)
    return `Your buyer wrote "${words.slice(0, 200)}" for "${name}". To print that, make a code of it in Sell personalized > Etsy fields, and ${paste}.`;
  if (line.isNameless) return false;
  if (isEither(line))
    return `"${name}" is sold with and without a name, and this order has no code for it. Does your buyer want a name? Then ask for the code, and ${paste}.`;
  if (habit === 'code' || habit === 'both')
    return `"${name}" is made from buyers' codes, and this order has none for it. Ask your buyer for it, and ${paste}.`;
  return isFirst(line) && firstQuestion(lines.filter(isFirst).map((one) => `"${one.name}"`));
}

/** It may be meant without a name, or its code was forgotten. */
const isEither = (line: Line): boolean =>
  line.habit === 'both' && line.hasFile && !line.words && isUncoded(line);

const isUncoded = ({ own, noted }: Line): boolean => own.length === 0 && !noted.some(isRead);

/** Nobody has said yet whether it is a plain product. */
const isFirst = (line: Line): boolean =>
  line.habit === 'new' && line.hasFile && !line.words && isUncoded(line);

function firstQuestion(names: readonly string[]): string {
  const [name = ''] = names;
  if (names.length === 1)
    return `Is ${name} printed as it is, without a buyer's name? Then go on: you won't be asked again. Otherwise ask your buyer for the code, and paste it into the order's note (Edit order).`;
  const all = names.length > 4 ? [...names.slice(0, 3), `${names.length - 3} more`] : names;
  return `Are ${listed(all)} printed as they are, without a buyer's name? Then go on: you won't be asked again. Otherwise ask your buyer for the codes, and paste them into the order's note (Edit order).`;
}

const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .match(/[\p{L}\p{N}]+/gu) ?? [];

/** "Personalized name keychains, oak" holds "Name keychain". */
function holdsWords(name: string, design: string): boolean {
  const words = wordsOf(name);
  const wanted = wordsOf(design);
  return wanted.length > 0 && wanted.every((word) => words.some((one) => one.startsWith(word)));
}
