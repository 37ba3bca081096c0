import type { StandingCode } from '../../personalize/core/order_row.js';
import type { OrderItem } from './orders.js';

interface Order {
  items: readonly OrderItem[];
  note: string;
  refunded?: number;
}

export interface WantedPiece {
  /** The buyer's code to make it from; null: it is the product's own 3D file. */
  code: string | null;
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
  /** What is missing, so that nothing can be made. */
  missing?: string;
}

export type PiecesOf = (order: Order) => OrderPieces;

/** What a product is mostly made from; null where nobody knows yet. */
type Habit = 'code' | 'file' | null;

/** What earlier orders tell of each product. An order of several items doesn't say whose its codes are. */
export function habits(
  orders: readonly { items: readonly OrderItem[]; codes: readonly string[] }[],
): (productId: string | null) => Habit {
  const coded = new Map<string, number>();
  for (const { items, codes } of orders) {
    const [only, another] = items;
    if (only?.productId && !another)
      coded.set(only.productId, (coded.get(only.productId) ?? 0) + (codes.length > 0 ? 1 : -1));
  }
  return (productId) => {
    const more = coded.get(productId ?? '') ?? 0;
    return more === 0 ? null : more > 0 ? 'code' : 'file';
  };
}

interface Line {
  item: OrderItem;
  /** What the order and the shop call it. */
  names: string;
  /** Its product has a 3D file. */
  hasFile: boolean;
  /** The item's own codes, and those that came later, in the order's note. */
  codes: StandingCode[];
  later: StandingCode[];
  /** The note says one of its own codes again, after another one. */
  back: boolean;
  /** The note says some of its own codes again, and nothing else. */
  partly: boolean;
  habit: Habit;
}

/**
 * Decides what is printed for an order. An item's own codes are its pieces, and one in the note is newer: it replaces
 * them. Where nobody can know, it is a doubt, as a wrong name costs more than a question.
 */
export function piecesOf(
  order: Order,
  products: readonly { id: string; name: string; model: string | null }[],
  read: (text: string) => StandingCode[],
  habitOf: (productId: string | null) => Habit = () => null,
): OrderPieces {
  const noted = read(order.note);
  const lines = order.items.map((item): Line => {
    const product = products.find(({ id }) => id === item.productId);
    return {
      item,
      names: `${item.name} ${item.variations} ${product?.name ?? ''}`,
      hasFile: Boolean(product?.model),
      codes: read(item.variations),
      later: [],
      back: false,
      partly: false,
      habit: habitOf(item.productId),
    };
  });
  const carried = new Set(lines.flatMap(({ codes }) => codes.map(keyOf)));
  const isLoose = (code: StandingCode) => !carried.has(keyOf(code));
  const loose = noted.filter(isLoose);
  const said = noted.map(keyOf);
  const again = said.slice(noted.findIndex(isLoose) + 1);
  for (const line of lines) {
    const own = line.codes.map(keyOf);
    line.back = own.some((code) => again.includes(code));
    line.partly = loose.length === 0 && line.back && !own.every((code) => said.includes(code));
  }
  replaceDamaged(lines, loose);
  const { joint, left } = spread(lines, loose);

  const own = lines.filter((line) => !joint.lines.includes(line));
  const bare = left.length > 0 ? own.filter(isBare) : [];
  const settled = own.filter((line) => !bare.includes(line)).map(settle);
  const needed = sold(bare);
  if (left.length > 0 && sum(left) < needed)
    return {
      pieces: [],
      missing: `${piecesIn(needed)} of this order need a buyer's code, and the codes in the note are for ${sum(left)}. Ask your buyer for the others, and paste them into the order's note (Edit order).`,
    };
  const doubts = settled.flatMap(({ doubt }) => doubt ?? []);
  if (left.length > 0)
    doubts.push(
      `The codes in the note don't say which items they are for. ${piecesIn(sold(lines))} ${sold(lines) === 1 ? 'was' : 'were'} ordered.`,
    );
  for (const { item } of joint.plain)
    doubts.push(`No code names "${item.name}". Is it made from one of them, or printed as it is?`);
  doubts.push(...otherDesigns(joint.codes, joint.lines));
  if (order.refunded && sold(lines) > 1)
    doubts.push(
      "Part of the money went back to your buyer. If a piece was canceled, leave it out: the order's page at the marketplace says which.",
    );
  // What nothing but its habit speaks for is likely printed as always.
  const isUsual = lines.length === 1 && joint.plain.length > 0;
  const shared = joint.codes.map((one): WantedPiece => {
    const { item } = joint.lines.find((line) => fits(one, line)) ?? joint.lines[0]!;
    return { code: one.code, productId: item.productId, name: item.name, count: isUsual ? 0 : one.times };
  });
  return {
    pieces: [
      ...settled.flatMap((one) => one.pieces),
      ...shared,
      ...newest(left, needed || Infinity).map(({ code, design, times }) => ({
        code,
        productId: null,
        name: design || code,
        count: times,
      })),
      ...joint.plain.map(({ item }) => ({
        code: null,
        productId: item.productId,
        name: item.name,
        count: isUsual ? item.qty : 0,
      })),
    ],
    ...(doubts.length > 0 && { doubt: doubts.join(' ') }),
  };
}

