import { own } from '../../base/core/ai_json.js';
import { fields } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { thousandths } from '../../money/core/used.js';
import { withoutNames } from './buyer_names.js';
import { LIM } from './limits.js';
import { arr, fin, txt } from './values.js';

/**
 * What the Business Manager takes from My shop: product names, counts and codes. A buyer's fields are read
 * only to take the buyer's name out of the product title.
 */
export interface TodayOrder {
  id: string;
  title: string;
  qty: number;
  codes: string[];
  at?: number;
  /** My shop isn't sure which pieces it needs. */
  unsure?: true;
}
export interface StockLine {
  name: string;
  left: number | null;
  unit: string;
}
export interface ItemNumbers {
  /** Two products may have one name. */
  id?: string;
  name: string;
  sold: number | null;
  revenue: number | null;
  profit: number | null;
  each: number | null;
  /** Some costs are missing in My shop: the profit is less. */
  isRough?: true;
}
export interface WeekNumbers {
  totals: Record<'orders' | 'revenue' | 'fees' | 'costs' | 'profit', number | null>;
  items: ItemNumbers[];
  isRough?: true;
  /** Missing: dollars. */
  currency?: string;
  /** Orders in another currency, whose amounts are in the sums as they are. */
  foreign?: Record<string, number>;
}

const ID = /^[\w.:-]{1,64}$/;
const EMAIL = /[\p{L}\p{N}._%+-]+@[\p{L}\p{N}.-]+\.\p{L}{2,}/gu;
const PHONE = /(?:\+?\d[\s().-]*){7,}/g;
const ROADS =
  'st|street|ave|avenue|rd|road|blvd|boulevard|ln|lane|dr|drive|ct|court|way|pl|place|ter|terrace|hwy|highway|pkwy|parkway|cir|circle';
const STREET = new RegExp(
  String.raw`\b\d{1,6}\s+(?:[\p{L}.'-]+\s+){0,4}(?:${ROADS})(?![\p{L}\p{N}_])\.?(?:[,\s]+(?:apt|unit|suite|ste|#)\s*[A-Za-z0-9_-]+)?`,
  'giu',
);
const BUYER_KEYS = [
  'buyer',
  'customer',
  'customerName',
  'buyerName',
  'shipName',
  'recipient',
  'fullName',
  'fullname',
];

/** Cut before any search: the patterns are slow on long texts. */
const MOST_TITLE = LIM.name * 4 + 400;
const MOST_NAME = 200;

/** A title without the details of the buyer. */
export function scrubPerson(value: unknown, names: readonly string[] = []): string {
  if (typeof value !== 'string') return '';
  const text = withoutNames(
    value.slice(0, MOST_TITLE).replace(EMAIL, ' ').replace(STREET, ' ').replace(PHONE, ' '),
    names.map((name) => name.slice(0, MOST_NAME)),
  );
  return text
    .replace(/\s{2,}/g, ' ')
    .replace(/^[\s,;:–—-]+|[\s,;:–—-]+$/g, '')
    .trim();
}

/** A product or stock name as it may travel on. */
export function productName(value: unknown, names?: readonly string[]): string {
  return txt(scrubPerson(value, names), LIM.name);
}

/** The first of the fields that is there at all, whatever it holds. */
function present(record: unknown, ...keys: string[]): unknown {
  return keys.map((key) => own(record, key)).find((value) => value != null);
}

/** The first of the fields that holds a number. */
function number(record: unknown, ...keys: string[]): number | null {
  for (const key of keys) {
    const value = fin(own(record, key));
    if (value !== null) return value;
  }
  return null;
}

type FindCodes = (text: string, max: number) => string[];

export function normOrders(list: unknown, findCodes?: FindCodes): TodayOrder[] {
  const orders: TodayOrder[] = [];
  for (const entry of arr(list)) {
    if (!isRecord(entry)) continue;
    const id = String(own(entry, 'id') ?? '');
    if (!ID.test(id)) continue;
    const item = arr(own(entry, 'items'))[0];
    const names = BUYER_KEYS.map((key) => own(entry, key)).filter((name) => typeof name === 'string');
    const title = present(entry, 'title', 'item', 'product') ?? present(item, 'name', 'title');
    const qty = fin(present(entry, 'qty', 'quantity') ?? present(item, 'qty', 'quantity')) ?? 0;
    const at = fin(present(entry, 'at', 'date', 'created')) ?? fin(own(entry, 'added'));
    orders.push({
      id,
      title: productName(title, names),
      qty: qty > 0 ? Math.min(999, Math.round(qty)) : 1,
      codes: findCodes?.(codeTexts(entry), 20) ?? [],
      ...(at ? { at } : {}),
    });
  }
  return orders;
}

