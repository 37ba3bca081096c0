import { createHash } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { plan } from '../../sync/core/plan.js';
import { canonical, item, type Changes, type Item, type Marks } from '../../sync/core/records.js';
import { changeShop, shopRecords } from '../../sync/core/shop_records.js';
import type { Fields, Json } from '../../base/core/result.js';
import type { Print } from '../../printer/core/prints.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { isCanceledAndMade } from '../core/history.js';
import { doubtsOf } from '../core/merge_orders.js';
import { isFinished, isOpen, STATUSES, type OrderStatus } from '../core/orders.js';
import { FINISHING, stockUsedBy } from '../core/stock_entries.js';
import { needsToFinish } from './needs.js';
import { Follower } from './follow.js';
import { asIncoming, mergeFile } from './import/merge.js';
import type { ImportedOrder } from './import/rows.js';
import { orderCalls } from './order_calls.js';
import { Shop } from './shop.js';
import type { MoneyStore } from './store.js';
import { readBook } from './whole_book.js';

/** For more weeks, set WEEKS=10000. For a certain week, set SEED=17 WEEKS=1. */
const WEEKS = Number(process.env.WEEKS ?? 120);
const FIRST = Number(process.env.SEED ?? 1);
/** In each of these weeks, three computers once ended up with different shops. */
const RARE = process.env.SEED ? [] : [81_000_206, 1_008_566, 1_024_578, 930_502_004];

const dice = vi.hoisted(() => ({ state: 1 }));
/** Ids also come from the seed, so that a week can be repeated. */
vi.mock('node:crypto', async (original) => ({
  ...(await original<typeof import('node:crypto')>()),
  randomBytes: (length: number) => Buffer.from(Array.from({ length }, () => roll(256))),
}));
function roll(sides: number): number {
  dice.state = (dice.state * 48_271) % 2_147_483_647;
  return Math.floor((dice.state / 2_147_483_647) * sides);
}
const one = <T>(of: readonly T[]): T => of[roll(of.length)]!;
afterEach(() => void vi.useRealTimers());

const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16);
const itemsOf = (book: unknown) =>
  new Map([...shopRecords(book as Fields)].map(([key, value]) => [key, item(value, digest)]));
const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T;

/**
 * Something that the seller did to an order. `over`: what had been done to it before on the same computer. Only that
 * may be replaced.
 */
interface Deed {
  ref: string;
  what: string;
  value: string;
  over: Set<Deed>;
  /** Whether it came from an orders file. */
  told: boolean;
}

interface Head {
  items: Map<string, Item>;
  deeds: Set<Deed>;
}

/** A computer with a shop. Book, calls and follower are real, but there are no files. */
class Computer {
  base = new Map<string, Marks>();
  prints: Print[] = [];
  deeds = new Set<Deed>();
  readonly shop: Shop;
  readonly calls: ReturnType<typeof orderCalls>;

  constructor(public book: ShopBook) {
    const store = { open: () => this.book, save: (next: ShopBook) => (this.book = next), check() {} };
    this.shop = new Shop({ store: store as unknown as MoneyStore, emit() {}, notify() {}, log: failed });
    this.calls = orderCalls(this.shop, { inModels: (path) => path as string }, () => this.follow());
  }

  copy(): Computer {
    const copy = new Computer(this.book);
    copy.base = new Map(this.base);
    copy.prints = copyOf(this.prints);
    copy.deeds = new Set(this.deeds);
    return copy;
  }

  /** Updates the orders from the printers' record, as My shop does when it opens. */
  follow(): void {
    const never = () => new Promise<never>(() => {});
    const before = this.book.orders;
    const follower = new Follower(this.shop, {
      prints: () => this.prints,
      onPrint: () => {},
      onOthersLook: () => {},
      answerNeeds: () => {},
      status: never,
    });
    follower.catchUp();
    follower.stop();
    this.moved(before);
  }

  did(ref: string, what: string, value: unknown, told = false): void {
    const over = new Set(
      [...this.deeds].filter((deed) => deed.ref === ref && (deed.what === what || what === 'removed')),
    );
    this.deeds.add({ ref, what, value: String(value), over, told });
  }

  /** Notes the steps that orders have taken since `before`. `told`: by an orders file. */
  moved(before: ShopBook['orders'], told = false): void {
    for (const { id, ref, status } of this.book.orders) {
      const old = before.find((order) => order.id === id);
      if (old && old.status !== status)
        this.did(ref, 'status', told && status === 'shipped' ? 'told' : status, told);
    }
  }

