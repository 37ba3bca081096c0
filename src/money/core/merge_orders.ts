import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import type { Doubt, OrderFile, ShopOrder } from './book.js';
import { isCanceledAndMade, isCanceledByHand, mergeSteps, type Step } from './history.js';
import { mergePrintFiles } from './merge_print_files.js';
import { pickKey } from './match.js';
import { isFinished, isStep, isSummaryLine, type OrderItem, type StockLine } from './orders.js';
import { isReprintOf } from './plate_id.js';
import {
  finishingBasis,
  FINISHING,
  finishingOf,
  isOrderFinished,
  lastPrintOf,
  OUTDATED_FINISHING,
  withoutFinishing,
} from './stock_entries.js';
import { editTimes } from './edits.js';
import { doubtText, fieldOf, FIELD_WORDS } from './other_value.js';
import { AMOUNTS, typedDiscount, type Numbered } from './same_order.js';

/** One order as each of two computers has it. */
type Sides = readonly [ShopOrder, ShopOrder];

const OTHER_FILE =
  'Another computer has printed this order from another file. Compare the pieces with the order before you ship it.';
const MADE = 'This order was canceled on one computer, and made or sent on another.';

export const LOOKS_FAILED =
  'Print watch saw a print of this order fail. Look at the piece before you ship it.';

/**
 * Merges one order as two computers have it. The result is the same in whichever order any number of computers merge:
 * each field takes the value that was typed last, or else the one that tells most, and the order remembers which
 * values were replaced. So no earlier version of the order is needed to compare with. Questions that only the seller
 * can answer are added to `doubts`.
 */
export function mergeOrders(a: Numbered, b: Numbered): ShopOrder {
  const sides: Sides = [asShopOrder(a), asShopOrder(b)];
  const better = (field: string) =>
    compare(worth(field, sides[0]), worth(field, sides[1])) < 0 ? sides[1] : sides[0];
  const names = new Set(sides.flatMap((side) => Object.keys(side) as (keyof ShopOrder)[]));
  const merged = Object.fromEntries(
    [...names].map((name) => [name, better(name)[name]]),
  ) as unknown as ShopOrder;
  Object.assign(merged, mergedDiscount(sides, better('discount'), merged.refunded));
  merged.items = itemsWithLatestProducts(sides, better('items'));
  const { written, doubts } = mergedEdits(sides, better);
  const { status = sides[0].status, history } = mergeSteps(sides[0].history, sides[1].history);
  const byHand = new Set(sides.flatMap((side) => side.byHand ?? []));
  byHand.delete('status');
  if (status === 'cancelled' && isCanceledByHand(history)) byHand.add('status');
  const forgone = sides.flatMap((side) => (side.forgone ? [side.forgone] : []));
  Object.assign(merged, {
    written,
    doubts,
    status,
    history,
    byHand: [...byHand].sort(),
    forgone: forgone.length > 0 ? [...new Set(forgone.flat())].sort() : undefined,
  });

  // If both computers have an entry for the same print, the last one in the list stays. So the list is sorted by how
  // much was used.
  const entries = Object.fromEntries(
    sides
      .flatMap((side) => Object.entries(side.used))
      .sort(([, x], [, y]) => compare(worthOfLines(x), worthOfLines(y))),
  );
  const { file, isOther } = mergePrintFiles(...sides, entries);
  merged.file = file;
  if (isOther) doubts.file ??= OTHER_FILE;
  merged.used = validEntries(merged, entries, sides);
  // My shop stores none of these fields while they are empty. An order that has one would count as changed.
  for (const field of ['doubts', 'written', 'byHand'] as const)
    if (Object.keys(merged[field]!).length === 0) delete merged[field];
  return merged;
}

/**
 * Makes sure that everything that the merge reads has its type. An order may come from a damaged book, or from one of
 * an earlier version that My shop hasn't opened yet. Fields that this version doesn't know stay.
 */
function asShopOrder(order: Numbered): ShopOrder {
  const { items, codes, file, status, used, byHand, doubts, forgone } = fields(order);
  return {
    ...order,
    history: order.history.filter(isRecord),
    items: list(items)
      .map(fields)
      .map((item) => ({ ...item, name: text(item.name), variations: text(item.variations) })),
    codes: list(codes),
    file: isRecord(file) ? { ...file, plates: list(file.plates).filter(isRecord) } : null,
    status: isStep(status) ? status : 'new',
    used: fields(used),
    ...(byHand !== undefined && { byHand: list(byHand) }),
    ...(doubts !== undefined && {
      doubts: Object.fromEntries(Object.entries(fields(doubts)).filter(([, doubt]) => doubt !== null)),
    }),
    ...(forgone !== undefined && { forgone: list(forgone) }),
  } as unknown as ShopOrder;
}

