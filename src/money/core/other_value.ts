import type { OrderForm } from './channels.js';

const TEXTS = ['date', 'buyer', 'note', 'tracking'];
const AMOUNTS = ['shipping', 'tax', 'discount', 'feesOverride'];

/**
 * Returns the value that another computer had, so that the seller can take it over with one click. It's read from the
 * doubt's text, which quotes the whole value.
 */
export function otherValue(doubt: string, words: string): OrderForm | null {
  const [field = ''] = doubt.split(' ');
  const value = /^[^"]*"(.*)"\.$/s.exec(words)?.[1];
  if (value === undefined) return null;
  if (TEXTS.includes(field)) return { [field]: value };
  return AMOUNTS.includes(field) ? { [field]: Number(value) } : null;
}
