import { isRecord, type Fields } from '../../base/core/result.js';
import { FEE_DEFAULTS, type FeeTables } from './fees.js';
import { paidBackFor, wantedOf } from './orders.js';
import { countsOf, type Counts, type SoldItem, type SoldOrder } from './counts.js';

/*
 * All amounts of My shop are worked out here. The page and the back end use the same functions, so the seller sees
 * the same numbers while typing that are saved later. Nothing here throws.
 */

export { FEE_DEFAULTS } from './fees.js';

/** Grams per cm³. */
export const DENSITY = Object.freeze({ PLA: 1.24, PETG: 1.27, ABS: 1.04, ASA: 1.07, TPU: 1.21, Resin: 1.1 });
export const MATERIALS = Object.freeze(['PLA', 'PETG', 'ABS', 'ASA', 'TPU', 'Resin', 'Other'] as const);
export const SOURCES = Object.freeze({ etsy: 'Etsy', tiktok: 'TikTok Shop', manual: 'Other / by hand' });
const FEES_OF: Readonly<Record<keyof typeof SOURCES, keyof FeeTables>> = {
  etsy: 'etsy',
  tiktok: 'tiktok',
  manual: 'other',
};
const SYMBOLS = Object.freeze({
  USD: '$',
  CAD: 'C$',
  AUD: 'A$',
  EUR: '€',
  GBP: '£',
  NZD: 'NZ$',
});
export type Currency = keyof typeof SYMBOLS;
export const CURRENCIES: Readonly<Record<string, string>> = SYMBOLS;

export interface Recipe {
  colors?: readonly { spool: string; grams: number }[];
  parts?: readonly { id: string; qty: number }[];
  packaging?: readonly { id: string; qty: number }[];
  /** Print time and manual work for one piece. */
  hours?: number;
  labourMin?: number;
}
interface Stock {
  spools?: readonly { id: string; costPerKg: number }[];
  parts?: readonly { id: string; unitCost: number }[];
  packaging?: readonly { id: string; unitCost: number }[];
}
interface CostSettings {
  power?: number;
  kwh?: number;
  failure?: number;
  labourRate?: number;
  priceKg?: number;
}
/**
 * The parts of a piece's cost. `of` says which of an order's pieces have this cost. Every sum, list and file shows
 * these parts in this order.
 */
export const COSTS = {
  material: { word: 'Filament', of: 'printed' },
  power: { word: 'Electricity', of: 'printed' },
  parts: { word: 'Parts', of: 'fitted' },
  packaging: { word: 'Packaging', of: 'packed' },
  labour: { word: 'Your time', of: 'printed' },
  failure: { word: 'Failed prints allowance', of: 'printed' },
} as const satisfies Record<string, { word: string; of: keyof Counts }>;
export type CostPart = keyof typeof COSTS;
export type CostParts = Record<CostPart, number>;
export const COST_PARTS = Object.keys(COSTS) as CostPart[];

const eachCost = (amount: (part: CostPart) => number) =>
  Object.fromEntries(COST_PARTS.map((part) => [part, amount(part)])) as CostParts;
const allOf = (cost: CostParts) => COST_PARTS.reduce((sum, part) => sum + cost[part], 0);

export interface PieceCost extends CostParts {
  grams: number;
  hours: number;
  /** Minutes of manual work. */
  minutes: number;
  total: number;
  missing: ('spool' | 'part' | 'packaging')[];
}
export interface FeeLine {
  label: string;
  amount: number;
  /** False for an estimate. True if the marketplace told the amount, or the seller typed it. */
  actual: boolean;
}
export interface FeeBreakdown {
  total: number;
  lines: FeeLine[];
}
interface Sale {
  source: string;
  /** The price of all items, after discounts. */
  items?: number;
  shipping?: number;
  giftWrap?: number;
  tax?: number;
  qty?: number;
  offsite?: boolean;
  processingActual?: number | null;
}
interface Paid {
  discount: number;
  shipping: number;
  giftWrap: number;
}
interface OrderSums extends SoldOrder {
  source: string;
  items?: readonly (SoldItem & { total: number })[];
  shipping?: number;
  giftWrap?: number;
  tax?: number;
  byHand?: readonly string[];
  offsite?: boolean;
  processingActual?: number | null;
  feesOverride?: number | null;
}
export interface CalcContext {
  products?: readonly { id: string; recipe?: Recipe }[];
  stock?: Stock;
  settings?: CostSettings;
  fees?: Partial<FeeTables>;
  /** Returns what one piece of an item costs. If missing, the cost is worked out from the product's recipe. */
  costOf?: (item: SoldItem, i: number) => PieceCost;
}
export interface OrderMoney {
  /** What was taken off the items and the shipping, including refunds. */
  discount: number;
  revenue: number;
  fees: number;
  feeLines: FeeLine[];
  costs: number;
  costParts: CostParts;
  profit: number;
  qty: number;
  unknown: number;
  tax: number;
}

