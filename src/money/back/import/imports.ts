import { randomBytes } from 'node:crypto';
import { PlainError } from '../../../base/core/plain_error.js';
import { fields } from '../../../base/core/read.js';
import type { ImportKind, ImportPreview } from '../../core/channels.js';
import { matcher } from '../match.js';
import { CAP } from '../records.js';
import type { Shop } from '../shop.js';
import type { Pace } from './csv.js';
import { incoming, keyOf, mergeFile, type Incoming } from './merge.js';
import { KIND_NAMES, readOrders } from './read_orders.js';

const KEPT_FOR = 3_600_000;

interface Kept {
  kind: ImportKind;
  orders: Incoming[];
  at: number;
}

/** Orders files between the seller's look at what they bring and the go-ahead. */
export class Imports {
  private readonly files = new Map<string, Kept>();

  constructor(private readonly shop: Shop) {}

  async preview(bytes: Uint8Array, name: string, pace: Pace = async () => {}): Promise<ImportPreview> {
    const { shop } = this;
    const file = await readOrders(bytes, (share) => pace(share * 0.8));
    const orders: Incoming[] = [];
    for (const [i, order] of file.orders.entries()) {
      orders.push(incoming(order, shop.now()));
      if (i % 200 === 199) await pace(0.8 + (0.2 * i) / file.orders.length);
    }
    const token = this.keep({ kind: file.kind, orders, at: shop.now() });

    const { book } = shop;
    const find = matcher(book.products);
    const known = new Map(book.orders.map((order) => [keyOf(order), order]));
    const fresh = orders
      .filter(({ from }) => !known.has(keyOf(from)))
      .map(({ clean }) => ({
        ...clean,
        items: clean.items.map((item) => ({ ...item, productId: find(item) })),
      }));
    const update = orders.filter(({ from }) => {
      const order = known.get(keyOf(from));
      return (
        order && (file.kind === 'etsy_orders' || (order.status === 'new' && from.status !== order.status))
      );
    }).length;
    const unmatched = new Map<string, number>();
    for (const { name: item, qty, productId } of fresh.flatMap(({ items }) => items))
      if (!productId) unmatched.set(item, (unmatched.get(item) ?? 0) + qty);
    const dates = orders.map(({ from }) => from.date).sort();
    const range = dates.length > 0 ? { from: dates[0]!, to: dates.at(-1)! } : null;
    const { money } = shop.sums.of(book);

    return {
      token,
      kind: file.kind,
      kindName: KIND_NAMES[file.kind],
      file: name.slice(0, 120),
      rows: file.rows,
      range,
      missing: file.kind === 'etsy_orders' && range ? this.missing(orders, range) : [],
      orders: orders.length,
      fresh: fresh.length,
      update,
      same: orders.length - fresh.length - update,
      cancelled: fresh.filter(({ status }) => status === 'cancelled').length,
      skipped: file.skipped.slice(0, 50),
      skippedCount: file.skipped.length,
      warnings: file.warnings,
      unmatched: [...unmatched].slice(0, 40).map(([item, qty]) => ({ name: item, qty })),
      sample: fresh.slice(0, 8).map((order) => ({
        ref: order.ref,
        date: order.date,
        buyer: order.buyer,
        items: order.items.map((item) => ({
          name: item.name,
          qty: item.qty,
          total: item.total,
          linked: item.productId !== null,
        })),
        money: money(order),
        status: order.status,
        codes: order.codes.length,
      })),
      codes: fresh.reduce((sum, order) => sum + order.codes.length, 0),
    };
  }

  commit(token: unknown, links: unknown): { added: number; updated: number } {
    const { shop } = this;
    const kept = this.files.get(String(token));
    if (!kept) throw new PlainError('Pick the file again (the preview is too old).');
    shop.store.check();
    const { book, added, updated } = mergeFile(shop.book, kept.orders, kept.kind, fields(links), shop.now());
    if (book.orders.length > CAP.orders)
      throw new PlainError(noRoom(CAP.orders - shop.book.orders.length, added));
    shop.change(book);
    this.files.delete(String(token));
    shop.farm?.wake();
    shop.emit({ what: 'changed', import: true });
    return { added, updated };
  }

  private keep(file: Kept): string {
    for (const [token, { at }] of this.files) if (file.at - at > KEPT_FOR) this.files.delete(token);
    const token = randomBytes(9).toString('hex');
    this.files.set(token, file);
    return token;
  }

  /** Etsy leaves cancelled orders out of its Orders file. */
  private missing(orders: Incoming[], { from, to }: { from: string; to: string }): string[] {
    const there = new Set(orders.map((order) => order.from.ref));
    return this.shop.book.orders
      .filter(
        ({ source, status, date, ref }) =>
          source === 'etsy' && status !== 'cancelled' && date >= from && date <= to && !there.has(ref),
      )
      .slice(0, 50)
      .map(({ ref }) => ref);
  }
}

function noRoom(room: number, added: number): string {
  return `Your shop book holds ${CAP.orders} orders, and this file has ${added} new one${added === 1 ? '' : 's'} (room for ${Math.max(0, room)}). Export the old ones for your accountant and remove them first, or import a shorter date range.`;
}
