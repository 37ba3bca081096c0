import { fields, list, text } from '../../base/core/read.js';
import type { Fields, Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import type { OrderFile, Plate, ShopOrder } from './book.js';
import type { OrderForm } from './channels.js';
import { isCanceledAndMade, isCanceledByHand, joinedSteps, type Step } from './history.js';
import { joinedFile } from './joined_file.js';
import { pickOf } from './match.js';
import { isFinished, isStep, isSummaryLine, type StockLine } from './orders.js';
import { isAgain } from './plate_id.js';
import { basisOf, entriesOf, FINISHING, isDone, printOf } from './used.js';
import { timesOf } from './written.js';
import { AMOUNTS, typedDiscount, type Amounts, type Numbered } from './same_order.js';

/** An order as one of two computers has it. */
type Side = Numbered & Fields;

/**
 * How the owner calls what they may have written on both computers; what has none gives way to what was written later, without
 * a word.
 */
const NAMES: Record<string, string> = {
  items: 'items',
  note: 'note',
  date: 'date',
  buyer: 'buyer',
  tracking: 'tracking number',
  shipping: 'shipping',
  tax: 'sales tax',
  discount: 'discount',
  feesOverride: 'fees',
  source: '',
  ref: '',
  offsite: '',
} satisfies Record<keyof Omit<OrderForm, 'id' | 'settled'>, string>;

const OTHER_FILE =
  'Another computer has printed this order from another file. Compare the pieces with the order before you ship it.';
const MADE = 'This order was canceled on one computer, and made or sent on another.';

export const LOOKS_FAILED =
  'Print watch saw a print of this order fail. Look at the piece before you ship it.';

/**
 * One order of what two computers have of it. Whatever is put together, and in whichever order, comes out the same: each part
 * keeps what somebody did last, or what tells most, and knows what that took the place of. So nothing has to be remembered of
 * how the order was before. What only the owner can decide is left on it as a doubt.
 */
export function joined<O extends Numbered>(a: O, b: O): O {
  const sides = [a, b] as unknown as [Side, Side];
  const better = (field: string) =>
    compare(worth(field, sides[0]), worth(field, sides[1])) < 0 ? sides[1] : sides[0];
  const one: Fields = {};
  for (const field of new Set([...Object.keys(a), ...Object.keys(b)])) one[field] = better(field)[field];

  const typist = better('discount');
  if (isTyped(typist, 'discount')) {
    const other = sides[0] === typist ? sides[1] : sides[0];
    const told = {
      refunded: one.refunded,
      discount: isTyped(other, 'discount') ? undefined : other.discount,
    };
    one.discount = typedDiscount(typist as Amounts, told);
  }
  one.discountTyped = typist.discountTyped;

  one.items = linkedAsIn(sides, better('items'));
  Object.assign(one, joinedWriting(sides, better));
  const { status = sides[0].status, history } = joinedSteps(
    ...(sides.map(({ history }) => list(history)) as [Step[], Step[]]),
  );
  Object.assign(one, { status, history });
  const byHand = new Set(sides.flatMap(({ byHand: fields }) => list(fields).map(text)));
  byHand.delete('status');
  if (status === 'cancelled' && isCanceledByHand(history)) byHand.add('status');
  one.byHand = [...byHand].sort();

  const used = Object.fromEntries(
    sides
      .flatMap((side) => Object.entries(entriesOf(side)))
      .sort(([, x], [, y]) => compare(worthOfLines(x), worthOfLines(y))),
  );
  const { file, isOther } = joinedFile(...sides, used);
  one.file = file;
  if (isOther) (one.doubts as Fields).file ??= OTHER_FILE;
  const forgone = sides.flatMap((side) => (side.forgone ? [list(side.forgone).map(text)] : []));
  one.forgone = forgone.length > 0 ? [...new Set(forgone.flat())].sort() : undefined;
  one.used = usedAs(one, used, sides);
  // As My shop writes it: without what is empty.
  for (const field of ['doubts', 'written', 'byHand'])
    if (Object.keys(one[field] as object).length === 0) delete one[field];
  return one as unknown as O;
}

/** The items, each with the product that the seller gave it last: they may have done so where the items were others. */
function linkedAsIn(sides: readonly Side[], best: Side): unknown {
  const other = sides.find((side) => side !== best) ?? best;
  const picksOf = ({ name, variations }: Fields) =>
    [false, true].map((isNone) => pickOf({ name: text(name), variations: text(variations) }, isNone));
  const products = new Map(
    list(other.items)
      .map(fields)
      .map((item) => [picksOf(item)[0], item.productId]),
  );
  return list(best.items)
    .map(fields)
    .map((item) => {
      const picks = picksOf(item);
      const linkedAt = (side: Side) => [
        Math.max(-1, ...picks.flatMap((pick) => timesOf(side, pick))),
        timesOf(side, 'products').at(-1) ?? -1,
      ];
      const isOthers = products.has(picks[0]) && compare(linkedAt(other), linkedAt(best)) > 0;
      return isOthers ? { ...item, productId: products.get(picks[0]) } : item;
    });
}

/** When both wrote what, and what of it the other one took the place of without knowing it. */
function joinedWriting(
  sides: readonly Side[],
  better: (field: string) => Side,
): { written: Fields; doubts: Fields } {
  const known = new Set(
    sides.flatMap((side) =>
      Object.keys(fields(side.written)).flatMap((field) =>
        timesOf(side, field)
          .slice(0, -1)
          .map((at) => `${field} ${at}`),
      ),
    ),
  );
  const doubts: Fields = Object.fromEntries(
    sides
      .flatMap((side) => Object.entries(fields(side.doubts)))
      .filter(([doubt]) => !known.has(doubt))
      // One that the owner has settled is empty.
      .sort(([, x], [, y]) => text(y).length - text(x).length || (text(x) < text(y) ? -1 : 1)),
  );
  const written: Fields = {};
  for (const field of new Set(
    sides.flatMap((side) => [...Object.keys(fields(side.written)), ...list(side.byHand).map(text)]),
  )) {
    const best = better(field);
    for (const side of sides) {
      const at = timesOf(side, field).at(-1);
      const goes = shown(field === 'discount' ? (side.discountTyped ?? side.discount) : side[field]);
      if (at === undefined || at === timesOf(best, field).at(-1) || !NAMES[field] || !goes) continue;
      const doubt = `${field} ${at}`;
      if (!known.has(doubt)) doubts[doubt] ??= otherHad(field, goes);
    }
    const times = new Set(sides.flatMap((side) => timesOf(side, field)));
    const left = [...times].filter((at) => doubts[`${field} ${at}`] === undefined).sort((x, y) => x - y);
    if (left.some((at) => at > 0)) written[field] = left;
  }
  return { written, doubts };
}

const otherHad = (field: string, value: string): string =>
  `Another computer had the ${NAMES[field]} "${value}".`;

/** What the owner has still to decide about an order. What both computers wrote alike isn't asked. */
export function doubtsOf(order: {
  doubts?: Readonly<Record<string, string>>;
  history: readonly Step[];
  file?: OrderFile | null;
}): string[] {
  const alike = Object.keys(NAMES).map((field) => otherHad(field, shown(fields(order)[field])));
  const printed = (order.file?.plates ?? []).filter(({ state }) => state === 'printed').map(printOf);
  const doubts = Object.entries(order.doubts ?? {}).flatMap(([key, doubt]) => {
    const isOver = doubt === LOOKS_FAILED && !printed.some((print) => key.startsWith(lookAt(print)));
    return doubt && !isOver && !alike.includes(doubt) ? [doubt] : [];
  });
  return [...new Set([...(isCanceledAndMade(order.history) ? [MADE] : []), ...doubts])];
}

const lookAt = (print: string) => `print ${print} `;

/** The order with what one computer's Print watch saw of a print that another one has sent. */
export function withLook(order: ShopOrder, print: string, failed: boolean, now: number): ShopOrder {
  const open = Object.entries(order.doubts ?? {}).filter(
    ([key, doubt]) => doubt && key.startsWith(lookAt(print)),
  );
  if (open.length > 0 === failed) return order;
  const news = failed ? [[lookAt(print) + now, LOOKS_FAILED]] : open.map(([key]) => [key, '']);
  return { ...order, doubts: { ...order.doubts, ...Object.fromEntries(news) } };
}

/**
 * The entries of both computers that hold for the order as it is now. What finishing it took stands where one of them has
 * finished the same; else My shop works it out.
 */
function usedAs(one: Fields, both: Fields, sides: readonly Side[]): Fields {
  const plates = list(fields(one.file).plates) as Plate[];
  // The seller took back that such a plate was printed.
  const isOver = (cause: string) => cause === FINISHING || plates.some(({ id }) => isAgain(id, cause));
  const used = Object.fromEntries(Object.entries(both).filter(([cause]) => !isOver(cause)));
  const order = { ...one, used };
  const [finishing] = sides
    .filter((side) => isDone(side) && FINISHING in entriesOf(side) && basisOf(side) === basisOf(order))
    .map((side) => entriesOf(side)[FINISHING]!)
    .toSorted((x, y) => compare(worthOfLines(y), worthOfLines(x)));
  return isDone(order) && finishing ? { ...used, [FINISHING]: finishing } : used;
}

type Worth = readonly (number | string)[];

/** Above zero where the first is worth more. */
function compare(a: Worth, b: Worth): number {
  const i = a.findIndex((part, place) => part !== b[place]);
  return i < 0 ? 0 : a[i]! > b[i]! ? 1 : -1;
}

/** Of two values the one that was typed last is worth more, or else the one that tells more. */
function worth(field: string, order: Side): Worth {
  const value = order[field];
  const typed = (name: string) => timesOf(order, name).at(-1) ?? -1;
  const telling = (): Worth => {
    // They belong together: a refund may come off any of them.
    if ((AMOUNTS as readonly string[]).includes(field))
      return [
        typed(field),
        // A refund that was known when the discount was typed is in it.
        field === 'discount' && isTyped(order, field) ? refundIn(order) : -1,
        Number(typeof order.processingActual === 'number'),
        Number(order.refunded ?? -1),
        Number(order.processingActual ?? -1),
        Number(value ?? -1),
      ];
    const items = list(order.items).map(fields);
    switch (field) {
      // The first that knew of it.
      case 'id':
        return [-parseInt(text(value).slice(2), 16)];
      case 'added':
        return [-(Number(value) || Infinity)];
      case 'shippedOn':
        return [value ? -Date.parse(text(value)) : -Infinity];
      case 'source':
        return [typed(field), Number(value !== 'manual')];
      case 'items':
        return [
          typed(field),
          Number(!items.every(({ name }) => isSummaryLine(text(name)))),
          items.length,
          items.reduce((sum, { canceled }) => sum + (Number(canceled) || 0), 0),
          typed('products'),
          // What is finished stays what it was made of.
          Number(isStep(order.status) && isFinished(order.status)),
          items.filter(({ productId }) => productId).length,
        ];
      case 'codes':
        return [typed('note'), typed('items'), list(value).length];
      default:
        return [typed(field), isBlank(value) ? 0 : 1, text(value).length];
    }
  };
  return [...telling(), canonical((value ?? null) as Json)];
}

const refundIn = ({ refunded, discount, discountTyped }: Side): number =>
  (Number(refunded) || 0) - (Number(discount) - Number(discountTyped ?? discount));

const worthOfLines = (lines: readonly StockLine[]): Worth => [
  lines.reduce((sum, { amount }) => sum + amount, 0),
  canonical(lines as unknown as Json),
];

const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0);

/** As the owner reads it. */
function shown(value: unknown): string {
  if (Array.isArray(value))
    return value.map((item) => `${Number(fields(item).qty) || 1} x ${text(fields(item).name)}`).join(', ');
  return typeof value === 'number' ? value.toFixed(2) : text(value);
}

const isTyped = (order: Side, field: string): boolean => timesOf(order, field).length > 0;