const keyOf = ({ asks, code }: StandingCode): string => asks ?? code;
const isRead = ({ asks }: StandingCode): boolean => asks !== null;
const sum = (codes: readonly StandingCode[]): number => codes.reduce((all, { times }) => all + times, 0);
const sold = (lines: readonly Line[]): number => lines.reduce((all, { item }) => all + item.qty, 0);
/** Nothing says how to print it. */
const isBare = ({ hasFile, codes, later }: Line): boolean => !hasFile && codes.length + later.length === 0;
const fits = ({ design }: StandingCode, { names }: Line): boolean => isNamed(design, names);
const piecesIn = (count: number): string => `${count} piece${count === 1 ? '' : 's'}`;

const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);

/** Whether all words of the design's name stand in the other: "Name keychain" in "Personalized name keychains, oak". */
function isNamed(design: string, name: string): boolean {
  const words = wordsOf(name);
  const wanted = wordsOf(design);
  return wanted.length > 0 && wanted.every((word) => words.some((one) => one.startsWith(word)));
}

/** A code that can't be read gives way to one from the note. */
function replaceDamaged(lines: readonly Line[], loose: StandingCode[]): void {
  for (const line of lines)
    line.codes = line.codes.map((code) => {
      const place = isRead(code) ? -1 : loose.findIndex(isRead);
      return place < 0 ? code : loose.splice(place, 1)[0]!;
    });
}

/**
 * Gives the note's codes to the items. `joint`: codes that are all the pieces of these items together, whichever is
 * whose; `plain` are those of them that could as well be printed as they are. `left`: codes that could belong to any item.
 */
function spread(
  lines: readonly Line[],
  loose: readonly StandingCode[],
): {
  joint: { lines: readonly Line[]; codes: StandingCode[]; plain: readonly Line[] };
  left: StandingCode[];
} {
  const none = { lines: [], codes: [], plain: [] };
  const open = lines.filter(({ codes }) => codes.length === 0);
  const good = loose.filter(isRead);
  const [only, another] = lines;
  if (only && !another) {
    // An older order's code, perhaps.
    const isPlain =
      only.hasFile && only.habit === 'file' && good.length > 0 && !good.some((code) => fits(code, only));
    if (isPlain && open.length > 0) return { joint: { lines, codes: good, plain: lines }, left: [] };
    only.later = [...loose];
    return { joint: none, left: [] };
  }
  // New names for all of one product, of which each has a line of its own.
  const isOne = lines.every(({ item }) => item.name === only?.item.name);
  if (isOne && open.length === 0 && good.length > 0 && sum(good) === sold(lines))
    return { joint: { lines, codes: good, plain: [] }, left: [] };
  // A product that no code speaks of is printed as it is, when the codes name their own items.
  const named = open.filter((line) => !line.hasFile || good.some((code) => fits(code, line)));
  const wanted = good.every((code) => named.some((line) => fits(code, line))) ? named : open;
  for (const covered of [wanted, open])
    if (good.length > 0 && sum(good) === sold(covered))
      return {
        joint: { lines: covered, codes: good, plain: covered.filter((line) => !wanted.includes(line)) },
        left: [],
      };

  const left = loose.filter((code) => {
    const homes = (open.length > 0 ? open : lines).filter((line) => fits(code, line));
    const home = homes.find((line) => sum(line.later) < line.item.qty) ?? homes[0];
    // Two items of that design have their codes already: either could be meant.
    if (!home || (open.length === 0 && homes.length > 1)) return true;
    home.later.push(code);
    return false;
  });
  const bare = open.filter(isBare);
  if (bare.length !== 1) return { joint: none, left };
  bare[0]!.later = left;
  return { joint: none, left: [] };
}