  /** Syncs as at a start of Pelmora: it first receives, then sends. */
  sync(head: Head): void {
    for (let tries = 0; ; tries++) {
      const planned = plan(this.base, itemsOf(this.book), head.items);
      this.note(planned.agreed);
      if (planned.take.size === 0) {
        for (const [key, sent] of planned.send) {
          if (sent) head.items.set(key, sent);
          else head.items.delete(key);
          this.note(new Map([[key, sent?.marks ?? null]]));
        }
        break;
      }
      if (tries > 3) throw new Error('It never settles');
      const changes: Changes = new Map([...planned.take].map(([key, { value }]) => [key, value]));
      this.book = readBook(copyOf(changeShop(this.book as unknown as Fields, changes))).book;
      this.note(new Map([...planned.take].map(([key, { base }]) => [key, base])));
    }
    for (const deed of head.deeds) this.deeds.add(deed);
    head.deeds = new Set(this.deeds);
    this.follow();
  }

  private note(changes: ReadonlyMap<string, Marks | null>): void {
    for (const [key, marks] of changes)
      if (marks) this.base.set(key, marks);
      else this.base.delete(key);
  }
}

function failed(...parts: unknown[]): never {
  throw parts.find((part) => part instanceof Error) ?? new Error(parts.join(' '));
}

const SPOOL = 'sp00000001';
const BOX = 'pk00000001';
const GRAMS: Record<string, number> = { Vase: 100, Tidy: 30, Lamp: 70 };
const START = readBook({
  v: 35,
  settings: { started: '2026-09-01' },
  spools: [{ id: SPOOL, material: 'PLA', grams: 50_000 }],
  packaging: [{ id: BOX, name: 'Box', qty: 500 }],
  products: Object.entries(GRAMS).map(([name, grams], i) => ({
    id: `pd0000000${i}`,
    name,
    recipe: { colors: [{ spool: SPOOL, grams }], packaging: [{ id: BOX, qty: 1 }] },
  })),
}).book;

/** All steps in order. "told" stands for "shipped" in an orders file. */
const WAY = STATUSES.flatMap((step) => (step === 'cancelled' ? ['told', step] : [step]));
const HAND = ['note', 'shipping', 'discount', 'tracking', 'items'] as const;

const sold = (name: string, qty: number) => ({
  name,
  qty,
  sku: '',
  listingId: '',
  variations: '',
  unit: 20,
  total: 20 * qty,
  codes: [],
});

const valueOf = (order: ShopOrder, field: string): string => {
  // `discountTyped` is the discount without later refunds.
  const value = field === 'discount' ? (order.discountTyped ?? 0) : order[field as keyof ShopOrder];
  if (field === 'items') return order.items.map(({ qty, name }) => `${qty} x ${name}`).join(', ');
  return typeof value === 'number' ? value.toFixed(2) : String(value);
};

type Say = (what: string) => void;

/** Lets something happen at the marketplace. */
function trade(market: ImportedOrder[], today: string): void {
  for (let i = roll(3); i >= 0; i--)
    market.push({
      source: 'tiktok',
      ref: `${9000 + market.length}`,
      date: today,
      buyer: 'Ann',
      items: [sold(one(Object.keys(GRAMS)), 1 + roll(2))],
      currency: '',
      shipping: 4.5,
      tax: 0,
      discount: 0,
      refunded: 0,
      status: 'new',
      shippedOn: null,
      codes: [],
    });
  const sale = one(market);
  const what = roll(6);
  if (what === 0) sale.discount = sale.refunded = sale.refunded! + 1 + roll(15);
  if (what === 1 && sale.status === 'new') Object.assign(sale, { status: 'shipped', shippedOn: today });
  if (what === 2 && sale.status === 'new') sale.status = 'cancelled';
}

async function bringIn(at: Computer, market: readonly ImportedOrder[], day: number, say: Say): Promise<void> {
  const file = market.filter(({ date }) => date >= `2026-09-0${Math.max(1, day - roll(4))}`);
  const read = file.map((from) => asIncoming(copyOf(from), Date.now()));
  const before = at.book.orders;
  const choices = { links: {}, typedToo: false };
  at.book = copyOf((await mergeFile(at.book, read, 'tiktok', choices, Date.now(), async () => {})).book);
  at.moved(before, true);
  say(`brings in ${file.length} orders`);
}