/** Returns the discount. If the seller typed it, a refund that only the other computer knows is added. */
function mergedDiscount(
  sides: Sides,
  best: ShopOrder,
  refunded: number | undefined,
): Pick<ShopOrder, 'discount' | 'discountTyped'> {
  const { discount, discountTyped } = best;
  if (!isTyped(best, 'discount')) return { discount, discountTyped };
  const other = otherThan(best, sides);
  const fromFile = { refunded, discount: isTyped(other, 'discount') ? undefined : other.discount };
  return { discount: typedDiscount(best, fromFile), discountTyped };
}

/** Returns the items of `best`, each with the product that the seller picked last for it, on whichever computer. */
function itemsWithLatestProducts(sides: Sides, best: ShopOrder): OrderItem[] {
  const other = otherThan(best, sides);
  const othersProducts = new Map(other.items.map((item) => [pickKey(item), item.productId]));
  return best.items.map((item) => {
    const keys = [pickKey(item), pickKey(item, true)];
    const linkedAt = (side: ShopOrder) => [
      Math.max(-1, ...keys.flatMap((key) => editTimes(side, key))),
      editTimes(side, 'products').at(-1) ?? -1,
    ];
    const productId = othersProducts.get(pickKey(item));
    return productId !== undefined && compare(linkedAt(other), linkedAt(best)) > 0
      ? { ...item, productId }
      : item;
  });
}

/**
 * Merges the times at which the seller typed each field, and the questions to the seller. If a field was typed on both
 * computers, and neither knew the other's value, the value that is replaced becomes a question.
 */
function mergedEdits(
  sides: Sides,
  better: (field: string) => ShopOrder,
): Required<Pick<ShopOrder, 'written' | 'doubts'>> {
  // If a field was typed again on the same computer, the seller knew which value they replaced, and needn't be asked
  // about it.
  const replacedKnowingly = new Set(
    sides.flatMap((side) =>
      Object.keys(side.written ?? {}).flatMap((field) =>
        editTimes(side, field)
          .slice(0, -1)
          .map((at) => `${field} ${at}`),
      ),
    ),
  );
  const doubts = Object.fromEntries(
    sides
      .flatMap((side) => Object.entries(side.doubts ?? {}))
      .filter(([doubt]) => !replacedKnowingly.has(doubt))
      // A settled question is an empty text. It comes last, so that it replaces the other computer's open one.
      .sort((x, y) => compare(worthOfDoubt(...x), worthOfDoubt(...y))),
  );
  const written: Record<string, number[]> = {};
  for (const field of new Set(
    sides.flatMap((side) => [...Object.keys(side.written ?? {}), ...(side.byHand ?? [])]),
  )) {
    const best = better(field);
    for (const side of sides) {
      const at = editTimes(side, field).at(-1);
      const value = shown(
        field === 'discount' ? (side.discountTyped ?? side.discount) : side[field as keyof ShopOrder],
      );
      if (at === undefined || at === editTimes(best, field).at(-1) || !FIELD_WORDS[field] || !value) continue;
      const doubt = `${field} ${at}`;
      if (!replacedKnowingly.has(doubt)) doubts[doubt] ??= { otherValue: value };
    }
    const times = new Set(sides.flatMap((side) => editTimes(side, field)));
    const withoutDoubts = [...times]
      .filter((at) => doubts[`${field} ${at}`] === undefined)
      .sort((x, y) => x - y);
    if (withoutDoubts.some((at) => at > 0)) written[field] = withoutDoubts;
  }
  return { written, doubts };
}

/** Returns the questions about an order that only the seller can answer. */
export function doubtsOf(order: {
  doubts?: ShopOrder['doubts'];
  history: readonly Step[];
  file?: OrderFile | null;
}): string[] {
  const printed = (order.file?.plates ?? []).filter(({ state }) => state === 'printed').map(lastPrintOf);
  const doubts = Object.entries(order.doubts ?? {}).flatMap(([key, doubt]) => {
    const isReprinted =
      doubt === LOOKS_FAILED && !printed.some((print) => key.startsWith(printWatchKey(print)));
    // If both computers typed the same value, there's nothing to ask.
    const isSameValue = typeof doubt === 'object' && doubt.otherValue === shown(fields(order)[fieldOf(key)]);
    return doubt && !isReprinted && !isSameValue ? [doubtText(key, doubt)] : [];
  });
  return [...new Set([...(isCanceledAndMade(order.history) ? [MADE] : []), ...doubts])];
}

const printWatchKey = (print: string) => `print ${print} `;

/**
 * Returns the order after Print watch has looked at a print that another computer had started. If the print seems to
 * have failed, the seller is asked about it. If it looks good again, that question is settled.
 */
export function withPrintWatchResult(
  order: ShopOrder,
  print: string,
  failed: boolean,
  now: number,
): ShopOrder {
  const open = Object.entries(order.doubts ?? {}).filter(
    ([key, doubt]) => doubt && key.startsWith(printWatchKey(print)),
  );
  if (open.length > 0 === failed) return order;
  const changes = failed ? [[printWatchKey(print) + now, LOOKS_FAILED]] : open.map(([key]) => [key, '']);
  return { ...order, doubts: { ...order.doubts, ...Object.fromEntries(changes) } };
}

