import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { dayKey } from '../../src/base/core/dates.js';
import { needs } from '../../src/money/back/needs.js';
import type {
  MadeFor,
  Plate,
  PlateState,
  Product,
  ShopBook,
  ShopOrder,
  Source,
  Spool,
  StockItem,
} from '../../src/money/core/book.js';
import { BOOK_VERSION } from '../../src/money/core/book_version.js';
import { FEE_DEFAULTS } from '../../src/money/core/fees.js';
import { COLUMNS, type Column, type OrderItem } from '../../src/money/core/orders.js';
import { FINISHING } from '../../src/money/core/stock_entries.js';
import { findCodes } from '../../src/personalize/core/pcodec.js';
import type { PrintFor } from '../../src/printer/core/channels.js';
import { demoOffers, SOME_ORDERS } from './offers.js';

const DAY = 86_400_000;
const id = (kind: string, n: number) => kind + n.toString(16).padStart(12, '0');

const SPOOLS: [
  color: string,
  hex: string,
  brand: string,
  costPerKg: number,
  grams: number,
  material?: 'PETG',
][] = [
  ['Cream White', '#ece3cf', 'Polymaker', 22.99, 640],
  ['Galaxy Green', '#2c7a55', 'Sunlu', 19.5, 82],
  ['Night Blue', '#21418f', 'Polymaker', 22.99, 910],
  ['Terracotta', '#c4623c', 'Polymaker', 22.99, 455],
  ['Gold', '#d4a63a', 'Eryone', 25.32, 268],
  ['Pink', '#f08ab4', 'eSun', 18.99, 730],
  ['Black', '#20222b', 'Sunlu', 17.4, 520, 'PETG'],
  ['Lilac', '#a58bd6', 'Polymaker', 24.5, 388],
];
const PARTS: [name: string, unitCost: number, qty: number][] = [
  ['Key ring 25 mm', 0.06, 4],
  ['LED base, warm white', 2.4, 14],
  ['6 × 2 mm magnet', 0.05, 86],
];
const PACKAGING: [name: string, unitCost: number, qty: number][] = [
  ['Small mailer box', 0.62, 31],
  ['Padded mailer', 0.24, 58],
  ['Thank-you card', 0.08, 5],
];
/** `sells` is how often a product sells compared with the others. */
const PRODUCTS = [
  {
    name: 'Name keychain',
    price: 9.5,
    colors: [
      [2, 9],
      [0, 3],
    ],
    hours: 0.7,
    part: 0,
    pack: 1,
    sells: 20,
  },
  { name: 'Flexi dragon', price: 18, colors: [[1, 78]], hours: 5.5, pack: 0, sells: 14 },
  { name: 'Photo moon lamp', price: 39, colors: [[0, 124]], hours: 9.2, part: 1, pack: 0, sells: 10 },
  { name: 'Ghost planter', price: 16.5, colors: [[0, 92]], hours: 6, pack: 0, sells: 9 },
  { name: 'Castle dice tower', price: 32, colors: [[6, 212]], hours: 11.5, part: 2, pack: 0, sells: 6 },
  { name: 'Cake topper with name', price: 12, colors: [[4, 18]], hours: 1.2, pack: 1, sells: 4 },
  { name: 'Wave vase', price: 24, colors: [[3, 140]], hours: 7.5, pack: 0, sells: 0 },
  { name: 'Bee garden stake', price: 8, colors: [[4, 26]], hours: 1.6, pack: 1, sells: 0 },
] as const;
const BUYERS =
  'Hannah Price,Marco Bell,Priya Nair,Ella Lindqvist,Tom Whitfield,Grace Moreau,Noah Fischer,Amira Haddad,Ruth Kellerman,Jonas Weber,Carla Mendes,Dana Brooks,Leo Martin,Sofia Rossi,Ben Okafor,Ida Holm'.split(
    ',',
  );
