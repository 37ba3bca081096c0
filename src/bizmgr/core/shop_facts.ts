import { stem } from '../../base/core/find.js';
import { wordsOf } from '../../parts/core/search.js';
import type { ShopSettings } from '../../money/core/book.js';
import type { FeeTables } from '../../money/core/fees.js';
import { atMost, CURRENCIES, feesFor, SOURCES } from '../../money/core/moneycalc.js';
import { mixedSums } from '../../money/core/other_currency.js';
import { productName, type ItemNumbers, type StockLine, type WeekNumbers } from './shop_data.js';
import { cash, plural } from './values.js';

const MOST_PRODUCTS = 30;
const MOST_LINES = 25;

/** A product as it is sold today; each number is for one piece. */
export interface OnSale {
  id?: string;
  name: string;
  price: number;
  /** The cost of making it: filament, parts, packaging, power and work. */
  cost: number;
  /** The real cost is higher than `cost`, because filament or a part is missing in My shop. */
  isRough: boolean;
  hours: number;
  grams: number;
  /** How many pieces still have to be made for orders. */
  wanted: number;
}

/** The shop's numbers for this month and last month, without any details of buyers. */
export interface ShopMonth {
  /** "Dec 1 to 27". */
  days: string;
  now: WeekNumbers;
  before: WeekNumbers;
  /** The seven full days before today. */
  week: WeekNumbers;
  products: OnSale[];
  /** "White PLA: 420 g, $20 per kg" */
  filament: string[];
  /** Parts and packaging: "Magnet: 40 left" */
  supplies: string[];
  /** "Ruby (Prusa MK4, 250 × 210 × 220 mm)" */
  printers: string[];
  /** "4 new", "2 printing". */
  underWay: string[];
  /** The rates that My shop calculates costs and fees with, from `ratesOf`. */
  rates: string[];
}

/**
 * The names of the products that sold this month, best-selling first. Until something has sold, those of last month.
 */
export function bestSellers(sales: ShopMonth | null | undefined): string[] {
  const sold = ({ items }: WeekNumbers) => items.filter(({ sold }) => sold).map(({ name }) => name);
  if (!sales) return [];
  const now = sold(sales.now);
  return now.length ? now : sold(sales.before);
}

/** "82 g left", "4 left" */
export const leftOf = ({ left, unit }: StockLine): string =>
  `${left ?? '?'}${unit && unit !== 'pcs' ? ` ${unit}` : ''} left`;

/**
 * Whether My shop has no orders for these two months. That doesn't mean that nothing was sold: the owner may be new,
 * or may not enter orders.
 */
export const hasNoOrders = ({ now, before, underWay }: ShopMonth): boolean =>
  !now.totals.orders && !before.totals.orders && underWay.length === 0;

/** Keeps all decimals, as in "$0.155" per kWh. */
export const rate = (amount: number, { currency }: Pick<ShopSettings, 'currency'>): string =>
  `${CURRENCIES[currency]}${amount}`;

/** "TikTok Shop takes: Referral fee 8%". An agent that adds the fee for ads to every sale would price too high. */
const feesOf = (source: 'etsy' | 'tiktok', fees: FeeTables): string | false => {
  const { lines } = feesFor({ source, items: 1, offsite: true }, fees);
  return (
    lines.length > 0 &&
    `${SOURCES[source]} takes: ${lines.map(({ label }) => label.replace('Offsite Ads', 'only for sales from Offsite Ads')).join(', ')}`
  );
};

/** The rates as text. A rate of 0 is left out, because the seller doesn't count that cost. */
export const ratesOf = (set: ShopSettings, fees: FeeTables): string[] =>
  [
    set.priceKg > 0 && `filament without a price of its own ${rate(set.priceKg, set)} per kg`,
    set.power > 0 && set.kwh > 0 && `power ${set.power} W at ${rate(set.kwh, set)} per kWh`,
    set.failure > 0 && `${set.failure}% of prints fail`,
    set.labourRate > 0 && `work ${rate(set.labourRate, set)} an hour`,
    feesOf('etsy', fees),
    feesOf('tiktok', fees),
  ].filter((one) => one !== false);

const keyOf = ({ id, name }: { id?: string; name: string }): string => id ?? name;

