import { everyField, fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { dayKey } from '../../base/core/dates.js';
import {
  HAND_FIELDS,
  PLATE_STATES,
  type Doubt,
  type GoneStock,
  type MadeFor,
  type OrderFile,
  type Plate,
  type Product,
  type Recipe,
  type Refills,
  type ShopOrder,
  type ShopSettings,
  type Source,
  type Spool,
  type StockItem,
} from '../core/book.js';
import { FEE_DEFAULTS, type FeeTables } from '../core/fees.js';
import type { Step } from '../core/history.js';
import { CURRENCIES, MATERIALS, SOURCES } from '../core/moneycalc.js';
import {
  isStep,
  MOST_WORDS,
  STATUSES,
  STOCK_KINDS,
  type OrderItem,
  type StockKind,
  type StockLine,
} from '../core/orders.js';
import type { EarlierFile } from '../core/counts.js';
import { thousandths } from '../core/stock_entries.js';
import { amount, day, isId, LATEST, maybe, oneOf, ownId, str, whole, within } from './values.js';

/*
 * Everything that enters the book is cleaned here: what the page sends, what an orders file brings, and the book's
 * own file, which somebody may have edited. So no odd value gets into a sum.
 */

export const CAP = {
  spools: 300,
  parts: 300,
  packaging: 100,
  gone: 10_000,
  products: 1000,
  orders: 20_000,
  match: 300,
  items: 200,
  history: 30,
  forgone: 1000,
  codes: 200,
  plates: 200,
  doubts: 300,
  written: 50,
  removed: 200,
} as const;

export const PREFIX = { spools: 'sp', parts: 'pa', packaging: 'pk' } as const;

export function cleanSettings(value: unknown): ShopSettings {
  const s = fields(value);
  return everyField({
    currency: oneOf(s.currency, Object.keys(CURRENCIES), 'USD'),
    kwh: within(s.kwh, 0, 10, 0.2),
    power: within(s.power, 0, 5000, 120),
    failure: within(s.failure, 0, 50, 5),
    labourRate: within(s.labourRate, 0, 1000, 0),
    priceKg: within(s.priceKg, 0, 1000, 20),
    lowGrams: within(s.lowGrams, 0, 5000, 150),
    lowCount: within(s.lowCount, 0, 10_000, 5),
    phoneAlerts: s.phoneAlerts !== false,
    changesFilament: s.changesFilament === true,
    started: day(s.started),
  });
}

const MOST_FEE: Readonly<Record<string, number>> = {
  listing: 10,
  processingPct: 20,
  processingFixed: 10,
  offsiteCap: 10_000,
  conversionPct: 20,
  fixed: 100,
};

function cleanTable<T extends FeeTables[keyof FeeTables]>(value: unknown, defaults: T): T {
  const table = fields(value);
  const clean: Fields = {};
  for (const [key, fallback] of Object.entries(defaults)) {
    const own = table[key];
    if (typeof fallback === 'number') clean[key] = within(own, 0, MOST_FEE[key] ?? 50, fallback);
    else if (typeof fallback === 'boolean') clean[key] = own === true;
    else clean[key] = key === 'checked' && (own === '' || day(own)) ? own : fallback;
  }
  return clean as T;
}

export function cleanFees(value: unknown): FeeTables {
  const tables = fields(value);
  return everyField({
    etsy: cleanTable(tables.etsy, FEE_DEFAULTS.etsy),
    tiktok: cleanTable(tables.tiktok, FEE_DEFAULTS.tiktok),
    other: cleanTable(tables.other, FEE_DEFAULTS.other),
  });
}

const unlessEmpty = <T extends object>(value: T): T | undefined =>
  Object.keys(value).length > 0 ? value : undefined;

/** Rounds to hundredths of a cent. A part may be a gram of wax, which costs 0.0148. */
const stockPrice = (price: unknown) => Math.round(within(price, 0, 100_000, 0) * 10_000) / 10_000;

function cleanRefills(value: unknown): Refills | undefined {
  const clean = Object.entries(fields(value)).map(([id, more]) => [
    id,
    thousandths(within(more, -1e6, 1e6, 0)),
  ]);
  return unlessEmpty(Object.fromEntries(clean) as Refills);
}

export function cleanSpool(value: unknown): Spool {
  const s = fields(value);
  return everyField({
    id: ownId(s.id, PREFIX.spools),
    material: oneOf(s.material, MATERIALS, 'PLA'),
    color: str(s.color, 40) || 'Color',
    hex: typeof s.hex === 'string' && /^#[0-9a-f]{6}$/i.test(s.hex) ? s.hex.toLowerCase() : '#cccccc',
    brand: str(s.brand, 40),
    grams: thousandths(within(s.grams, -100_000, 100_000, 0)),
    refills: cleanRefills(s.refills),
    full: whole(s.full, 1, 100_000, 1000),
    costPerKg: amount(s.costPerKg, 100_000, 20),
    lowAt: maybe(s.lowAt, (line) => within(line, 0, 100_000, null)),
  });
}

export function cleanThing(value: unknown, kind: 'parts' | 'packaging'): StockItem {
  const s = fields(value);
  return everyField({
    id: ownId(s.id, PREFIX[kind]),
    name: str(s.name, 60) || (kind === 'parts' ? 'Part' : 'Packaging'),
    qty: thousandths(within(s.qty, -1e6, 1e6, 0)),
    refills: cleanRefills(s.refills),
    unitCost: stockPrice(s.unitCost),
    lowAt: maybe(s.lowAt, (line) => within(line, 0, 1e6, 0)),
  });
}

export function cleanGone(value: unknown): GoneStock {
  const g = fields(value);
  return everyField({
    id: ownId(g.id, ''),
    like: str(g.like, 20),
    material: g.material === undefined ? undefined : oneOf(g.material, MATERIALS, 'PLA'),
    price: stockPrice(g.price),
    on: day(g.on) ?? '',
  });
}

export function cleanRecipe(value: unknown): Recipe {
  const r = fields(value);
  const things = (lines: unknown) =>
    list(lines)
      .filter(isRecord)
      .flatMap(({ id, qty }) => (isId(id) ? [{ id, qty: within(qty, 0, 10_000, 1) }] : []))
      .slice(0, 20);
  return everyField({
    colors: list(r.colors)
      .filter(isRecord)
      .flatMap(({ spool, grams }) =>
        isId(spool) ? [{ spool, grams: thousandths(within(grams, 0, 100_000, 0)) }] : [],
      )
      .slice(0, 8),
    parts: things(r.parts),
    packaging: things(r.packaging),
    hours: Math.round(within(r.hours, 0, 10_000, 0) * 1000) / 1000,
    labourMin: within(r.labourMin, 0, 600, 0),
  });
}

export function cleanProduct(value: unknown): Product {
  const p = fields(value);
  const names = list(p.match).map((name) => str(name, 200));
  return everyField({
    id: ownId(p.id, 'pd'),
    name: str(p.name, 80) || 'Product',
    price: amount(p.price, 1e6),
    match: [...new Set(names.filter((name) => name !== ''))].slice(-CAP.match),
    recipe: cleanRecipe(p.recipe),
    model: typeof p.model === 'string' && p.model !== '' && p.model.length < 1024 ? p.model : null,
    modelName: str(p.modelName, 80),
    nameOptional: p.nameOptional === true || undefined,
    created: day(p.created),
  });
}

function cleanCodes(value: unknown): string[] {
  return list(value)
    .map((code) => str(code, 300))
    .filter((code) => /^qx ?[\dil|]/i.test(code))
    .slice(0, CAP.codes);
}

export function cleanItem(value: unknown): OrderItem {
  const i = fields(value);
  return everyField({
    name: str(i.name, 200) || 'Item',
    sku: str(i.sku, 64),
    listingId: str(i.listingId, 24),
    variations: str(i.variations, MOST_WORDS),
    qty: whole(i.qty, 1, 100_000, 1),
    unit: amount(i.unit, 1e8, 0, -1e8),
    total: amount(i.total),
    productId: isId(i.productId) ? i.productId : null,
    codes: cleanCodes(i.codes),
    canceled: Number(i.canceled) > 0 ? whole(i.canceled, 0, 100_000, 0) : undefined,
  });
}

function cleanFile(file: unknown): OrderFile | null {
  if (!isRecord(file)) return null;
  return everyField({
    madeFor: isRecord(file.madeFor) ? cleanMadeFor(file.madeFor) : null,
    plates: list(file.plates).slice(0, CAP.plates).map(cleanPlate),
    again: file.again === true || undefined,
    earlier: unlessEmpty(list(file.earlier).slice(-CAP.plates).map(cleanEarlier)),
    begun: typeof file.begun === 'number' ? within(file.begun, 0, LATEST, 0) : undefined,
  });
}

function cleanEarlier(value: unknown): EarlierFile {
  const { id, pieces } = fields(value);
  const count = (of: unknown) => within(of, 0, 1e6, 0);
  const made = Object.entries(fields(pieces)).map(([product, of]) => [
    str(product, 40),
    { made: count(fields(of).made), sent: count(fields(of).sent) },
  ]);
  return everyField({ id: str(id, 40), pieces: Object.fromEntries(made) as EarlierFile['pieces'] });
}

function cleanMadeFor({ note, items, pieces }: Fields): MadeFor {
  const count = (of: unknown) => whole(of, 0, 100_000, 0);
  return everyField({
    note: str(note, 20),
    items: list(items)
      .map(fields)
      .slice(0, CAP.items)
      .map((item) =>
        everyField({ count: count(item.count), names: str(item.names, 20), file: str(item.file, 300) }),
      ),
    pieces: list(pieces)
      .map(fields)
      .slice(0, CAP.items + CAP.codes)
      .map((piece) =>
        everyField({
          code: str(piece.code, 300) || null,
          name: str(piece.name, 200),
          productId: isId(piece.productId) ? piece.productId : null,
          count: count(piece.count),
          design: piece.design == null ? piece.design : str(piece.design, 60),
        }),
      ),
  });
}

export function cleanPlate(value: unknown): Plate {
  const p = fields(value);
  return everyField({
    id: ownId(p.id, 'pl'),
    stl: str(p.stl, 1024) || null,
    colored: str(p.colored, 1024) || null,
    sliced: str(p.sliced, 40) || null,
    name: str(p.name),
    grams: maybe(p.grams, (n) => within(n, 0, 1e6, null)),
    seconds: maybe(p.seconds, (n) => within(n, 0, 1e8, null)),
    material: str(p.material, 20),
    color: str(p.color) || undefined,
    state: oneOf(p.state, PLATE_STATES, 'todo'),
    print: typeof p.print === 'string' ? str(p.print, 40) : undefined,
    alsoPrints: unlessEmpty(list(p.alsoPrints).map((print) => str(print, 40))),
    unseen: typeof p.unseen === 'string' ? str(p.unseen, 40) : undefined,
    extra: p.extra === true || undefined,
  });
}

function cleanLines(value: unknown): StockLine[] {
  return list(value)
    .filter(isRecord)
    .flatMap(({ kind, id, amount: of }) =>
      STOCK_KINDS.includes(kind as StockKind) && isId(id)
        ? [everyField({ kind: kind as StockKind, id, amount: within(of, -1e6, 1e6, 0) })]
        : [],
    );
}

function cleanStep(value: unknown): Step[] {
  const { s, at, file, also } = fields(value);
  if (!isStep(s)) return [];
  return [
    everyField({
      s,
      at: within(at, 0, LATEST, 0),
      file: file === true || undefined,
      also: also === true || undefined,
    }),
  ];
}

const cleanDoubt = (doubt: unknown): Doubt =>
  isRecord(doubt) ? { otherValue: str(doubt.otherValue, MOST_WORDS) } : str(doubt, 5000);

export function cleanOrder(value: unknown, now = Date.now()): ShopOrder {
  const o = fields(value);
  const fee = (of: unknown) => maybe(of, (n) => amount(n));
  const known = (of: unknown) => (typeof of === 'number' ? amount(of) : undefined);
  const doubts = Object.entries(fields(o.doubts)).slice(0, CAP.doubts);
  const written = Object.entries(fields(o.written)).map(([field, times]) => [
    str(field, 20),
    list(times)
      .map((at) => within(at, 0, LATEST, 0))
      .slice(-CAP.written),
  ]);
  const used = Object.entries(fields(o.used)).map(([cause, lines]) => [str(cause, 40), cleanLines(lines)]);
  return everyField({
    id: ownId(o.id, 'or'),
    source: oneOf(o.source, Object.keys(SOURCES) as Source[], 'manual'),
    // Marketplaces show the number with "#", but their files don't have it.
    ref: str(o.ref, 64).replace(/^#\s*/, ''),
    date: day(o.date) ?? dayKey(now),
    buyer: str(o.buyer, 80),
    items: list(o.items).slice(0, CAP.items).map(cleanItem),
    currency: typeof o.currency === 'string' && /^[A-Z]{3}$/.test(o.currency) ? o.currency : '',
    shipping: amount(o.shipping),
    tax: amount(o.tax),
    discount: amount(o.discount),
    giftWrap: amount(o.giftWrap),
    discountTyped: known(o.discountTyped),
    refunded: known(o.refunded),
    soldFor: known(o.soldFor),
    processingActual: fee(o.processingActual),
    feesOverride: fee(o.feesOverride),
    offsite: o.offsite === true,
    status: oneOf(o.status, STATUSES, 'new'),
    printer: typeof o.printer === 'string' && /^pr[0-9a-f]{12}$/.test(o.printer) ? o.printer : null,
    tracking: str(o.tracking, 60),
    note: str(o.note, MOST_WORDS),
    codes: cleanCodes(o.codes),
    file: cleanFile(o.file),
    used: Object.fromEntries(used) as ShopOrder['used'],
    printState: isRecord(o.printState)
      ? {
          state: str(o.printState.state, 40),
          progress: maybe(o.printState.progress, (n) => within(n, 0, 100, null)),
          at: within(o.printState.at, 0, LATEST, 0),
          problem: o.printState.problem === true,
        }
      : null,
    history: list(o.history).flatMap(cleanStep).slice(-CAP.history),
    shippedOn: day(o.shippedOn),
    added: within(o.added, 0, LATEST, now),
    cameIn: typeof o.cameIn === 'number' ? within(o.cameIn, 0, LATEST, 0) : undefined,
    byHand: unlessEmpty(HAND_FIELDS.filter((field) => list(o.byHand).includes(field))),
    written: unlessEmpty(Object.fromEntries(written) as Record<string, number[]>),
    doubts: unlessEmpty(Object.fromEntries(doubts.map(([key, doubt]) => [str(key, 40), cleanDoubt(doubt)]))),
    forgone: Array.isArray(o.forgone)
      ? o.forgone.slice(0, CAP.forgone).map((deed) => str(deed, 60))
      : undefined,
  });
}