/** How many of the newest orders are at each step. All older orders are shipped. */
const BOARD: Record<Column, number> = { new: 4, file: 3, printing: 2, done: 2, packed: 1, shipped: 0 };
const NEWEST = COLUMNS.flatMap((step) => Array<Column>(BOARD[step]).fill(step));

/** Returns My shop after four months of orders. */
export function demoShop(now = Date.now()): ShopBook {
  const spools = SPOOLS.map(([color, hex, brand, costPerKg, grams, material], i): Spool => ({
    id: id('sp', i),
    color,
    hex,
    brand,
    costPerKg,
    grams,
    material: material ?? 'PLA',
    full: color === 'Lilac' ? 750 : 1000,
    lowAt: null,
  }));
  const things = (kind: string, all: typeof PARTS) =>
    all.map(([name, unitCost, qty], i): StockItem => ({ id: id(kind, i), name, unitCost, qty, lowAt: null }));
  const products = PRODUCTS.map((product, i): Product => ({
    id: id('pd', i),
    name: product.name,
    price: product.price,
    match: [],
    recipe: {
      colors: product.colors.map(([spool, grams]) => ({ spool: id('sp', spool), grams })),
      parts: 'part' in product ? [{ id: id('pa', product.part), qty: 1 }] : [],
      packaging: [
        { id: id('pk', product.pack), qty: 1 },
        { id: id('pk', 2), qty: 1 },
      ],
      hours: product.hours,
      labourMin: 4,
    },
    model: null,
    modelName: '',
    created: dayKey(now - 130 * DAY),
  }));
  const book: ShopBook = {
    v: BOOK_VERSION,
    settings: {
      currency: 'USD',
      kwh: 0.18,
      power: 120,
      failure: 5,
      labourRate: 15,
      priceKg: 20,
      lowGrams: 150,
      lowCount: 5,
      phoneAlerts: true,
      changesFilament: false,
      started: dayKey(now - 130 * DAY),
    },
    fees: FEE_DEFAULTS,
    spools,
    parts: things('pa', PARTS),
    packaging: things('pk', PACKAGING),
    gone: [],
    products,
    orders: [],
    removed: [],
    alerted: [id('sp', 1), id('pa', 0), id('pk', 2)],
  };
  const orders = Array.from({ length: 150 }, (_, i) => order(i, now));
  return {
    ...book,
    orders: orders
      .map((one) =>
        one.status === 'done' || one.status === 'packed'
          ? { ...one, used: { [FINISHING]: needs(book, one) } }
          : one,
      )
      .reverse(),
  };
}

const plate = (n: number, state: PlateState, grams: number, hours: number, name = 'Moon lamp'): Plate => ({
  id: id('pl', n),
  stl: null,
  colored: null,
  sliced: 'f'.repeat(18),
  name,
  grams,
  seconds: hours * 3600,
  material: 'PLA',
  state,
});

/**
 * Puts two orders on a printer: one is printing, the other waits for its second plate. Returns which plate of which
 * order is printing.
 */
export function printsOn(dir: string, printer: string): PrintFor | null {
  const path = join(dir, 'money.json');
  if (!existsSync(path)) return null;
  const book = JSON.parse(readFileSync(path, 'utf8')) as ShopBook;
  const [waiting, now] = book.orders.filter(({ status }) => status === 'printing').slice(-2);
  const file = (...plates: Plate[]) => ({ madeFor: '', plates });
  const orders = book.orders.map((one) => {
    if (one === now) return { ...one, printer, file: file(plate(1, 'printing', 124, 2)) };
    if (one !== waiting) return one;
    return { ...one, printer, file: file(plate(2, 'printed', 96, 4.5), plate(3, 'todo', 58, 2.7)) };
  });
  writeFileSync(path, JSON.stringify({ ...book, orders }));
  return { order: now!.id, plate: id('pl', 1) };
}

/** Returns a number from 0 to 1 that looks random but is the same at each start. */
const chance = (n: number) => Math.abs(Math.sin(n * 12.9898) * 43758.5453) % 1;

