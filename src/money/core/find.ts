import { finder, folded } from '../../base/core/find.js';
import type { ShopOrder } from './book.js';

const monthsIn = (language?: string): string[] =>
  Array.from({ length: 12 }, (_, i) => new Date(2000, i).toLocaleDateString(language, { month: 'long' }));
const MONTHS = [monthsIn('en-US'), monthsIn()];

/** Returns a date in all forms in which it may be typed. */
function formsOf(date: string): string[] {
  const padded = date.split('-');
  const days = [padded, padded.map((one) => String(Number(one)))].flatMap(([year, month, day]) => [
    `${year}-${month}-${day}`,
    `${month}/${day}/${year}`,
    `${day}.${month}.${year}`,
  ]);
  return [...days, ...MONTHS.map((all) => all[Number(padded[1]) - 1] ?? '')];
}

/** Returns a function that finds the orders with all words that were typed. Each word may be anywhere in the order. */
export function orderFinder(
  typed: string,
): (order: Pick<ShopOrder, 'ref' | 'buyer' | 'date' | 'items' | 'note' | 'tracking'>) => boolean {
  const holds = finder(typed);
  if (holds('')) return () => true;
  // Etsy writes years with two digits, as in 09/03/25.
  const holdsDay = finder(typed.replace(/(?<=\d\/\d+\/)(?!20)\d\d(?!\d)/g, '20$&'));
  return ({ ref, buyer, date, items, note, tracking }) => {
    const sold = items.flatMap(({ name, sku, variations }) => [name, sku, variations]);
    const text = folded([ref, buyer, tracking, note, ...formsOf(date), ...sold].join('\n'));
    return holds(text) || holdsDay(text);
  };
}
