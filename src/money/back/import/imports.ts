import { randomBytes } from 'node:crypto';
import { dayKey } from '../../../base/core/dates.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { fields, text } from '../../../base/core/read.js';
import type { ImportKind, ImportPreview } from '../../core/channels.js';
import type { ShopOrder, ShopSettings } from '../../core/book.js';
import { isFinished, isShipped, isSummaryLine, wantedIn } from '../../core/orders.js';
import { isHalfPrinted, isOnPrinter } from '../../core/plates.js';
import { otherCurrency } from '../../core/other_currency.js';
import { numberOf, typedNumber } from '../../core/same_order.js';
import { matcher } from '../../core/match.js';
import { part, type Pace } from '../pace.js';
import { CAP } from '../records.js';
import type { Shop } from '../shop.js';
import { needs } from '../needs.js';
import { hasUsed } from '../used.js';
import {
  incoming,
  mergeFile,
  missingLines,
  newCodes,
  newestOf,
  news,
  type Choices,
  type Incoming,
} from './merge.js';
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

const KEPT_FOR = 3_600_000;
const DAY = 86_400_000;
const TWO_WEEKS = 14 * DAY;
/** Who buys a label early sends the parcel soon after. */
const LABEL_KEEPS = 3 * DAY;

interface Kept {
  kind: ImportKind;
  orders: Incoming[];
  at: number;
}

/** Orders files between the seller's look at what they bring and the go-ahead. */
export class Imports {
  private readonly files = new Map<string, Kept>();

  constructor(private readonly shop: Shop) {}

  async preview(bytes: Uint8Array, name: string, pace: Pace): Promise<ImportPreview> {
    const { shop } = this;
    const file = await readOrders(bytes, part(pace, 0, 0.7));
    const { kind } = file;
    const { book } = shop;
    const find = matcher(book.products);
    const known = new Map(book.orders.map((order) => [numberOf(order), order]));
    const typed = new Map(book.orders.map((order) => [typedNumber(order), order]));
    const typedToo: string[] = [];
    const unnumbered = new Set(
      book.orders.filter(({ ref, status }) => ref === '' && status !== 'cancelled').map(saleOf),
    );
    const alike: string[] = [];
    const orders: Incoming[] = [];
    const sample: ShopOrder[] = [];
    const unmatched = new Map<string, number>();
    const count = { fresh: 0, update: 0, cancelled: 0, codes: 0 };
    const currencies = new Map<string, number>();
    let unnamed = false;
    let untaken = 0;
    const early: string[] = [];
    const labeled: string[] = [];
    const others: ShopOrder[] = [];
    const labelDay = dayKey(shop.now() - LABEL_KEEPS);
    const printing: string[] = [];
    const recoded: string[] = [];
    let first = '9999';
    const last = newestOf(file.orders);

    for (const [i, from] of file.orders.entries()) {
      if (i % 50 === 0) await pace(0.7 + (0.3 * i) / file.orders.length);
      const order = incoming(from, shop.now());
      orders.push(order);
      if (from.date < first) first = from.date;
      const isLabeled = from.status === 'shipped' && (from.shippedOn ?? labelDay) >= labelDay;
      const ships = (known: ShopOrder) => {
        if (isHalfPrinted(known.file)) early.push(from.ref);
        else if (!hasUsed(known)) {
          if (isLabeled) labeled.push(from.ref);
          if (needs(book, known).length > 0) untaken++;
        }
      };
      const old = known.get(numberOf(from));
      if (old) {
        const patch = news(old, order, kind, last);
        const { status } = patch;
        const added = missingLines(old, order.clean, kind).length > 0;
        if (kind === 'etsy_orders' || Object.keys(patch).length > 0 || added) count.update++;
        if (status === 'shipped') ships(old);
        if (status === 'cancelled' && isOnPrinter(old)) printing.push(from.ref);
        // Who has corrected the note and sent the parcel has answered.
        const isSettled = old.byHand?.includes('note') && isFinished(old.status);
        const told =
          patch.note === undefined ? order.clean.codes : order.clean.items.flatMap(({ codes }) => codes);
        if (!added && !isSettled && newCodes(old, told).length > 0) recoded.push(from.ref);
        continue;
      }
      const sale = typed.get(from.ref);
      if (sale) {
        typedToo.push(from.ref);
        if (news(sale, order, kind, last).status === 'shipped') ships(sale);
        continue;
      }
      if (unnumbered.has(saleOf(order.clean))) alike.push(from.ref);
      const paidIn = otherCurrency(order.clean, book.settings);
      if (paidIn) currencies.set(paidIn, (currencies.get(paidIn) ?? 0) + 1);
      const items = order.clean.items.map((item) => ({ ...item, productId: find(item) }));
      for (const { name: item, qty, productId } of wantedIn(items))
        if (!productId && isSummaryLine(item)) unnamed = true;
        else if (!productId) unmatched.set(item, (unmatched.get(item) ?? 0) + qty);
      if (sample.length < 8) sample.push({ ...order.clean, items });
      count.fresh++;
      count.codes += order.clean.codes.length;
      if (from.status === 'cancelled') count.cancelled++;
      if (isLabeled) labeled.push(from.ref);
      else others.push(order.clean);
    }

    const range = last ? { from: first, to: last } : null;
    const { money } = shop.sums.of(book);
    return {
      token: this.keep({ kind, orders, at: shop.now() }),
      kind,
      kindName: KIND_NAMES[kind],
      file: name.slice(0, 120),
      rows: file.rows,
      range,
      missing: kind === 'etsy_orders' && range ? this.missing(orders, range) : [],
      orders: orders.length,
      ...count,
      same: orders.length - count.fresh - count.update - typedToo.length,
      typedToo,
      skipped: file.skipped.slice(0, 50),
      skippedCount: file.skipped.length,
      warnings: [
        ...[...currencies].map(([code, n]) => inOtherCurrency(code, n, book.settings.currency)),
        ...(alike.length > 0 ? [typedWithoutNumber(alike)] : []),
        ...(printing.length > 0 ? [stillPrinted(printing)] : []),
        ...(early.length > 0 ? [shippedEarly(early, true)] : []),
        ...(labeled.length > 0 && isMadeHere([...book.orders, ...others], book.settings)
          ? [shippedEarly(labeled, false)]
          : []),
        ...(recoded.length > 0 ? [otherCodes(recoded)] : []),
        ...(untaken > 0 ? [stockNotTaken(untaken)] : []),
        ...file.warnings,
        ...(unnamed ? [UNNAMED] : []),
      ],
      unmatched: [...unmatched].slice(0, 40).map(([item, qty]) => ({ name: item, qty })),
      sample: sample.map((order) => ({
        ref: order.ref,
        date: order.date,
        buyer: order.buyer,
        items: wantedIn(order.items).map((item) => ({
          name: item.name,
          qty: item.qty,
          total: item.total,
          productId: item.productId,
          linked: item.productId !== null,
        })),
        money: money(order),
        status: order.status,
        codes: order.codes.length,
      })),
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
    // A second go-ahead for the same file finds nothing, however long the first takes.
    this.files.delete(text(token));
    const done = await this.merge(kept, { links: fields(links), typedToo: typedToo === true }, pace).catch(
      (error: unknown) => {
        this.files.set(text(token), kept);
        throw error;
      },
    );
    await shop.warm(pace);
    shop.farm?.wake();
    shop.emit({ what: 'changed', import: true });
    return done;
  }

  private async merge(
    { orders, kind }: Kept,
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
      // What the seller or a printer changed meanwhile must not be lost.
      if (shop.book !== before) continue;
      shop.change(book);
      return done;
    }
  }