let symbol = '$';

/**
 * Reads a number like the Python scripts of the 3D engine: 1_000.5, ".25" and "inf" are numbers, "1,5" and "0x1A"
 * aren't.
 */
export function pyFloat(value: unknown): number | null {
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (typeof value !== 'string') return null;
  const text = value.trim();
  if (/^[+-]?inf(inity)?$/i.test(text)) return text.startsWith('-') ? -Infinity : Infinity;
  if (/^[+-]?nan$/i.test(text)) return NaN;
  const digits = String.raw`\d+(?:_\d+)*`;
  if (
    !new RegExp(`^[+-]?(?:${digits}(?:\\.(?:${digits})?)?|\\.${digits})(?:[eE][+-]?${digits})?$`).test(text)
  )
    return null;
  return Number(text.replaceAll('_', ''));
}

/** Reads a field with `pyFloat`, and keeps it within the bounds. */
export function num(
  record: unknown,
  key: string,
  fallback: number,
  low = -Infinity,
  high = Infinity,
): number {
  const value = isRecord(record) && Object.hasOwn(record, key) ? pyFloat(record[key]) : null;
  return Math.min(high, Math.max(low, value === null || Number.isNaN(value) ? fallback : value));
}

/**
 * Works out the same as the Price calculator of the 3D Studio (`src/engine/blender/makers/print_cost.py`). Don't change
 * the order of the operations, because the results have to be equal to the last digit.
 */
export function printCost(
  input: unknown,
): Record<'c_mat' | 'c_power' | 'c_labour' | 'c_fail' | 'cost' | 'price' | 'fee_amt' | 'profit', number> {
  const p: Fields = isRecord(input) ? input : {};
  const resin = p.material === 'Resin';
  const priceKg = num(p, 'price_kg', resin ? 35 : 20, 0, 1000);
  const power = num(p, 'power', resin ? 60 : 120, 0, 5000);
  const kwh = num(p, 'kwh', 0.2, 0, 10);
  const labourRate = num(p, 'labour_rate', 15, 0, 1000);
  const labourMin = num(p, 'labour_min', 5, 0, 600);
  const packaging = num(p, 'packaging', 0.5, 0, 1000);
  const fee = num(p, 'fee', 10, 0, 60) / 100;
  const markup = num(p, 'markup', 100, 0, 1000) / 100;
  const failure = num(p, 'failure', 5, 0, 50) / 100;
  const grams = Math.max(0, Number(p.grams) || 0);
  const hours = Math.max(0, Number(p.hours) || 0);

  const c_mat = (grams / 1000) * priceKg;
  const c_power = ((hours * power) / 1000) * kwh;
  const c_labour = (labourMin / 60) * labourRate;
  const c_fail = (c_mat + c_power) * failure;
  const cost = c_mat + c_power + c_labour + packaging + c_fail;
  const price = (cost * (1 + markup)) / (1 - fee);
  const fee_amt = price * fee;
  return { c_mat, c_power, c_labour, c_fail, cost, price, fee_amt, profit: price - fee_amt - cost };
}

export function pieceCost(
  recipe?: Recipe | null,
  stock?: Stock | null,
  settings?: CostSettings | null,
): PieceCost {
  const missing = new Set<'spool' | 'part' | 'packaging'>();
  let grams = 0;
  let material = 0;
  for (const line of recipe?.colors ?? []) {
    const used = pos(line.grams, 100_000);
    if (!used) continue;
    const spool = stock?.spools?.find((s) => s.id === line.spool);
    if (!spool) missing.add('spool');
    grams += used;
    material += (used / 1000) * pos(spool ? spool.costPerKg : (settings?.priceKg ?? 20), 100_000);
  }
  const fromStock = (
    lines: readonly { id: string; qty: number }[] | undefined,
    items: readonly { id: string; unitCost: number }[] | undefined,
    word: 'part' | 'packaging',
  ) => {
    let sum = 0;
    for (const line of lines ?? []) {
      const item = items?.find((i) => i.id === line.id);
      if (item) sum += pos(line.qty, 10_000) * pos(item.unitCost, 100_000);
      else missing.add(word);
    }
    return sum;
  };

  const hours = pos(recipe?.hours, 10_000);
  const power = ((hours * num(settings, 'power', 120, 0, 5000)) / 1000) * num(settings, 'kwh', 0.2, 0, 10);
  const minutes = pos(recipe?.labourMin, 600);
  const labour = (minutes / 60) * pos(settings?.labourRate, 1000);
  const parts = fromStock(recipe?.parts, stock?.parts, 'part');
  const packaging = fromStock(recipe?.packaging, stock?.packaging, 'packaging');
  const failure = (material + power) * (num(settings, 'failure', 5, 0, 50) / 100);
  const cost: CostParts = { material, power, parts, packaging, labour, failure };
  return { ...cost, grams, hours, minutes, total: allOf(cost), missing: [...missing] };
}