/**
 * Returns the entries of both computers that are valid for the merged order. The entry for finishing stays as it is if
 * one of them finished the order with the same items and prints. Otherwise My shop works it out again.
 */
function validEntries(merged: ShopOrder, entries: ShopOrder['used'], sides: Sides): ShopOrder['used'] {
  const isValid = (cause: string) =>
    // The seller said that this plate was printed, but then wanted it printed again.
    !merged.file?.plates.some(({ id }) => isReprintOf(id, cause));
  const entriesOfPrints = Object.entries(withoutFinishing({ used: entries }).used);
  const used = Object.fromEntries(entriesOfPrints.filter(([cause]) => isValid(cause)));
  const order = { ...merged, used };
  if (!isOrderFinished(order)) return used;
  const isSame = (side: ShopOrder) =>
    side.used[FINISHING] !== undefined && finishingBasis(side) === finishingBasis(order);
  const worthOfFinishing = (side: ShopOrder) => [Number(isSame(side)), ...worthOfLines(finishingOf(side)!)];
  const [best] = sides
    .filter((side) => isOrderFinished(side) && finishingOf(side))
    .toSorted((x, y) => compare(worthOfFinishing(y), worthOfFinishing(x)));
  return best ? { ...used, [isSame(best) ? FINISHING : OUTDATED_FINISHING]: finishingOf(best)! } : used;
}

/** What a value is worth when two are compared. The first part that differs decides. */
type Worth = readonly (number | string)[];

/** Returns a positive number if the first is worth more, like a sort function. */
function compare(a: Worth, b: Worth): number {
  const i = a.findIndex((part, place) => part !== b[place]);
  return i < 0 ? 0 : a[i]! > b[i]! ? 1 : -1;
}

/** Ranks the value that a field has on one computer. The one typed last wins, or else the one that tells more. */
function worth(field: string, order: ShopOrder): Worth {
  const value = order[field as keyof ShopOrder];
  const typedAt = (name: string) => editTimes(order, name).at(-1) ?? -1;
  const ranks = (): Worth => {
    // A refund may have been taken off any of the amounts. So all that weren't typed have to come from the same
    // computer.
    if ((AMOUNTS as readonly string[]).includes(field))
      return [
        typedAt(field),
        // Of two discounts typed at the same time, the one that includes more of the refund wins.
        field === 'discount' && isTyped(order, field) ? refundInDiscount(order) : -1,
        Number(typeof order.processingActual === 'number'),
        order.refunded ?? -1,
        order.processingActual ?? -1,
        Number(value ?? -1),
      ];
    const { id, added, shippedOn, source, items, status, codes } = order;
    switch (field) {
      // Ids of orders only have to be the same everywhere, so the smaller number wins.
      case 'id':
        return [-parseInt(id.slice(2), 16)];
      case 'added':
        return [-(added || Infinity)];
      case 'shippedOn':
        return [shippedOn ? -Date.parse(shippedOn) : -Infinity];
      case 'source':
        return [typedAt(field), Number(source !== 'manual')];
      case 'items':
        return [
          typedAt(field),
          Number(!items.every(({ name }) => isSummaryLine(name))),
          items.length,
          items.reduce((sum, { canceled = 0 }) => sum + canceled, 0),
          typedAt('products'),
          // The products of a finished order win, because it has already used stock for them.
          Number(isFinished(status)),
          items.filter(({ productId }) => productId).length,
        ];
      case 'codes':
        return [typedAt('note'), typedAt('items'), codes.length];
      default:
        return [typedAt(field), isBlank(value) ? 0 : 1, text(value).length];
    }
  };
  return [...ranks(), canonical((value ?? null) as Json)];
}

const refundInDiscount = ({ refunded = 0, discount, discountTyped = discount }: ShopOrder): number =>
  refunded - (discount - discountTyped);

const worthOfLines = (lines: readonly StockLine[]): Worth => [
  lines.reduce((sum, { amount }) => sum + amount, 0),
  canonical(lines as unknown as Json),
];

const worthOfDoubt = (key: string, doubt: Doubt): Worth => [
  -doubtText(key, doubt).length,
  doubtText(key, doubt),
];

const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0);

/** Returns a field's value as a question shows it to the seller. */
function shown(value: unknown): string {
  if (Array.isArray(value))
    return value.map((item) => `${Number(fields(item).qty) || 1} x ${text(fields(item).name)}`).join(', ');
  return typeof value === 'number' ? value.toFixed(2) : text(value);
}

const otherThan = (best: ShopOrder, sides: Sides): ShopOrder => sides.find((side) => side !== best) ?? best;

const isTyped = (order: ShopOrder, field: string): boolean => editTimes(order, field).length > 0;