/** Where buyers and marketplaces put a personalization code. */
function codeTexts(order: Fields): string {
  const listed = (record: unknown) => {
    const codes = own(record, 'codes');
    return Array.isArray(codes) ? (codes.slice(0, 40) as unknown[]) : [codes];
  };
  const texts = [
    ...['personalization', 'notes', 'note', 'text', 'code'].map((key) => own(order, key)),
    ...listed(order),
  ];
  for (const item of arr(own(order, 'items')).filter(isRecord))
    texts.push(
      ...['personalization', 'variations', 'notes', 'code'].map((key) => own(item, key)),
      ...listed(item),
    );
  return texts
    .filter((text) => typeof text === 'string')
    .join('\n')
    .slice(0, 20000);
}

export function normLowStock(list: unknown): StockLine[] {
  const lines: StockLine[] = [];
  for (const entry of arr(list)) {
    if (lines.length >= LIM.stock) break;
    const name = txt(present(entry, 'name', 'title', 'item', 'material'), LIM.name);
    if (!name) continue;
    const left = fin(present(entry, 'left', 'qty', 'quantity', 'stock', 'onHand'));
    lines.push({
      name,
      left: left === null ? null : thousandths(left),
      unit: txt(own(entry, 'unit'), 12),
    });
  }
  return lines;
}

/** A week's money, whichever way the shop names it; read again, it stays the same. */
export function normSummary(raw: unknown): WeekNumbers | null {
  if (!isRecord(raw)) return null;
  const inner = own(raw, 'totals');
  const source = isRecord(inner) ? { ...inner, items: own(raw, 'items') } : raw;
  const totals = {
    orders: number(source, 'orders', 'orderCount', 'count', 'sales'),
    revenue: number(source, 'revenue', 'income', 'salesTotal', 'total', 'gross'),
    fees: number(source, 'fees', 'feesTotal'),
    costs: number(source, 'costs', 'cost', 'costTotal', 'expenses'),
    profit: number(source, 'profit', 'net', 'profitTotal'),
  };
  totals.profit ??= left(totals.revenue, totals.costs, totals.fees);

  const list = ['perProduct', 'items', 'products', 'byItem', 'byProduct']
    .map((key) => own(source, key))
    .find(Array.isArray);
  const items: ItemNumbers[] = [];
  for (const item of arr(list).slice(0, LIM.items)) {
    const name = txt(present(item, 'name', 'title', 'item', 'product'), LIM.name);
    if (!name) continue;
    const sold = number(item, 'sold', 'qty', 'quantity', 'units', 'count', 'orders');
    const revenue = number(item, 'revenue', 'sales', 'total', 'income');
    const profit =
      number(item, 'profit', 'net') ?? left(revenue, number(item, 'cost', 'costs'), number(item, 'fees'));
    const id = own(item, 'id');
    items.push({
      ...(typeof id === 'string' && { id }),
      name,
      sold: sold === null ? null : Math.max(0, Math.round(sold)),
      revenue,
      profit,
      each: profit !== null && sold ? profit / sold : null,
      ...roughOf(item),
    });
  }
  const currency = own(raw, 'currency');
  const foreign = Object.entries(fields(own(raw, 'foreign'))).flatMap(([code, orders]) =>
    /^[A-Z]{3}$/.test(code) && fin(orders) ? [[code, fin(orders)!] as const] : [],
  );
  return {
    totals,
    items,
    ...roughOf(raw),
    ...(typeof currency === 'string' && { currency }),
    ...(foreign.length > 0 && { foreign: Object.fromEntries(foreign) }),
  };
}

const roughOf = (numbers: unknown): { isRough?: true } =>
  own(numbers, 'isRough') === true ? { isRough: true } : {};

function left(revenue: number | null, costs: number | null, fees: number | null): number | null {
  return revenue === null || costs === null ? null : revenue - costs - (fees ?? 0);
}
