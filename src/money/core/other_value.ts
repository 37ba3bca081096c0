import type { Doubt } from './book.js';
import type { OrderForm } from './channels.js';

/**
 * The seller's word for each field of an order form. If both computers typed a value, the later one stays, and the
 * order asks the seller about the other one (see `ShopOrder.doubts`). Fields with an empty word are merged without a
 * question.
 */
export const FIELD_WORDS: Readonly<Record<string, string>> = {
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

const TEXTS = ['date', 'buyer', 'note', 'tracking'];
const AMOUNTS = ['shipping', 'tax', 'discount', 'feesOverride'];

/** Returns the field in a key of `doubts`: "note" for "note 1790000000000". */
export const fieldOf = (key: string): string => key.split(' ')[0]!;

/** Returns a question from `doubts` as the seller reads it. Empty if it is settled. */
export const doubtText = (key: string, doubt: Doubt): string =>
  typeof doubt === 'string'
    ? doubt
    : `Another computer had the ${FIELD_WORDS[fieldOf(key)]} "${doubt.otherValue}".`;

/**
 * Returns the value that another computer had, as a form that saves it: the seller can take it over with one click.
 * `shown`: the question as the seller reads it. Null if the question isn't about such a value.
 */
export function otherValue(doubts: Readonly<Record<string, Doubt>> = {}, shown: string): OrderForm | null {
  for (const [key, doubt] of Object.entries(doubts)) {
    if (typeof doubt === 'string' || doubtText(key, doubt) !== shown) continue;
    const field = fieldOf(key);
    if (TEXTS.includes(field)) return { [field]: doubt.otherValue };
    if (AMOUNTS.includes(field)) return { [field]: Number(doubt.otherValue) };
  }
  return null;
}
