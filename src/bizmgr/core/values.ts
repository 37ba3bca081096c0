import { clean, noLinks } from '../../kwresearch/core/plain_text.js';
import { money } from '../../money/core/moneycalc.js';

/** These functions read values from shop records and AI answers, which may contain anything. */
export { list as arr } from '../../base/core/read.js';

/** A number, also one written as "1,234.50"; else null. */
export function fin(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string' || value.length > 60 || !/^\s*-?[\d,]*\.?\d+\s*$/.test(value)) return null;
  return Number(value.replaceAll(',', ''));
}

/** Plain text without links, of at most max characters. */
export function txt(value: unknown, max: number, keepLines = false): string {
  return typeof value === 'string' ? noLinks(clean(value, max, keepLines)).text.trim() : '';
}

export const cash = (amount: number | null, currency = 'USD', unknown = '-'): string =>
  amount === null ? unknown : money(amount, currency);

export const plural = (n: number, word: string): string => `${n} ${word}${n === 1 ? '' : 's'}`;
