import { PlainError } from '../../base/core/plain_error.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { CodeReader } from '../../personalize/back/api.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { withEdits } from '../core/edits.js';
import { pickKey, productMatcher } from '../core/match.js';
import { r2 } from '../core/moneycalc.js';
import type { OrderItem } from '../core/orders.js';
import { CORRECTABLE, numberOf, removedCodeKey } from '../core/same_order.js';
import { stockUsedBy } from '../core/stock_entries.js';
import { withCodes } from './order_codes.js';
import { atStep, changeOrder, newOrderId, withDoubtsSettled, withRestored } from './orders.js';
import { CAP, cleanItem, cleanOrder } from './records.js';
import { day } from './values.js';

/** Fields of the order form that are taken as they were typed. */
const TYPED = [
  'source',
  'ref',
  'buyer',
  'shipping',
  'tax',
  'discount',
  'offsite',
  'note',
  'tracking',
] as const;
const FORM_FIELDS = [...TYPED, 'date', 'items', 'feesOverride'] as const;
type FormField = (typeof FORM_FIELDS)[number];

/** Returns the book with an order as the seller typed it, and the order's id. */
export function savedOrder(
  before: ShopBook,
  form: Fields,
  codesIn: CodeReader,
  now: number,
): { book: ShopBook; id: string } {
  const current = before.orders.find(({ id }) => id === form.id);
  // If the seller types a marketplace's order again after removing it, the removed one is restored, because it knows
  // what its prints have used.
  const number = current ? '' : numberOf({ source: text(form.source), ref: text(form.ref) });
  const book = number ? withRestored(before, (order) => numberOf(order) === number, now) : before;
  const old = current ?? book.orders[before.orders.length];
  if (!old && book.orders.length >= CAP.orders)
    throw new PlainError(`Your shop book holds ${CAP.orders} orders.`);
  const typed = withCodes(withForm(book, form, old, now), codesIn, old);
  checkOrder(book, typed, old);
  const marked = withTypedMarked(typed, form, old, now);
  const order = form.settled === true ? withDoubtsSettled(marked, now) : marked;
  if (old) return { id: old.id, book: changeOrder(book, old, current ? order : atStep(order, 'new', now)) };
  const id = newOrderId(order, new Set([...book.orders, ...book.removed].map((other) => other.id)));
  return { id, book: { ...book, orders: [...book.orders, { ...order, id }] } };
}

/** Returns the old order, or a new one, with the form's fields. */
function withForm(book: ShopBook, form: Fields, old: ShopOrder | undefined, now: number): ShopOrder {
  const start = old ?? { source: 'manual', history: [{ s: 'new', at: now }], added: now, refunded: 0 };
  const typed = TYPED.filter((field) => form[field] != null).map((field) => [field, form[field]]);
  return cleanOrder(
    {
      ...start,
      ...Object.fromEntries(typed),
      date: day(form.date) ?? old?.date,
      ...('feesOverride' in form && { feesOverride: form.feesOverride }),
      items: Array.isArray(form.items) ? itemsOf(book, form.items, old) : old?.items,
    },
    now,
  );
}

function itemsOf({ products }: ShopBook, typed: unknown[], old?: ShopOrder): OrderItem[] {
  const find = productMatcher(products);
  return typed.slice(0, CAP.items).map((value) => {
    const item = cleanItem(value);
    const isProduct = products.some(({ id }) => id === item.productId);
    // If the order has used stock, its items stay linked to a removed product, so that it's known what the stock was
    // for.
    const isRemovedProduct =
      old && stockUsedBy(old).length > 0 && old.items.some(({ productId }) => productId === item.productId);
    return {
      ...item,
      total: fields(value).total == null ? r2(item.unit * item.qty) : item.total,
      productId: isProduct ? item.productId : (find(item) ?? (isRemovedProduct ? item.productId : null)),
    };
  });
}

/** Throws if the order can't be saved as it was typed. */
function checkOrder(book: ShopBook, order: ShopOrder, old?: ShopOrder): void {
  if (order.items.length === 0) throw new PlainError('Add at least one item.');
  const number = numberOf(order);
  const isNewNumber = number && (!old || numberOf(old) !== number);
  if (isNewNumber && book.orders.some((other) => numberOf(other) === number))
    throw new PlainError(`Order #${order.ref} is in your shop book already.`);
}

/** Marks what the seller typed, so that neither an orders file nor another computer changes it back. */
function withTypedMarked(order: ShopOrder, form: Fields, old: ShopOrder | undefined, now: number): ShopOrder {
  // An amount counts as typed even if it stays the same: the seller has confirmed it.
  const isTyped = (field: FormField) =>
    field in form &&
    (typeof form[field] === 'number' || valueOf(order, field) !== (old && valueOf(old, field)));
  const isRelinked = old?.items.some(({ productId }, i) => productId !== order.items[i]?.productId);
  const picks = order.items.flatMap((item, i) => {
    const isPicked = item.productId && item.productId === fields(list(form.items)[i]).productId;
    return isPicked && item.productId !== old?.items[i]?.productId ? pickKey(item) : [];
  });
  const edits = [...FORM_FIELDS.filter(isTyped), ...(isRelinked ? ['products'] : []), ...picks];
  const marked = withEdits(order, edits, now);
  marked.byHand = [...new Set([...(old?.byHand ?? []), ...CORRECTABLE.filter(isTyped)])];
  if ('discount' in form) marked.discountTyped = order.discount;
  if (old && old.source !== 'manual' && isTyped('items'))
    marked.soldFor ??= r2(old.items.reduce((sum, { total }) => sum + total, 0));
  // Notes which codes the seller has taken out. Otherwise the next orders file would bring them back.
  for (const code of old?.codes ?? [])
    if (!order.codes.includes(code)) marked.doubts = { ...marked.doubts, [removedCodeKey(code)]: '' };
  return marked;
}

/** Returns a field's value as text, to compare it. Of an item, only what the seller can type counts. */
const valueOf = (order: ShopOrder, field: FormField): string =>
  field === 'items'
    ? JSON.stringify(order.items.map(({ name, qty, total, canceled = 0 }) => [name, qty, total, canceled]))
    : String(order[field]);
