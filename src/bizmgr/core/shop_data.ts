import { own } from '../../base/core/ai_json.js';
import { fields } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { thousandths } from '../../money/core/stock_entries.js';
import { withoutNames } from './buyer_names.js';
import { LIM } from './limits.js';
import { arr, fin, txt } from './values.js';

/** A new order, with no details of its buyer. The buyer's name is read only to remove it from the title. */
export interface TodayOrder {
  id: string;
  title: string;
  qty: number;
  codes: string[];
  at?: number;
  /** My shop has a question about the pieces that this order needs. */
  unsure?: true;
}
export interface StockLine {
  name: string;
  left: number | null;
  unit: string;
}
export interface ItemNumbers {
  /** Two products may have the same name, but never the same id. */
  id?: string;
  name: string;
  sold: number | null;
  revenue: number | null;
  profit: number | null;
  each: number | null;
  /** Some costs are missing in My shop, so the real profit is lower. */
  isRough?: true;
}
export interface WeekNumbers {
  totals: Record<'orders' | 'revenue' | 'fees' | 'costs' | 'profit', number | null>;
  items: ItemNumbers[];
  isRough?: true;
  /** US dollars if missing. */
  currency?: string;
  /** The number of orders in each other currency. Their amounts are in the sums without conversion. */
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

/** Titles are cut to this length first, because the patterns are slow on long texts. */
const MOST_TITLE = LIM.name * 4 + 400;
const MOST_NAME = 200;

/** Removes the buyer's name, address, email and phone number from a title. */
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

/** A product's or stock item's name without personal details and links, so that it can be sent to an AI. */
export function productName(value: unknown, names?: readonly string[]): string {
  return txt(scrubPerson(value, names), LIM.name);
}

/** Returns the first of the fields that has a value. */
function present(record: unknown, ...keys: string[]): unknown {
  return keys.map((key) => own(record, key)).find((value) => value != null);
}

/** Returns the first of the fields that contains a number. */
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

/** Joins the texts of an order that may contain a buyer code. */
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

/** Reads the sums of a week. Accepts several names for each field, and also its own result. */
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
