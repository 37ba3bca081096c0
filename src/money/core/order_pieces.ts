import type { StandingCode } from '../../personalize/core/order_row.js';
import { codesOf, giveOut, isNamed, isRead, isSame, sum, type Habit, type Line } from './note_codes.js';
import { refundForPieces, type OrderItem } from './orders.js';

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

/** What the orders tell of each product. The note of an order with several items doesn't say whose its codes are. */
export function habits(
  orders: readonly { items: readonly OrderItem[]; codes: readonly string[] }[],
): (productId: string | null) => Habit {
  const coded = new Map<string, number>();
  for (const { items, codes } of orders)
    for (const { productId, codes: own } of items)
      if (productId && (items.length === 1 || own.length > 0))
        coded.set(productId, (coded.get(productId) ?? 0) + (codes.length > 0 ? 1 : -1));
  return (productId) => {
    const more = coded.get(productId ?? '');
    // The order whose code was forgotten is counted too, and must not outweigh the one before it.
    return more === undefined ? null : more >= 0 ? 'code' : 'file';
  };
}

/**
 * Decides what is printed for an order. It is sure only where the order leaves no choice; everything else is a doubt
 * with the likely pieces, as a wrong name costs more than a question. Counts that add up prove nothing about whose a
 * code in the note is.
 */
export function piecesOf(
  order: Order,
  products: readonly { id: string; name: string; model: string | null }[],
  read: (text: string) => StandingCode[],
  habitOf: (productId: string | null) => Habit = () => null,
): OrderPieces {
  const lines = order.items.map((item): Line => {
    const product = products.find(({ id }) => id === item.productId);
    const [, words = ''] = /personali[sz]ation:\s*(?!\s|not requested)(.+)/is.exec(item.variations) ?? [];
    return {
      item,
      names: `${item.name} ${item.variations} ${product?.name ?? ''}`,
      hasFile: Boolean(product?.model),
      habit: habitOf(item.productId),
      words,
      own: read(item.variations),
      later: [],
    };
  });
  const noted = read(order.note);
  // Without a file, an item that nobody takes for personalized only lacks that file, and making it says so.
  const bare = lines.filter((line) => !line.hasFile && line.own.length === 0);
  const lacking = noted.length > 0 ? bare : bare.filter((line) => isUsuallyCoded(line, lines));
  if (lacking.length > sum(noted)) {
    const names = lacking.map(({ item }) => `"${item.name}"`).join(', ');
    const why = "there is no 3D file to print, and the order has too few buyer's codes";
    return { pieces: [], missing: `${names} can't be made yet: ${why}. ${ASK_BUYER}` };
  }

  const left = giveOut(lines, noted);
  const doubts = [
    noted.length > 0 && lines.length > 1 && "The codes in the note don't say which items they are for.",
    left.length > 0 && 'A code in the note fits nothing that was ordered.',
    ...lines.flatMap((line) => (codesOf(line).length > 0 ? doubtsOfCodes(line) : uncoded(line, lines))),
    refundForPieces(order) > 0 &&
      "Part of the money went back to your buyer. If a piece was canceled, leave it out: the order's page at the marketplace says which.",
  ].filter(Boolean);
  const productId = order.items[0]?.productId ?? null;
  const pieces = [
    ...lines.flatMap(likelyPieces),
    ...left.map(({ code, design }) => ({ code, productId, name: design || code, count: 0 })),
  ];
  return doubts.length > 0
    ? { pieces, doubt: [...new Set(doubts)].join(' ') }
    : { pieces: pieces.filter(({ count }) => count > 0) };
}

const ASK_BUYER = "Ask your buyer for what is missing, and paste it into the order's note (Edit order).";

/** All that the item could be printed as. What was written last is likely what the buyer means. */
function likelyPieces(line: Line): WantedPiece[] {
  const { item, own, later, hasFile } = line;
  const { name, qty, productId } = item;
  const piece = (code: string | null, count: number): WantedPiece => ({ code, productId, name, count });
  const all = [...own.filter((code) => !later.some((one) => isSame(one, code))), ...later];
  if (all.length === 0) return [piece(null, qty)];
  const asItIs = hasFile && own.length === 0 ? [piece(null, 0)] : [];
  if (all.length === 1) return [piece(all[0]!.code, qty), ...asItIs];

  // A damaged code that another one follows was sent again.
  const isKept = (code: StandingCode) => Number(isRead(code) || code === all.at(-1));
  const meant = later.every(isRead) && sum(later) === qty ? later : all;
  const newest = meant.toReversed().toSorted((a, b) => isKept(b) - isKept(a));
  // Each name once, before one is taken again: it may only have been pasted twice.
  const again = newest.flatMap((code) => Array<StandingCode>(code.times - 1).fill(code));
  const chosen = all.some(isRead) ? [...newest, ...again].slice(0, qty) : all;
  return [...all.map((code) => piece(code.code, chosen.filter((one) => one === code).length)), ...asItIs];
}

/** Why the item's codes don't settle its pieces. */
function doubtsOfCodes({ item: { name, qty }, names, own, later }: Line): string[] {
  // Nothing to choose from: making them says why each can't be read.
  if (!own.some(isRead) && !later.some(isRead)) return [];
  const said = later.length > 0 ? later : own;
  const doubts = said
    .filter((code) => !isNamed(code.design, names) && code.offered.some((one) => isNamed(one, names)))
    .map(({ design }) => `"${name}" was ordered, but the code is for "${design}".`);
  // The only piece has one new code, however often that was pasted.
  if (qty === 1 && said.find(isRead) === said.at(-1)) return doubts;
  if (own.length > 0 && later.length > 0)
    return [`"${name}" has codes of its own, and the order's note has more. Which ones count?`, ...doubts];
  const total = sum(said);
  if (total === qty) return doubts;
  const ordered = qty === 1 ? 'once' : `${qty} times`;
  return [
    `"${name}" was ordered ${ordered}, and its codes ask for ${total} piece${total === 1 ? '' : 's'}.`,
    ...doubts,
  ];
}

/** Why a product's own 3D file may be the wrong piece: it shows another buyer's name, or none. */
function uncoded(line: Line, lines: readonly Line[]): string[] {
  const { item, words, hasFile } = line;
  if (words && hasFile)
    return [
      `Your buyer wrote "${words.trim().slice(0, 80)}" for "${item.name}", and its 3D file doesn't show that. To print the words, make a code of them in Sell personalized > Etsy fields and paste it into the order's note (Edit order).`,
    ];
  return isUsuallyCoded(line, lines)
    ? [`"${item.name}" is usually made from a buyer's code, and this order has none for it. ${ASK_BUYER}`]
    : [];
}

/** Earlier orders say so, or else the codes of this order's other items, whose offer has such a design. */
function isUsuallyCoded({ habit, names }: Line, lines: readonly Line[]): boolean {
  const offered = lines.flatMap(codesOf).flatMap((code) => code.offered);
  return habit ? habit === 'code' : offered.some((design) => isNamed(design, names));
}
