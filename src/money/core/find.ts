import { plainLetters } from '../../base/core/plain_letters.js';
import type { ShopOrder } from './book.js';

const plain = (text: string): string => plainLetters(text).toLowerCase();
const monthsIn = (language?: string): string[] =>
  Array.from({ length: 12 }, (_, i) => new Date(2000, i).toLocaleDateString(language, { month: 'long' }));
const MONTHS = [monthsIn('en-US'), monthsIn()];

/** "2026-09-13" in the ways in which it may be typed. */
function written(date: string): string[] {
  const [year, month = 0, day] = date.split('-').map(Number);
  const names = MONTHS.map((all) => all[month - 1] ?? '');
  return [date, `${month}/${day}/${year}`, `${day}.${month}.${year}`, ...names];
}

/** Tells the orders that hold every word that was typed, each of them anywhere. */
export function finder(
  typed: string,
): (order: Pick<ShopOrder, 'ref' | 'buyer' | 'date' | 'items' | 'note' | 'tracking'>) => boolean {
  // Numbers are shown with a "#" that they don't hold.
  const words = plain(typed.slice(0, 100))
    .split(/[\s,]+/)
    .map((word) => word.replace(/^#\.*|\.$/g, ''));
  return ({ ref, buyer, date, items, note, tracking }) => {
    if (words.every((word) => word === '')) return true;
    const sold = items.flatMap(({ name, sku, variations }) => [name, sku, variations]);
    const text = plain([ref, buyer, tracking, note, ...written(date), ...sold].join('\n'));
    return words.every((word) => text.includes(word));
  };
}