async function print(at: Computer, { id, ref, status, file }: ShopOrder, say: Say): Promise<void> {
  const isSentAgain = status === 'shipped' && (file?.again === true || roll(6) === 0);
  if (!isOpen(status) && !isSentAgain) return;
  if (!file || (isSentAgain && !file.again) || roll(8) === 0) {
    const before = at.book.orders;
    await at.calls.order_file(
      id,
      Array.from({ length: 1 + roll(2) }, (_, i) => ({ stl: `${i}.stl` })),
      undefined,
    );
    at.moved(before);
    say(`${ref} gets a file`);
  }
  const plate = at.shop.order(id).file!.plates.find(({ state, extra }) => state === 'todo' && !extra);
  if (!plate) return;
  const now = Date.now();
  at.prints.push({
    id: `print${digest(`${roll(1e9)}`)}`,
    printer: 'pr',
    file: 'x',
    name: 'x',
    for: { order: id, plate: plate.id },
    sent: now,
    started: now,
    seen: true,
    ended: null,
  });
  say(`${ref} prints plate ${plate.id}`);
  at.follow();
}

/** Does one random thing on a computer. */
async function work(at: Computer, market: ImportedOrder[], day: number, say: Say): Promise<void> {
  const { orders } = at.book;
  if (roll(4) === 0 || orders.length === 0) return bringIn(at, market, day, say);
  const isThere = new Set(orders.map(({ ref }) => ref));
  const isGone = (ref: string) => at.book.removed.some((order) => order.ref === ref);
  const known = new Set([...isThere, ...[...at.deeds].map(({ ref }) => ref).filter((ref) => !isGone(ref))]);
  const unknown = market.find(({ ref }) => !known.has(ref));
  if (unknown && roll(8) === 0) {
    const { ref, date, items } = unknown;
    await at.calls.order_save({ source: 'tiktok', ref, date, items });
    at.did(
      ref,
      'items',
      valueOf(
        at.book.orders.find((known) => known.ref === ref)!,
        'items',
      ),
    );
    return say(`${ref} is typed`);
  }
  const order = one(orders);
  const { id, ref, status } = order;
  const what = roll(20);
  if (what < 6) {
    // The seller sometimes goes back a step, but not with an order that was sent or canceled.
    if (status === 'shipped' || status === 'cancelled') return;
    const steps = WAY.filter((step) => step !== 'told');
    const step = one(roll(6) ? steps.slice(steps.indexOf(status) + 1) : steps) as OrderStatus;
    if (step === status) return;
    await at.calls.order_status(id, step);
    at.did(ref, 'status', step);
    return say(`${ref} ${status} -> ${step}`);
  }
  if (what < 12) return print(at, order, say);
  if (what < 14) {
    const going = at.prints.find(({ ended }) => !ended);
    if (!going) return;
    going.ended = { how: roll(5) ? 'done' : 'failed', at: Date.now(), progress: 40 };
    say(`print of ${going.for!.plate} ${going.ended.how}`);
    return at.follow();
  }
  if (what === 14) {
    const printed = order.file?.plates.find(({ state }) => state !== 'todo');
    if (!printed || !isOpen(status)) return;
    const before = at.book.orders;
    const state = roll(2) ? 'todo' : 'printed';
    await at.calls.plate_is(id, printed.id, state);
    at.moved(before);
    return say(`${ref} plate ${printed.id} is ${state}`);
  }
  if (what === 15) {
    if (roll(3)) return;
    await at.calls.order_remove(id);
    at.did(ref, 'removed', '');
    return say(`${ref} is removed`);
  }
  if (what === 16 && doubtsOf(order).length > 0) {
    await at.calls.order_save({ id, settled: true });
    for (const deed of at.deeds)
      if (deed.ref === ref && deed.value === valueOf(order, deed.what))
        for (const other of at.deeds)
          if (other !== deed && other.ref === ref && other.what === deed.what) deed.over.add(other);
    if (isCanceledAndMade(order.history)) at.did(ref, 'status', status);
    return say(`${ref} is right as it is`);
  }
  if (what === 17) {
    const product = one([null, ...at.book.products.map((known) => known.id)]);
    await at.calls.order_link(id, 0, product, false);
    return say(`${ref} has product ${product}`);
  }
  const field = one(HAND);
  // Nobody adds items to a canceled order.
  if (field === 'items' && status === 'cancelled') return;
  const value = {
    note: `Note ${roll(1e6)}`,
    shipping: 1 + roll(900) / 100,
    discount: 1 + roll(900) / 100,
    tracking: `94${roll(1e6)}`,
    items: [...order.items.slice(0, 1 + roll(2)), { ...sold(one(Object.keys(GRAMS)), 1 + roll(50)) }],
  }[field];
  await at.calls.order_save({ id, [field]: value });
  const typed = valueOf(at.shop.order(id), field);
  at.did(ref, field, typed);
  say(`${ref} ${field} = ${typed}`);
}

