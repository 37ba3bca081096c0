import type { StandingCode } from '../../personalize/core/order_row.js';
import {
  fits,
  giveOut,
  isBare,
  isNamed,
  isRead,
  sold,
  sum,
  type Habit,
  type Joint,
  type Line,
} from './note_codes.js';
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
  const lines = order.items.map((item): Line => {
    const product = products.find(({ id }) => id === item.productId);
    return {
      item,
      names: `${item.name} ${item.variations} ${product?.name ?? ''}`,
      hasFile: Boolean(product?.model),
      habit: habitOf(item.productId),
      codes: read(item.variations),
      later: [],
      isBack: false,
      isPartly: false,
    };
  });
  const { joint, left } = giveOut(lines, read(order.note));
  const waiting = left.length > 0 ? lines.filter(isBare) : [];
  const own = lines.filter((line) => !joint?.lines.includes(line) && !waiting.includes(line));

  const parts = own.map(piecesOfLine);
  if (joint) parts.push(piecesOfJoint(joint));
  if (left.length > 0) parts.push(piecesOfLeft(left, sold(waiting), sold(lines)));
  const lacking = parts.find(({ missing }) => missing);
  if (lacking) return lacking;

  const doubts = parts.flatMap(({ doubt }) => doubt || []);
  if (order.refunded && sold(lines) > 1)
    doubts.push(
      "Part of the money went back to your buyer. If a piece was canceled, leave it out: the order's page at the marketplace says which.",
    );
  return {
    pieces: parts.flatMap(({ pieces }) => pieces),
    ...(doubts.length > 0 && { doubt: doubts.join(' ') }),
  };
}

const piecesIn = (count: number): string => `${count} piece${count === 1 ? '' : 's'}`;

/** The pieces of an item that has its codes, or needs none. */
function piecesOfLine(line: Line): OrderPieces {
  const { item, codes, later, isBack, isPartly } = line;
  const { name, qty, productId } = item;
  const piece = (code: string | null, count: number): WantedPiece => ({ code, productId, name, count });
  const asked = (some: readonly StandingCode[]) => some.map(({ code, times }) => piece(code, times));
  // What was written last comes last.
  const all = isBack ? [...later, ...codes] : [...codes, ...later];
  if (all.length === 0) return { pieces: [piece(null, qty)], doubt: uncoded(line) };

  const good = all.filter(isRead);
  const newer = later.filter(isRead);
  const isReplaced = codes.length > 0 && newer.length > 0;
  const sure = isReplaced ? !isBack && sum(newer) === qty && newer : timesFor(good, qty);
  // A damaged one beside it was sent again.
  if (sure && (good.length === all.length || sum(sure) <= sum(good))) {
    const some = `The order's note names only some of the codes for "${name}".`;
    return { pieces: asked(sure), doubt: isPartly ? some : otherDesigns(sure, [line])[0] };
  }
  // The damaged one has to be asked for.
  if (good.length < all.length) return { pieces: asked(timesFor(all, qty) ?? all) };

  const total = sum(all);
  return {
    pieces: asked(newest(all, total > qty ? qty : Infinity)),
    doubt:
      total === qty
        ? `"${name}" has codes of its own, and the order's note has others. Does it need them all?`
        : `"${name}" was ordered ${qty === 1 ? 'once' : `${qty} times`}, and its codes ask for ${piecesIn(total)}.`,
  };
}

function piecesOfJoint({ lines, codes, plain }: Joint): OrderPieces {
  // What nothing but its habit speaks for is likely printed as always.
  const isUsual = lines.length === 1 && plain.length > 0;
  const coded = codes.map((one): WantedPiece => {
    const { item } = lines.find((line) => fits(one, line)) ?? lines[0]!;
    return { code: one.code, productId: item.productId, name: item.name, count: isUsual ? 0 : one.times };
  });
  const asItIs = plain.map(({ item: { productId, name, qty } }): WantedPiece => ({
    code: null,
    productId,
    name,
    count: isUsual ? qty : 0,
  }));
  const questions = plain.map(
    ({ item }) => `No code names "${item.name}". Is it made from one of them, or printed as it is?`,
  );
  return {
    pieces: [...coded, ...asItIs],
    doubt: [...questions, ...otherDesigns(codes, lines)].join(' '),
  };
}

/** The pieces of codes that could be for several items, of which so many `need` one. */
function piecesOfLeft(codes: readonly StandingCode[], need: number, ordered: number): OrderPieces {
  if (sum(codes) < need)
    return {
      pieces: [],
      missing: `${piecesIn(need)} of this order need a buyer's code, and the codes in the note are for ${sum(codes)}. Ask your buyer for the others, and paste them into the order's note (Edit order).`,
    };
  return {
    pieces: newest(codes, need || Infinity).map(({ code, design, times }) => ({
      code,
      productId: null,
      name: design || code,
      count: times,
    })),
    doubt: `The codes in the note don't say which items they are for. ${piecesIn(ordered)} ${ordered === 1 ? 'was' : 'were'} ordered.`,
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