const plain = (amount: number) => String(Math.round(amount * 10) / 10);

/**
 * Describes My shop for an agent that answers a question about it or does a job for it. Products that the question
 * names come first, because a large shop has too many to describe them all.
 */
export function shopFacts(month: ShopMonth, question = ''): string {
  const { days, now, before, week, products, filament, supplies, printers, underWay, rates } = month;
  const price = (amount: number | null) => cash(amount, now.currency, '?');
  const earned = ({ profit, isRough }: { profit: number | null; isRough?: boolean }) =>
    `${atMost(price(profit), isRough)} profit`;
  const sum = ({ totals, isRough, currency = 'USD', foreign = {} }: WeekNumbers) => {
    const mixed = mixedSums(foreign, currency).join(' ');
    return `${plural(totals.orders ?? 0, 'order')}, ${price(totals.revenue)} sales, ${earned({ ...totals, isRough })}${mixed && ` (${mixed})`}`;
  };
  const sold = ({ items }: WeekNumbers) => new Map(items.map((item) => [keyOf(item), item]));
  const [thisMonth, lastMonth] = [sold(now), sold(before)];
  const soldText = (item?: ItemNumbers) => (item?.sold ? `${item.sold} sold, ${earned(item)}` : '0 sold');

  const asked = new Set(wordsOf(question).map(stem));
  const isNamed = (name: string) => wordsOf(name).some((word) => asked.has(stem(word)));
  const soldOf = (one: OnSale) =>
    (thisMonth.get(keyOf(one))?.sold ?? 0) * 1000 + (lastMonth.get(keyOf(one))?.sold ?? 0);
  const rank = (one: OnSale) => (isNamed(one.name) ? 1e6 : 0) + soldOf(one);
  const ranked = products.toSorted((a, b) => rank(b) - rank(a));
  // Products that orders need are always described.
  const whole = new Set([...ranked.slice(0, MOST_PRODUCTS), ...ranked.filter(({ wanted }) => wanted > 0)]);
  const others = ranked.filter((one) => !whole.has(one));
  const lines = [...whole].map((one) => {
    const [here, last] = [thisMonth.get(keyOf(one)), lastMonth.get(keyOf(one))];
    const made = [one.hours > 0 && `${plain(one.hours)} h`, one.grams > 0 && `${plain(one.grams)} g`];
    const takes = made.filter(Boolean).join(' and ');
    const parts = [
      one.price > 0 && `price ${price(one.price)}`,
      one.isRough && `costs to make not all known${one.cost > 0 ? `, ${price(one.cost)} so far` : ''}`,
      !one.isRough && one.cost > 0 && `costs ${price(one.cost)} to make`,
      takes && `takes ${takes}`,
      here?.sold || last?.sold ? `${soldText(here)} (last month ${soldText(last)})` : 'none sold lately',
      one.wanted > 0 && `${one.wanted} to make for orders`,
    ];
    return `- ${productName(one.name)}: ${parts.filter(Boolean).join(', ')}`;
  });
  const list = (what: string, all: string[]) => {
    const first = all.toSorted((a, b) => Number(isNamed(b)) - Number(isNamed(a))).slice(0, MOST_LINES);
    const some = all.length > MOST_LINES ? [...first, `and ${all.length - MOST_LINES} more`] : all;
    return all.length > 0 ? [`${what}: ${some.join('; ')}.`] : [];
  };
  const named = (all: OnSale[]) => all.map(({ name }) => productName(name));
  return [
    hasNoOrders(month)
      ? "No sales are recorded in My shop. The seller may well have some that aren't."
      : `Sales in My shop this month (${days}): ${sum(now)}. The whole last month: ${sum(before)}. The last seven days before today: ${sum(week)}. Profit is before postage.`,
    ...lines,
    ...list('Other products that sold', named(others.filter(soldOf))),
    ...list('Other products, none sold lately', named(others.filter((one) => !soldOf(one)))),
    ...list('Orders on the board', underWay),
    ...list('Filament left', filament),
    ...list('Parts and packaging left', supplies),
    ...list('Printers', printers),
    ...list('Costs in My shop', rates),
  ].join('\n');
}