/** Returns the order that is number `ago` counted back from the newest one. */
function order(ago: number, now: number): ShopOrder {
  const at = now - (ago * 0.62 + ago * ago * 0.0012) * DAY;
  const status = NEWEST[ago] ?? 'shipped';
  const source: Source = ago === 3 ? 'manual' : chance(ago) < 0.24 ? 'tiktok' : 'etsy';
  const item = (product: number, qty: number): OrderItem => ({
    name: PRODUCTS[product]!.name,
    sku: '',
    listingId: '',
    variations: '',
    qty,
    unit: PRODUCTS[product]!.price,
    total: PRODUCTS[product]!.price * qty,
    productId: id('pd', product),
    codes: [],
  });
  const first = pick(chance(ago + 0.3));
  const items = [item(first, first === 0 ? 1 + Math.floor(chance(ago + 0.7) * 3) : 1)];
  if (chance(ago + 0.5) > 0.8) items.push(item((first + 1) % 6, 1));
  if (source === 'manual')
    items.unshift({ ...item(0, 1), name: 'Mini fox, painted', total: 14, unit: 14, productId: null });
  const codes = ago === 0 ? findCodes(SOME_ORDERS, 20).filter((_, i) => i === 0 || i === 2) : [];
  if (codes.length > 0) items.splice(0, items.length, { ...item(0, 2), variations: codes.join(', '), codes });
  const shipped = status === 'shipped' ? at + 3 * DAY : null;
  const number = Math.floor(chance(ago + 0.1) * 1e6);
  return {
    id: id('or', ago),
    source,
    ref:
      source === 'etsy'
        ? String(3_492_000_000 + number)
        : source === 'tiktok'
          ? `576412098${String(300_000_000 + number)}`
          : '',
    date: dayKey(at),
    buyer: source === 'manual' ? 'Christmas market' : BUYERS[ago % BUYERS.length]!,
    items,
    currency: '',
    shipping: source === 'manual' ? 0 : items[0]!.total > 20 ? 7.2 : 4.5,
    tax: source === 'etsy' && chance(ago + 0.9) > 0.7 ? 2.2 : 0,
    discount: 0,
    giftWrap: 0,
    processingActual: null,
    feesOverride: null,
    offsite: false,
    status,
    printer: null,
    tracking: shipped ? `9400 1118 9956 ${String(1_000_000 + number)}` : '',
    note: ago === 4 ? 'Could you post it before Friday? Thank you!' : '',
    codes,
    file: shipped === null ? null : { madeFor: made(items), plates: printed(items, ago) },
    used: { [FINISHING]: [] },
    printState: null,
    history: [{ s: status, at: shipped ?? at }],
    shippedOn: shipped === null ? null : dayKey(shipped),
    added: at,
  };
}

const [KEYCHAIN] = demoOffers().offers.at(-1)!.designs;

/**
 * Returns what the items were made from. The keychains have the design of the newest order's codes. Otherwise the shop
 * would ask whether these codes are the right ones.
 */
function made(items: readonly OrderItem[]): MadeFor {
  return {
    note: '',
    items: items.map(({ qty }) => ({ count: qty, names: '', file: '' })),
    pieces: items.map(({ name, productId, qty }) => {
      const design = productId === id('pd', 0) ? KEYCHAIN!.name : null;
      return { code: null, name, productId, count: qty, design };
    }),
  };
}

/** Returns a printed plate for each of the items. */
const printed = (items: readonly OrderItem[], ago: number): Plate[] =>
  items.map(({ name, qty }, i) => {
    const { colors, hours } = PRODUCTS.find((one) => one.name === name)!;
    const grams = colors.reduce((sum, [, each]) => sum + each, 0);
    return plate(10 * ago + i, 'printed', grams * qty, hours * qty, name);
  });

function pick(share: number): number {
  let rest = share * PRODUCTS.reduce((sum, { sells }) => sum + sells, 0);
  return PRODUCTS.findIndex(({ sells }) => (rest -= sells) < 0);
}