  private keep(file: Kept): string {
    for (const [token, { at }] of this.files) if (file.at - at > KEPT_FOR) this.files.delete(token);
    const token = randomBytes(9).toString('hex');
    this.files.set(token, file);
    return token;
  }

  /** Etsy leaves cancelled orders out of its Orders file. */
  private missing(orders: Incoming[], range: { from: string; to: string }): string[] {
    const { from, to } = downloaded(range, this.shop.now());
    const there = new Set(orders.map((order) => order.from.ref));
    return this.shop.book.orders
      .filter(
        ({ source, status, date, ref }) =>
          // One typed by hand may have no number.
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

/** What a sale that was typed without its number has in common with the marketplace's. One of a market is another. */
const saleOf = ({ source, date, items }: ShopOrder): string =>
  `${source} ${date} ${items.reduce((sum, { total }) => sum + total, 0).toFixed(2)}`;

/**
 * Whether the seller leads most orders over the board, so that one which was sent without it stands out. Who reads a
 * file once a week has printed and sent most of them before they come in.
 */
function isMadeHere(orders: ShopOrder[], { started }: ShopSettings): boolean {
  const isMoved = ({ history }: ShopOrder) => history.some(({ s, file }) => s !== 'new' && !file);
  const last = orders
    .filter(({ source }) => source !== 'manual')
    .filter((order) => isMoved(order) || (isShipped(order.status) && order.date >= (started ?? '')))
    .slice(-50);
  return last.filter(isMoved).length > last.length / 2;
}

/**
 * The days that an Orders file covers, of which the first and the last may have had canceled orders only: Etsy gives out a
 * month or a year. The newest orders are left out of it, too.
 */
function downloaded({ from, to }: { from: string; to: string }, now: number): { from: string; to: string } {
  const whole = from.slice(0, 7) === to.slice(0, 7) ? 7 : 4;
  const sure = dayKey(now - TWO_WEEKS);
  const end = `${to.slice(0, whole)}-99`;
  return { from: from.slice(0, whole), to: end < sure ? end : to > sure ? to : sure };
}

function noRoom(room: number, added: number): string {
  return `Your shop book holds ${CAP.orders} orders, and this file has ${added} new one${added === 1 ? '' : 's'} (room for ${Math.max(0, room)}). Export the old ones for your accountant and remove them first, or import a shorter date range.`;
}
