import { randomBytes } from 'node:crypto';
import { dayKey } from '../../../base/core/dates.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { fields, text } from '../../../base/core/read.js';
import type { ShopBook, ShopOrder, ShopSettings } from '../../core/book.js';
import type { ImportKind, ImportPreview } from '../../core/channels.js';
import { productMatcher } from '../../core/match.js';
import type { OrderMoney } from '../../core/moneycalc.js';
import { isShipped, isSummaryLine, wantedIn } from '../../core/orders.js';
import { otherCurrency } from '../../core/other_currency.js';
import { part, type Pace } from '../pace.js';
import { CAP } from '../records.js';
import type { Shop } from '../shop.js';
import { orderComparer, type ComparedOrder, type Remark } from './compare_order.js';
import { asIncoming, mergeFile, newestOf, type Choices, type Incoming } from './merge.js';
import { KIND_NAMES, readOrders } from './read_orders.js';
import {
  inOtherCurrency,
  otherCodes,
  shippedEarly,
  stillPrinted,
  stockNotTaken,
  typedWithoutNumber,
  UNNAMED,
} from './remarks.js';

/** How long a file is kept between its preview and its import, in milliseconds. */
const KEPT_FOR = 3_600_000;
const TWO_WEEKS = 14 * 86_400_000;

interface KeptFile {
  kind: ImportKind;
  orders: Incoming[];
  at: number;
}

/** Orders files that the seller has picked. Each file is previewed first, and imported if the seller agrees. */
export class Imports {
  private readonly files = new Map<string, KeptFile>();

  constructor(private readonly shop: Shop) {}

  async preview(bytes: Uint8Array, name: string, pace: Pace): Promise<ImportPreview> {
    const { shop } = this;
    const { kind, rows, skipped, warnings, orders: read } = await readOrders(bytes, part(pace, 0, 0.7));
    const { book } = shop;
    const last = newestOf(read);
    const compare = orderComparer({ book, now: shop.now() }, kind, last);
    const find = productMatcher(book.products);
    const compared: ComparedOrder[] = [];
    const fresh: ShopOrder[] = [];
    for (const [i, from] of read.entries()) {
      if (i % 50 === 0) await pace(0.7 + (0.3 * i) / read.length);
      const result = compare(asIncoming(from, shop.now()));
      compared.push(result);
      if (result.state !== 'new') continue;
      const { clean } = result.order;
      fresh.push({ ...clean, items: clean.items.map((item) => ({ ...item, productId: find(item) })) });
    }

    const countOf = (state: ComparedOrder['state']) => compared.filter((one) => one.state === state).length;
    const orders = compared.map(({ order }) => order);
    const first = read.reduce((earliest, { date }) => (date < earliest ? date : earliest), last);
    const range = last ? { from: first, to: last } : null;
    const unlinked = fresh.flatMap(({ items }) => wantedIn(items)).filter(({ productId }) => !productId);
    const unmatched = new Map<string, number>();
    for (const item of unlinked)
      if (!isSummaryLine(item.name)) unmatched.set(item.name, (unmatched.get(item.name) ?? 0) + item.qty);
    return {
      token: this.keep({ kind, orders, at: shop.now() }),
      kind,
      kindName: KIND_NAMES[kind],
      file: name.slice(0, 120),
      rows,
      range,
      missing: kind === 'etsy_orders' && range ? this.missing(orders, range) : [],
      orders: orders.length,
      fresh: fresh.length,
      update: countOf('changed'),
      same: countOf('same'),
      typedToo: compared.filter(({ state }) => state === 'typed').map(({ order }) => order.from.ref),
      cancelled: fresh.filter(({ status }) => status === 'cancelled').length,
      codes: fresh.reduce((sum, { codes }) => sum + codes.length, 0),
      skipped: skipped.slice(0, 50),
      skippedCount: skipped.length,
      warnings: [
        ...currencyWarnings(fresh, book.settings),
        ...remarksOn(compared, book),
        ...warnings,
        ...(unlinked.some((item) => isSummaryLine(item.name)) ? [UNNAMED] : []),
      ],
      unmatched: [...unmatched].slice(0, 40).map(([item, qty]) => ({ name: item, qty })),
      sample: fresh.slice(0, 8).map((order) => sampleOf(order, shop.sums.of(book).money(order))),
    };
  }

  async commit(
    token: unknown,
    links: unknown,
    typedToo: unknown,
    pace: Pace,
  ): Promise<{ added: number; updated: number }> {
    const { shop } = this;
    const kept = this.files.get(text(token));
    if (!kept) throw new PlainError('Pick the file again (the preview is too old).');
    shop.store.check();
    // If the seller clicks twice, the second call finds no file, and the orders come in once.
    this.files.delete(text(token));
    const counts = await this.merge(kept, { links: fields(links), typedToo: typedToo === true }, pace).catch(
      (error: unknown) => {
        this.files.set(text(token), kept);
        throw error;
      },
    );
    await shop.warm(pace);
    shop.follower?.wake();
    shop.emit({ what: 'changed', import: true });
    return counts;
  }

