import { r2 } from './moneycalc.js';
import { isFinished, isStep, isSummaryLine } from './orders.js';

/** What tells one order from another, whatever the book it stands in calls it. */
export interface Numbered {
  id: string;
  source: string;
  ref: string;
  history: readonly unknown[];
}

type Amounts = { readonly [A in (typeof AMOUNTS)[number]]?: unknown };

/** What two books may know differently of one order. */
interface Known extends Numbered, Amounts {
  status?: unknown;
  items?: unknown;
  codes?: unknown;
  taken?: unknown;
  byHand?: unknown;
}

/** They belong together: a refund may come off any of them. */
export const AMOUNTS = ['shipping', 'tax', 'discount', 'giftWrap', 'processingActual', 'refunded'] as const;
/** A marketplace's orders only ever go this way. */
const WAY: readonly unknown[] = ['new', 'shipped', 'cancelled'];

/** The number of a sale that was typed without saying where it was sold. Perhaps a marketplace has it too. */
export const typedNumber = ({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string =>
  source === 'manual' ? ref.trim().replace(/^#\s*/, '') : '';

/** The marketplace and its order number, however that was typed: "#8001" is 8001. Empty: nobody but this book knows it. */
export function numberOf({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string {
  const number = ref.trim().replace(/^#\s*/, '');
  return number && source !== 'manual' ? `${source}:${number}` : '';
}

/**
 * The refill that tells what a removed order had printed. One that an orders file brings back has been `added` anew: what
 * the first one took stays gone beside it.
 */
export const removedAs = ({ id, added }: { id?: unknown; added?: unknown }): string => `${id} ${added}`;

/**
 * One order that two books took in, each by itself: as the book that led it further knows it, with what only the other
 * one's orders file told. Where nothing speaks for either, the one with the smaller id is right, else `b`.
 */
export function joined<O extends Numbered>(a: O, b: O): O {
  const [first, second] = (a.id < b.id ? [a, b] : [b, a]) as [O & Known, O & Known];
  const [further, other] = isFurther(second, first) ? [second, first] : [first, second];
  const blank = (value: unknown) => value === undefined || value === null || value === '';
  const filled = Object.entries(other).filter(([field]) => blank(further[field as keyof O]));
  const paid = knowsMore(other, further) ? other : further;
  const typed = [other, further].flatMap((order) =>
    valuesOf(
      order,
      Array.isArray(order.byHand) ? order.byHand.filter((field) => !STEPS.includes(field)) : [],
    ),
  );
  const whole = {
    ...further,
    ...Object.fromEntries([...filled, ...valuesOf(paid, AMOUNTS), ...typed]),
    id: first.id,
  };
  const typist = [further, other].find((order) => isTyped(order, 'discount'));
  if (typist) whole.discount = typedDiscount(typist, paid);
  const noted = [further, other].find((order) => isTyped(order, 'note'));
  if (noted) whole.codes = noted.codes;
  return withItemsOf(whole, other);
}

/** The order with the other one's items, and what they took from stock, where it has none worth the name. */
export function withItemsOf<O extends object>(order: O, other: O): O {
  const [one, two] = [order, other] as Known[] as [Known, Known];
  if (lines(one.taken).length > 0) return order;
  const used = lines(two.taken).length > 0 && isStep(one.status) && isFinished(one.status);
  if (!used && worth(one) >= worth(two)) return order;
  return { ...order, items: two.items, codes: two.codes, taken: used ? two.taken : [] };
}

/** What the items' steps decide, not a typed field. */
const STEPS: readonly unknown[] = ['items', 'status'];

const lines = (value: unknown): { name?: unknown }[] => (Array.isArray(value) ? (value as object[]) : []);

/** The seller's own items are better than a file's, and those are better than none. */
function worth({ items, byHand }: Known): number {
  if (lines(items).every(({ name }) => isSummaryLine(String(name)))) return 0;
  return Array.isArray(byHand) && byHand.includes('items') ? 2 : 1;
}

const valuesOf = (order: object, names: readonly unknown[]) =>
  Object.entries(order).filter(([name]) => names.includes(name));

function isFurther(a: Known, b: Known): boolean {
  if (a.history.length !== b.history.length) return a.history.length > b.history.length;
  return WAY.includes(b.status) && WAY.indexOf(a.status) > WAY.indexOf(b.status);
}

const isTyped = ({ byHand }: Known, field: string) => Array.isArray(byHand) && byHand.includes(field);

/** Whether an order's file told its real fee, or a refund, that the other one's didn't. */
export function knowsMore(a: Amounts, b: Amounts): boolean {
  const fee = ({ processingActual }: Amounts) => typeof processingActual === 'number';
  if (fee(a) !== fee(b)) return fee(a);
  const by = (amount: 'refunded' | 'discount' | 'shipping') =>
    (Number(a[amount]) || 0) - (Number(b[amount]) || 0);
  // Older books don't say what was refunded, but it came off the items. Else less shipping is a column that a file lacked.
  const known = typeof a.refunded === 'number' && typeof b.refunded === 'number';
  return ((known && by('refunded')) || by('discount') || by('shipping')) > 0;
}

/** A discount that the seller typed, with what a file says was refunded since. */
export function typedDiscount(typed: Amounts, told: Amounts): number {
  const [discount, back] = [Number(typed.discount) || 0, Number(told.refunded) || 0];
  const more = back - (Number(typed.refunded) || 0);
  // It may have been typed because of that refund.
  const isIn = typed.refunded === undefined ? discount >= back : discount === back;
  return more <= 0 || isIn || discount === told.discount ? discount : r2(discount + more);
}