/** Returns everything that is wrong with a shop after all computers have synced. */
function faults(computers: readonly Computer[]): string[] {
  const [{ book, deeds }] = computers as [Computer];
  const found = new Set<string>();
  if (computers.some((other) => seen(other) !== seen(computers[0]!))) found.add('not alike');

  const over = new Set([...deeds].flatMap((deed) => [...deed.over]));
  const removed = new Set([...deeds].flatMap(({ what, ref }) => (what === 'removed' ? [ref] : [])));
  const last = new Map<string, Deed[]>();
  for (const deed of deeds) {
    const key = `${deed.ref} ${deed.what}`;
    // A removed order may lack changes that came from an orders file, because the next file repeats them.
    if (!over.has(deed) && deed.what !== 'removed' && !(deed.told && removed.has(deed.ref)))
      last.set(key, [...(last.get(key) ?? []), deed]);
  }
  for (const said of last.values()) {
    const [{ ref, what }] = said as [Deed];
    const order = book.orders.find((known) => known.ref === ref);
    if (order)
      for (const fault of faultsOf(order, what, [...new Set(said.map(({ value }) => value))]))
        found.add(fault);
    else if (said.some(({ told }) => !told)) found.add('order gone');
  }

  const prints = computers.flatMap((at) => at.prints).filter(({ ended }) => ended);
  const noted = new Set(book.orders.flatMap((order) => Object.keys(order.used)));
  const gone = [...deeds].some(({ what }) => what === 'removed');
  if (!gone && prints.some(({ id }) => !noted.has(id))) found.add('print without its order');

  const used: Record<string, number> = { [SPOOL]: 0, [BOX]: 0 };
  for (const { id, amount } of [...book.orders, ...book.removed].flatMap(stockUsedBy)) used[id]! += amount;
  for (const order of book.orders) {
    const isUsed =
      isFinished(order.status) &&
      !order.file?.again &&
      order.history.some(({ s }) => s === 'done' || s === 'packed');
    if (
      isUsed &&
      canonical(needsToFinish(book, order) as unknown as Json) !==
        canonical((order.used[FINISHING] ?? null) as unknown as Json)
    )
      found.add('stock of an order');
    if (!isFinished(order.status) && order.used[FINISHING])
      found.add('stock of an order that is not finished');
  }
  const [spool, box] = [book.spools[0]!, book.packaging[0]!];
  const more = Object.values(spool.refills ?? {}).reduce((sum, grams) => sum + grams, 0);
  if (Math.abs(spool.grams - (50_000 + more - used[SPOOL]!)) > 0.05) found.add('grams');
  if (Math.abs(box.qty - (500 - used[BOX]!)) > 0.01) found.add('boxes');
  return [...found];
}

/** `values`: the last values that were typed without knowing each other. */
function faultsOf(order: ShopOrder, what: string, values: readonly string[]): string[] {
  const doubts = JSON.stringify([order.doubts, doubtsOf(order)]);
  if (what === 'status') {
    const places = values.map((value) => WAY.indexOf(value));
    const isMade = values.some((value) => !['new', 'file', 'told', 'cancelled'].includes(value));
    return [
      WAY.indexOf(order.status) < Math.max(...places) ? `${WAY[Math.max(...places)]} undone` : '',
      values.includes('cancelled') && isMade && !/cancel/.test(doubts) ? 'canceled and made: not asked' : '',
    ].filter(Boolean);
  }
  const now = valueOf(order, what);
  // A single item was typed together with its order. The marketplace's file has the same item, so it can't get lost.
  const isInFile = (value: string) => what === 'items' && !value.includes(', ');
  return values.every((value) => value === now || isInFile(value) || doubts.includes(value))
    ? []
    : [`${what} by hand lost`];
}

/** Returns the shop as the seller sees it, without its history. */
function seen({ book: { orders, spools, packaging } }: Computer): string {
  const hidden = { cameIn: 0, added: 0, history: [], written: {}, used: {}, forgone: [] };
  const shown = orders.toSorted((a, b) => (a.id < b.id ? -1 : 1)).map((order) => ({ ...order, ...hidden }));
  const left = spools.map((spool) => ({ ...spool, refills: {} }));
  return canonical(copyOf({ left, packaging, orders: shown }) as unknown as Json);
}