export function costOf(piece: PieceCost, counts: Counts): CostParts & { total: number } {
  const cost = eachCost((part) => piece[part] * counts[COSTS[part].of]);
  return { ...cost, total: allOf(cost) };
}

/**
 * Whether a recipe probably lacks its filament. A product that is cut or sewn needs none. Its recipe has parts and no
 * print time, and in a shop with filament also manual work. Without the last condition, a print whose recipe only has
 * its key ring would count as sewn.
 */
export const lacksFilament = (
  { grams, hours, minutes, parts }: PieceCost,
  spools: readonly unknown[],
): boolean => grams === 0 && (hours > 0 || parts === 0 || (spools.length > 0 && minutes === 0));

/**
 * Whether a piece costs more than its recipe tells. Removed spools don't matter, because their filament is counted at
 * the price from the settings.
 */
export const lacksCosts = (cost: PieceCost, spools: readonly unknown[]): boolean =>
  lacksFilament(cost, spools) || cost.missing.some((kind) => kind !== 'spool');

/** Returns a profit as text. While costs are missing (`isRough`), the real profit is lower. */
export const atMost = (profit: string, isRough = false): string => (isRough ? `at most ${profit}` : profit);

/** `fixed`: the marketplace's fee per piece, besides its percentage. */
export function suggestPrice(cost: number, feePct: number, markupPct: number, fixed = 0): number {
  return (cost * (1 + pos(markupPct, 1000) / 100) + pos(fixed)) / (1 - Math.min(0.6, pos(feePct, 60) / 100));
}

/**
 * Rounds the parts of a cost to cents, so that they add up to the rounded total. The difference goes to the part that
 * was rounded most. So a box of 50 cents never shows as 51.
 */
export function partsInCents(cost: CostParts, total: number): CostParts {
  const rows = COST_PARTS.map((part) => ({ part, amount: cost[part], cents: r2(cost[part]) }));
  const difference = r2(r2(total) - rows.reduce((sum, { cents }) => sum + cents, 0));
  const lost = ({ amount, cents }: (typeof rows)[0]) => (amount - cents) * Math.sign(difference);
  const roundedMost = rows.reduce((one, row) => (lost(row) > lost(one) ? row : one));
  roundedMost.cents = r2(roundedMost.cents + difference);
  return Object.fromEntries(rows.map(({ part, cents }) => [part, cents])) as CostParts;
}

export function feesFor(sale: Sale, tables?: Partial<FeeTables> | null): FeeBreakdown {
  const items = pos(sale.items);
  const shipping = pos(sale.shipping);
  const gift = pos(sale.giftWrap);
  const tax = pos(sale.tax);
  const pieces = Math.round(pos(sale.qty, 100_000)) || 1;
  const lines: FeeLine[] = [];
  const add = (label: string, amount: number, actual = false) => {
    if (amount > 0) lines.push({ label, amount: r2(amount), actual });
  };

  const simple = (label: string, ofSale: unknown, fixed: unknown) => {
    const pct = pos(ofSale);
    add(`${label} ${pct}%`, (pct / 100) * (items + shipping));
    add('Per-order fee', pos(fixed));
  };
  const takes: Record<keyof FeeTables, () => void> = {
    etsy() {
      const fee = { ...FEE_DEFAULTS.etsy, ...tables?.etsy };
      const goods = items + shipping + gift;
      const part = (pct: unknown, of: number) => (pos(pct) / 100) * of;
      add(`Listing renewal (${pieces} × ${fmt(pos(fee.listing))})`, pos(fee.listing) * pieces);
      add(`Transaction fee ${pos(fee.transaction)}%`, part(fee.transaction, goods));
      const known = sale.processingActual;
      if (typeof known === 'number' && Number.isFinite(known) && known >= 0)
        add('Payment processing (from Etsy)', known, true);
      else
        add(
          `Payment processing ${pos(fee.processingPct)}% + ${fmt(pos(fee.processingFixed))}`,
          part(fee.processingPct, goods + tax) + pos(fee.processingFixed),
        );
      if (sale.offsite) {
        const rate = fee.bigShop ? fee.offsiteBigPct : fee.offsitePct;
        add(`Offsite Ads ${pos(rate)}%`, Math.min(pos(fee.offsiteCap), part(rate, goods)));
      }
      if (fee.convert)
        add(`Currency conversion ${pos(fee.conversionPct)}%`, part(fee.conversionPct, goods + tax));
    },
    tiktok() {
      const { referralPct, fixed } = { ...FEE_DEFAULTS.tiktok, ...tables?.tiktok };
      simple('Referral fee', referralPct, fixed);
    },
    other() {
      const { pct, fixed } = { ...FEE_DEFAULTS.other, ...tables?.other };
      simple('Fee', pct, fixed);
    },
  };
  takes[Object.hasOwn(FEES_OF, sale.source) ? FEES_OF[sale.source as keyof typeof FEES_OF] : 'other']();
  return { total: r2(lines.reduce((sum, line) => sum + line.amount, 0)), lines };
}