/** One item's pieces. */
function settle(line: Line): OrderPieces {
  const { item, codes, later, back, partly } = line;
  const { name, qty, productId } = item;
  const piece = (code: string | null, count: number): WantedPiece => ({ code, productId, name, count });
  const all = back ? [...later, ...codes] : [...codes, ...later];
  if (all.length === 0) return { pieces: [piece(null, qty)], doubt: uncoded(line) };
  const good = all.filter(isRead);
  const newer = later.filter(isRead);
  const replaced = codes.length > 0 && newer.length > 0;
  const sure = replaced ? !back && sum(newer) === qty && newer : timesFor(good, qty);
  // A damaged one beside it was sent again.
  if (sure && (good.length === all.length || sum(sure) <= sum(good)))
    return {
      pieces: sure.map(({ code, times }) => piece(code, times)),
      doubt: partly
        ? `The order's note names only some of the codes for "${name}".`
        : otherDesigns(sure, [line])[0],
    };
  if (good.length < all.length)
    return { pieces: (timesFor(all, qty) ?? all).map(({ code, times }) => piece(code, times)) };

  return {
    pieces: newest(all, sum(all) > qty ? qty : Infinity).map(({ code, times }) => piece(code, times)),
    doubt:
      sum(all) === qty
        ? `"${name}" has codes of its own, and the order's note has others. Does it need them all?`
        : `"${name}" was ordered ${qty === 1 ? 'once' : `${qty} times`}, and its codes ask for ${piecesIn(sum(all))}.`,
  };
}

/** Why a product's own 3D file may be the wrong piece: it shows another buyer's name, or none. */
function uncoded({ item: { name, variations }, hasFile, habit }: Line): string | undefined {
  if (!hasFile) return undefined;
  const [, words = ''] = /personali[sz]ation:\s*(.+)/is.exec(variations) ?? [];
  if (words && !/^not requested/i.test(words))
    return `Your buyer wrote "${words.trim().slice(0, 80)}" for "${name}", and its 3D file doesn't show that. To print the words, make a code of them in Sell personalized > Etsy fields and paste it into the order's note (Edit order).`;
  return habit === 'code'
    ? `"${name}" is usually made from a buyer's code, and this order has none for it. Ask your buyer for it, and paste it into the order's note (Edit order).`
    : undefined;
}

/** Codes for a design that wasn't ordered, where the buyer could pick the one that was. */
function otherDesigns(codes: readonly StandingCode[], lines: readonly Line[]): string[] {
  return codes.flatMap((code) => {
    if (lines.some((line) => fits(code, line))) return [];
    const ordered = lines.find(({ names }) => code.offered.some((design) => isNamed(design, names)));
    return ordered ? [`"${ordered.item.name}" was ordered, but the code is for "${code.design}".`] : [];
  });
}

/** The codes with room for so many pieces: what was written last is likely what the buyer means. */
function newest(codes: readonly StandingCode[], room: number): StandingCode[] {
  return codes
    .toReversed()
    .map((code) => {
      const times = Math.min(code.times, room);
      room -= times;
      return { ...code, times };
    })
    .toReversed();
}

/** The codes with counts that add up to the order's; null when they don't. */
function timesFor(codes: readonly StandingCode[], qty: number): StandingCode[] | null {
  const [first] = codes;
  if (!first) return null;
  if (sum(codes) === qty) return [...codes];
  // An answered mail holds everything twice.
  if (codes.length === qty && codes.every(({ times }) => times === first.times))
    return codes.map((code) => ({ ...code, times: 1 }));
  return codes.length === 1 && first.times === 1 ? [{ ...first, times: qty }] : null;
}
