import { productName, type ItemNumbers, type StockLine, type WeekNumbers } from './shop_data.js';
import { cash, plural } from './values.js';

const MOST_PRODUCTS = 30;

/** What My shop tells of a month: never anything about a buyer. */
export interface ShopMonth {
  /** "Dec 1 to 27". */
  days: string;
  now: WeekNumbers;
  before: WeekNumbers;
  /** The seven full days before today. */
  week: WeekNumbers;
  /** What one piece takes, by product name: "6 h, 140 g". */
  each: Record<string, string>;
  /** "3 file ready", "2 printing". */
  underWay: string[];
}

/** What sold this month, or last month while there is nothing yet; the best first. */
export function bestSellers(sales: ShopMonth | null | undefined): string[] {
  const sold = ({ items }: WeekNumbers) => items.filter(({ sold }) => sold).map(({ name }) => name);
  if (!sales) return [];
  const now = sold(sales.now);
  return now.length ? now : sold(sales.before);
}

/** As the seller reads it: "82 g left", "4 left". */
export const leftOf = ({ left, unit }: StockLine): string =>
  `${left ?? '?'}${unit && unit !== 'pcs' ? ` ${unit}` : ''} left`;

/** Someone who started today, or who doesn't keep a book: that isn't the same as having sold nothing. */
export const isUntold = ({ now, before, underWay }: ShopMonth): boolean =>
  !now.totals.orders && !before.totals.orders && underWay.length === 0;

/** The sales of My shop as an AI gets them, for questions about the shop and for the jobs of teammates. */
export function shopFacts(month: ShopMonth): string {
  const { days, now, before, week, each, underWay } = month;
  if (isUntold(month)) return "No sales are recorded in My shop. The seller may well have some that aren't.";
  const price = (amount: number | null) => cash(amount, now.currency, '?');
  const sum = ({ totals }: WeekNumbers) =>
    `${plural(totals.orders ?? 0, 'order')}, ${price(totals.revenue)} sales, ${price(totals.profit)} profit`;
  const earlier = new Map(before.items.map((item) => [item.name, item]));
  const soldBefore = ({ name }: ItemNumbers) => earlier.get(name)?.sold ?? 0;
  const told = (item?: ItemNumbers) =>
    item?.sold ? `${item.sold} sold, ${price(item.profit)} profit` : '0 sold';
  const lines = now.items
    .toSorted((a, b) => (b.sold ?? 0) - (a.sold ?? 0) || soldBefore(b) - soldBefore(a))
    .slice(0, MOST_PRODUCTS)
    .map((item) => {
      const parts = [`${told(item)} (last month ${told(earlier.get(item.name))})`, each[item.name]];
      return `- ${productName(item.name)}: ${parts.filter(Boolean).join(', ')}`;
    });
  return [
    `Sales in My shop this month (${days}): ${sum(now)}. The whole last month: ${sum(before)}. The last seven days before today: ${sum(week)}. Profit is before postage.`,
    ...lines,
    ...(underWay.length > 0 ? [`Older orders still here: ${underWay.join(', ')}.`] : []),
  ].join('\n');
}