  private async merge(
    { orders, kind }: KeptFile,
    choices: Choices,
    pace: Pace,
  ): Promise<{ added: number; updated: number }> {
    const { shop } = this;
    for (;;) {
      const before = shop.book;
      const { book, ...done } = await mergeFile(
        before,
        orders,
        kind,
        choices,
        shop.now(),
        part(pace, 0, 0.5),
      );
      if (book.orders.length > CAP.orders)
        throw new PlainError(noRoom(CAP.orders - before.orders.length, done.added));
      await shop.store.prepare(book, part(pace, 0.5, 1));
      // The seller or a printer has changed the book meanwhile. Saving this one would undo that, so the merge starts
      // again.
      if (shop.book !== before) continue;
      shop.change(book);
      return done;
    }
  }

  private keep(file: KeptFile): string {
    for (const [token, { at }] of this.files) if (file.at - at > KEPT_FOR) this.files.delete(token);
    const token = randomBytes(9).toString('hex');
    this.files.set(token, file);
    return token;
  }

  /**
   * Returns the numbers of orders that the file should have, but lacks. They may have been canceled, because Etsy
   * leaves such orders out.
   */
  private missing(orders: Incoming[], range: { from: string; to: string }): string[] {
    const { from, to } = downloaded(range, this.shop.now());
    const there = new Set(orders.map((order) => order.from.ref));
    return this.shop.book.orders
      .filter(
        ({ source, status, date, ref }) =>
          // Without a number, a typed order can't be found in the file.
          ref !== '' &&
          source === 'etsy' &&
          status !== 'cancelled' &&
          date >= from &&
          date <= to &&
          !there.has(ref),
      )
      .slice(0, 50)
      .map(({ ref }) => ref);
  }
}

function currencyWarnings(orders: readonly ShopOrder[], settings: ShopSettings): string[] {
  const counts = new Map<string, number>();
  for (const order of orders) {
    const code = otherCurrency(order, settings);
    if (code) counts.set(code, (counts.get(code) ?? 0) + 1);
  }
  return [...counts].map(([code, n]) => inOtherCurrency(code, n, settings.currency));
}

function remarksOn(compared: readonly ComparedOrder[], book: ShopBook): string[] {
  const about = (remark: Remark, words: (refs: string[]) => string) => {
    const refs = compared
      .filter(({ remarks }) => remarks.includes(remark))
      .map(({ order }) => order.from.ref);
    return refs.length > 0 ? [words(refs)] : [];
  };
  const notLabeled = compared
    .filter(({ state, remarks }) => state === 'new' && !remarks.includes('maybe only labeled'))
    .map(({ order }) => order.clean);
  return [
    ...about('maybe typed', typedWithoutNumber),
    ...about('still printing', stillPrinted),
    ...about('half printed', (refs) => shippedEarly(refs, true)),
    ...(isMadeHere([...book.orders, ...notLabeled], book.settings)
      ? about('maybe only labeled', (refs) => shippedEarly(refs, false))
      : []),
    ...about('other code', otherCodes),
    ...about('stock not taken', (refs) => stockNotTaken(refs.length)),
  ];
}

function sampleOf(order: ShopOrder, money: OrderMoney): ImportPreview['sample'][number] {
  const { ref, date, buyer, items, status, codes } = order;
  return {
    ref,
    date,
    buyer,
    items: wantedIn(items).map(({ name, qty, total, productId }) => ({
      name,
      qty,
      total,
      productId,
      linked: productId !== null,
    })),
    money,
    status,
    codes: codes.length,
  };
}

/**
 * Whether the seller moves most orders over the board. Only then does an order that was shipped without being printed
 * here stand out. Other sellers import a file once a week, after they have printed and sent most of its orders.
 */
function isMadeHere(orders: ShopOrder[], { started }: ShopSettings): boolean {
  const isMoved = ({ history }: ShopOrder) => history.some(({ s, file }) => s !== 'new' && !file);
  const latest = orders
    .filter(({ source }) => source !== 'manual')
    .filter((order) => isMoved(order) || (isShipped(order.status) && order.date >= (started ?? '')))
    .slice(-50);
  return latest.filter(isMoved).length > latest.length / 2;
}

/**
 * Returns the days that an Orders file covers. Etsy's files cover a whole month or year, but lack the orders of the
 * last two weeks. The file's own first and last dates don't tell, because it leaves out canceled orders.
 */
function downloaded({ from, to }: { from: string; to: string }, now: number): { from: string; to: string } {
  // How many characters of the dates are compared: up to the month, or only the year.
  const letters = from.slice(0, 7) === to.slice(0, 7) ? 7 : 4;
  const complete = dayKey(now - TWO_WEEKS);
  const end = `${to.slice(0, letters)}-99`;
  return { from: from.slice(0, letters), to: end < complete ? end : to > complete ? to : complete };
}

function noRoom(room: number, added: number): string {
  return `Your shop book holds ${CAP.orders} orders, and this file has ${added} new one${added === 1 ? '' : 's'} (room for ${Math.max(0, room)}). Export the old ones for your accountant and remove them first, or import a shorter date range.`;
}