/**
 * Takes a partial refund off an order's amounts. It's added to the discount, up to the price of the items. The rest is
 * taken off the shipping and the gift wrap.
 */
export function lessRefund(items: number, paid: Paid, refund: number): Paid {
  const off = (most: number) => {
    const part = Math.min(Math.max(0, most), refund);
    refund -= part;
    return part;
  };
  return {
    discount: r2(paid.discount + off(items - paid.discount)),
    shipping: r2(paid.shipping - off(paid.shipping)),
    giftWrap: r2(paid.giftWrap - off(paid.giftWrap)),
  };
}

/** Returns what an order earns, whatever its status is. Callers decide how a canceled order counts. */
export function orderMoney(order: OrderSums, context: CalcContext): OrderMoney {
  const highest = 100_000_000;
  const parts = eachCost(() => 0);
  let qty = 0;
  let unknown = 0;
  let sales = 0;
  let costs = 0;
  for (const [i, item] of (order.items ?? []).entries()) {
    const pieces = Math.round(pos(wantedOf(item), 100_000));
    qty += pieces;
    sales += pos(item.total, highest);
    const product = item.productId ? context.products?.find((p) => p.id === item.productId) : undefined;
    if (!product) {
      unknown += pieces;
      continue;
    }
    const cost = context.costOf?.(item, i) ?? pieceCost(product.recipe, context.stock, context.settings);
    const itemCost = costOf(cost, countsOf(order, item).all);
    costs += itemCost.total;
    for (const part of COST_PARTS) parts[part] += itemCost[part];
  }
  const charged = { shipping: pos(order.shipping, highest), giftWrap: pos(order.giftWrap, highest) };
  const off = pos(pos(order.discount, highest) - paidBackFor(order));
  // If a typed discount is higher than the price of the items, the rest is taken off the shipping and the gift
  // wrap.
  const over = order.byHand?.includes('discount') ? off - sales : 0;
  const { shipping, giftWrap } =
    over > 0 ? lessRefund(sales, { ...charged, discount: sales }, over) : charged;
  const items = Math.max(0, sales - off);
  const revenue = items + shipping + giftWrap;

  const typed = order.feesOverride == null ? NaN : Number(order.feesOverride);
  const fees: FeeBreakdown = Number.isFinite(typed)
    ? {
        total: r2(pos(typed, highest)),
        lines: [{ label: 'Fees (typed in)', amount: r2(pos(typed, highest)), actual: true }],
      }
    : feesFor({ ...order, items, shipping, giftWrap, qty, offsite: Boolean(order.offsite) }, context.fees);

  return {
    discount: r2(sales + charged.shipping + charged.giftWrap - revenue),
    revenue: r2(revenue),
    fees: fees.total,
    feeLines: fees.lines,
    costs: r2(costs),
    costParts: partsInCents(parts, costs),
    // Worked out from the rounded amounts, so that the shown numbers add up.
    profit: r2(r2(revenue) - fees.total - r2(costs)),
    qty,
    unknown,
    tax: r2(pos(order.tax, highest)),
  };
}

/** Rounds to cents, and half a cent away from zero. 1.005 is stored as slightly less, but still rounds to 1.01. */
export function r2(value: unknown): number {
  const n = Number(value);
  if (!Number.isFinite(n)) return 0;
  const cents = Math.round(Math.abs(n + 1e-9 * Math.sign(n)) * 100);
  return cents === 0 ? 0 : (Math.sign(n) * cents) / 100;
}

/** Created only once, because it is slow and a full board formats hundreds of amounts. */
const CENTS = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

export function money(value: unknown, currency?: string): string {
  const amount = r2(value);
  const digits = CENTS.format(Math.abs(amount));
  return `${amount < 0 ? '-' : ''}${currency ? symbolOf(currency) : symbol}${digits}`;
}

/** Sets the currency symbol for all amounts from now on. */
export function setSymbol(currency: string): string {
  return (symbol = symbolOf(currency));
}

function symbolOf(currency: string): string {
  return Object.hasOwn(CURRENCIES, currency) ? CURRENCIES[currency] : '$';
}

function fmt(amount: number): string {
  return symbol + amount.toFixed(2);
}

/** Returns a number between 0 and `cap`. Anything else counts as 0. */
function pos(value: unknown, cap = 1e9): number {
  const n = Number(value);
  return Number.isFinite(n) ? Math.min(cap, Math.max(0, n)) : 0;
}