const turns = <T>(of: readonly T[]): T[][] =>
  of.length < 2
    ? [[...of]]
    : of.flatMap((first) => turns(of.filter((other) => other !== first)).map((rest) => [first, ...rest]));

/** Lets all computers sync, in every possible order. */
function ends(computers: readonly Computer[], head: Head): { computers: Computer[]; head: Head }[] {
  return turns(computers.map((_, i) => i)).map((order) => {
    const state = { items: new Map(head.items), deeds: new Set(head.deeds) };
    const copies = computers.map((at) => at.copy());
    for (let round = 0; round < 6; round++) for (const who of order) copies[who]!.sync(state);
    return { computers: copies, head: state };
  });
}

/** Returns the records that differ. */
function differences(a: ShopBook, b: ShopBook): string[] {
  const [x, y] = [a, b].map((book) => itemsOf(copyOf(book))) as [Map<string, Item>, Map<string, Item>];
  return [...new Set([...x.keys(), ...y.keys()])].flatMap((key) => {
    const [one, other] = [x.get(key)?.value ?? {}, y.get(key)?.value ?? {}];
    return Object.keys({ ...one, ...other })
      .filter((field) => canonical(one[field] ?? null) !== canonical(other[field] ?? null))
      .map(
        (field) => `${key} ${field}: ${canonical(one[field] ?? null)} or ${canonical(other[field] ?? null)}`,
      );
  });
}

async function week(seed: number, count: number): Promise<{ found: string[]; log: string[] }> {
  dice.state = (seed * 7919 + count) % 2_147_483_647;
  for (let i = 0; i < 5; i++) roll(2);
  const log: string[] = [];
  let head: Head = { items: new Map(), deeds: new Set() };
  let computers = Array.from({ length: count }, () => new Computer(START));
  for (const at of computers) at.sync(head);
  const market: ImportedOrder[] = [];
  const offline = roll(count);
  const slow = roll(count);
  for (let day = 1; day <= 7; day++) {
    vi.setSystemTime(Date.UTC(2026, 8, day, 8));
    trade(market, `2026-09-0${day}`);
    for (let i = 0; i < 3 + roll(8); i++) {
      vi.setSystemTime(Date.now() + 60_000 * (1 + roll(20)));
      const who = roll(count);
      const say = (what: string) => void log.push(`day ${day} computer ${who}: ${what}`);
      const now = Date.now();
      // One computer's clock is an hour slow.
      if (who === slow) vi.setSystemTime(now - 3_600_007);
      await work(computers[who]!, market, day, say);
      computers[who]!.follow();
      vi.setSystemTime(now);
      if (roll(6) || (who === offline && day <= 4)) continue;
      computers[who]!.sync(head);
      say('syncs');
    }
    if (day % 3 !== 1 || (roll(2) && day < 7)) continue;
    const all = ends(computers, head);
    const found = new Set(all.flatMap((end) => faults(end.computers)));
    const [first, ...others] = all.map((end) => end.computers[0]!);
    const other = others.find((one) => seen(one) !== seen(first!));
    if (other) found.add('depends on who syncs first');
    log.push(`day ${day}: all sync`, ...(other ? differences(first!.book, other.book) : []));
    if (found.size > 0) return { found: [...found], log };
    ({ computers, head } = one(all));
  }
  return { found: [], log };
}

test.each([2, 3])(
  'after any week on %i computers, all of them end up with the same correct shop, whichever syncs first',
  async (count) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const wrong: string[] = [];
    const weeks = Math.ceil(WEEKS / (count === 2 ? 1 : 6));
    const seeds = [...RARE, ...Array.from({ length: weeks }, (_, i) => FIRST + i)];
    for (const seed of seeds) {
      const { found, log } = await week(seed, count);
      // For a single week, everything is printed. For many weeks, only the differences are.
      const told =
        WEEKS === 1 ? log : log.slice(log.findLastIndex((line) => line.endsWith(' all sync'))).slice(1, 4);
      if (found.length > 0)
        wrong.push([`SEED=${seed} ${found.join('; ')}`, ...told].join('\n').slice(0, 9000));
    }
    expect(wrong.join('\n'), `${wrong.length} of ${seeds.length} weeks`).toBe('');
  },
);
