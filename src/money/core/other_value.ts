import type { OrderForm } from './channels.js';

const TEXTS = ['date', 'buyer', 'note', 'tracking'];
const AMOUNTS = ['shipping', 'tax', 'discount', 'feesOverride'];

/** What another computer had, for one click to put in place of the order's own: the doubt's words quote it whole. */
export function otherValue(doubt: string, words: string): OrderForm | null {
  const [field = ''] = doubt.split(' ');
  const value = /^[^"]*"(.*)"\.$/s.exec(words)?.[1];
  if (value === undefined) return null;
  if (TEXTS.includes(field)) return { [field]: value };
  return AMOUNTS.includes(field) ? { [field]: Number(value) } : null;
}
