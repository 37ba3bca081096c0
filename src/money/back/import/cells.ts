import { unesc } from '../../../base/core/esc.js';
import { UNSEEN } from '../../../base/core/unseen.js';
import { r2 } from '../../core/moneycalc.js';

/** Returns a cell's text without HTML entities, which Etsy's files contain: O&#39;Brien. */
export function clean(value: string, most = 300): string {
  return unesc(value).replace(UNSEEN, '').replace(/\s+/g, ' ').trim().slice(0, most);
}

/** Returns a column's name in one form: "Order ID" and "order_id" both become "orderid". */
export function norm(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]+/g, '');
}

/** Reads an amount in any currency, with a decimal point or comma. Returns null if it isn't an amount. */
export function parseMoney(cell: string): number | null {
  let text = cell.trim();
  const inBrackets = /^\((.*)\)$/s.exec(text);
  text = (inBrackets?.[1] ?? text)
    .replace(/[\s\u00a0\u202f]/g, '')
    // Removes a currency's code. Lowercase letters stay, so that "04. Mai" isn't read as an amount: a German
    // spreadsheet turns 4.05 into this date.
    .replace(/^[A-Z]{3}|[A-Z]{3}$/g, '')
    .replace(/(?:NZ|US|MX|C|A|R)?[$€£¥]/g, '');
  const [, sign, digits] = /^([+-]?)([\d.,]*\d)$/.exec(text) ?? [];
  const plain = digits && withPoint(digits);
  if (!plain) return null;
  const value = Number(plain);
  if (!(value <= 1e9)) return null;
  return r2((sign === '-') !== Boolean(inBrackets) ? -value : value);
}

/** Returns "1.234,50" and "1,234.50" as "1234.50", or null if the separators don't tell which number is meant. */
function withPoint(digits: string): string | null {
  const comma = digits.lastIndexOf(',');
  const point = digits.lastIndexOf('.');
  if (comma >= 0 && point >= 0)
    return comma > point ? digits.replaceAll('.', '').replace(',', '.') : digits.replaceAll(',', '');
  if (/^\d{1,3}(,\d{3})+$/.test(digits)) return digits.replaceAll(',', '');
  if (/^\d{1,3}(\.\d{3}){2,}$/.test(digits)) return digits.replaceAll('.', '');
  if (comma >= 0) return /^\d*,\d{1,2}$/.test(digits) ? digits.replace(',', '.') : null;
  return digits.indexOf('.') === point ? digits : null;
}

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];

/** Returns a date as YYYY-MM-DD. `dayFirst`: 3/7/2026 is the 3rd of July. */
export function parseDate(cell: string, dayFirst = false): string | null {
  const text = cell.trim();
  const iso = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?=$|[T\s])/.exec(text);
  if (iso) return isoDate(iso[1], iso[2], iso[3]);
  const short = SHORT_DATE.exec(text);
  if (short) {
    const [a, b] = [Number(short[1]), Number(short[2])];
    const year = short[3]!.length === 2 ? `20${short[3]}` : short[3];
    return a > 12 || (dayFirst && b <= 12) ? isoDate(year, b, a) : isoDate(year, a, b);
  }
  const word = /^([A-Z][a-z]{2})[a-z]*\.?\s+(\d{1,2}),?\s+(\d{4})/i.exec(text);
  if (word) return isoDate(word[3], monthOf(word[1]), word[2]);
  const words = /^(\d{1,2})\s+([A-Z][a-z]{2})[a-z]*\.?,?\s+(\d{4})/i.exec(text);
  return words && isoDate(words[3], monthOf(words[2]), words[1]);
}
const SHORT_DATE = /^(\d{1,2})[-/.](\d{1,2})[-/.](\d{4}|\d{2})(?=$|[\s,T])/;

const monthOf = (word = '') => MONTHS.indexOf(word.toLowerCase()) + 1;

function isoDate(year: unknown, month: unknown, day: unknown): string | null {
  const [y, m, d] = [year, month, day].map(Number) as [number, number, number];
  if (y < 2000 || y > 2100 || m < 1 || m > 12 || d < 1 || d > new Date(y, m, 0).getDate()) return null;
  return `${y}-${String(m).padStart(2, '0')}-${String(d).padStart(2, '0')}`;
}

/**
 * Whether a file's dates begin with the day. A number above 12 must be the day. Without one, times may help
 * (`byClock`): American ones have AM and PM.
 */
export function isDayFirst(cells: readonly string[], byClock = false): boolean {
  const found = cells.flatMap((cell) => {
    const [all, a, b] = SHORT_DATE.exec(cell.trim()) ?? [];
    return all ? [{ a: Number(a), b: Number(b), cell }] : [];
  });
  if (found.some(({ b }) => b > 12)) return false;
  if (found.some(({ a }) => a > 12)) return true;
  return (
    byClock &&
    found.some(({ cell }) => /\d:\d\d/.test(cell)) &&
    !found.some(({ cell }) => /[ap]m\s*$/i.test(cell))
  );
}

/** Whether a spreadsheet has shortened a long number, such as 9.99E+17. */
export function isShortened(cell: string): boolean {
  return /^\d+(?:[.,]\d+)?E\+\d+$/i.test(cell.trim());
}

/** Returns an order number, or the reason why the cell has none. */
export function parseId(cell: string): { id: string } | { bad: 'excel' | 'format' | 'empty' } {
  // The text is cut before it's searched. With a very long run of spaces, the regular expression would take minutes.
  const id = cell
    .trim()
    .slice(0, 100)
    .replace(/^[\s'="]+|[\s"]+$/g, '');
  if (isShortened(id)) return { bad: 'excel' };
  if (/^[a-z0-9][\w-]{0,63}$/i.test(id)) return { id };
  return { bad: id === '' ? 'empty' : 'format' };
}
