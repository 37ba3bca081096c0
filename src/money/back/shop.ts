import type { Log } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { codeColors, orderReader } from '../../personalize/back/api.js';
import { elsewhere } from '../../sync/back/api.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { colorsOfPieces, filamentOf, type Colors } from '../core/item_filament.js';
import { stockInUse } from '../core/recipe_stock.js';
import { learnPastPieces } from '../core/past_pieces.js';
import { isOutdated } from '../core/made_for.js';
import { piecesOf, type PiecesOf } from '../core/order_pieces.js';
import type { MoneyEvent, OrderView } from '../core/channels.js';
import { isStep, STEPS, wantedIn, type LowStockItem, type PlateLive } from '../core/orders.js';
import { changedPlates, mendedOrders, withPlates } from './changed_models.js';
import { changeOrder, ORDER_GONE, atStep, withoutOrder } from './orders.js';
import type { Pace } from './pace.js';
import { lowWords, noteLow } from './stock.js';
import type { MoneyStore } from './store.js';
import { Sums } from './sums.js';

const RETRY_AFTER = 10_000;

const wordsOf = (colors: Colors): string => colors.flatMap((color) => color?.name || []).join(' + ');

interface ShopDeps {
  store: MoneyStore;
  emit: (event: MoneyEvent) => void;
  /** Sends a notification to the seller's phones. */
  notify: (title: string, body: string) => void;
  log: Log;
}

/** The open shop: its book, what the printers report, and every way to change an order's step. */
export class Shop {
  readonly store: MoneyStore;
  readonly sums = new Sums();
  readonly emit: ShopDeps['emit'];
  readonly log: Log;
  readonly now = (): number => Date.now();
  /** What the printers last reported about each plate, by the plate's id. */
  readonly live = new Map<string, PlateLive>();
  /** Null until the printers' record of prints was read for the first time. */
  follower: Record<'catchUp' | 'stop' | 'wake', () => void> | null = null;
  mended: readonly string[] = [];
  private readonly notify: ShopDeps['notify'];

  constructor({ store, emit, notify, log }: ShopDeps) {
    this.store = store;
    this.emit = emit;
    this.notify = notify;
    this.log = log;
  }

  get book(): ShopBook {
    return this.store.open();
  }

  /**
   * Saves a changed book, and returns the stock that ran low by this. If the book can't be saved, this throws and
   * nothing changes.
   */
  change(next: ShopBook): LowStockItem[] {
    const { book, fresh } = noteLow(next);
    this.store.save(book);
    elsewhere().changed();
    if (fresh.length > 0) this.reportLow(fresh);
    return fresh;
  }

  reread(): void {
    this.store.reread();
    this.follower?.wake();
    this.emit({ what: 'changed', import: true });
    // An antivirus program may block the new file at first. So it's read again later, and the seller needn't open My
    // shop anew.
    setTimeout(() => this.store.isHeld && this.reread(), RETRY_AFTER).unref();
  }

  private reportLow(items: LowStockItem[]): void {
    this.emit({ what: 'alert', kind: 'low', items });
    if (!this.book.settings.phoneAlerts) return;
    try {
      this.notify('Running low', lowWords(items).slice(0, 90));
    } catch (error) {
      this.log('money notice', error);
    }
  }

  order(id: unknown): ShopOrder {
    const order = this.book.orders.find((one) => one.id === id);
    if (!order) throw new PlainError(ORDER_GONE);
    return order;
  }

  isOutdated(order: ShopOrder): boolean {
    return isOutdated(order, { ...this.book, mended: this.mended });
  }

  /**
   * Replaces plates that the seller has changed in the 3D Workshop, and finds the orders whose pieces were changed
   * after their print file was made.
   */
  async lookAtModels(): Promise<void> {
    const changed = await changedPlates(this.book);
    try {
      if (changed.size > 0) this.change(withPlates(this.book, changed));
    } catch (error) {
      // The next call finds the same plates and tries again.
      this.log('money plates', error);
    }
    this.mended = await mendedOrders(this.book);
  }

  /** Returns a function that decides which pieces an order's print file must contain. */
  async pieces(): Promise<PiecesOf> {
    const { read, isOffering } = await orderReader();
    const { orders, products, spools } = this.book;
    const filaments = spools.map(({ color }) => color);
    const past = learnPastPieces(orders, isOffering, filaments, read);
    return (order) => piecesOf(order, products, read, past);
  }

  view(order: ShopOrder): OrderView {
    const colorsOf = codeColors();
    const chosen = wantedIn(order.items).flatMap((item) => colorsOfPieces(order, item, colorsOf));
    return {
      ...order,
      spools: order.items.map((item) =>
        filamentOf(order, item, this.book, colorsOf).map(
          ({ spool }) => stockInUse(this.book, 'spools', spool) ?? spool,
        ),
      ),
      colors: [...new Set(chosen.flatMap(({ colors }) => wordsOf(colors) || []))],
      money: this.sums.of(this.book).money(order),
      live: this.live.size > 0 ? this.liveOf(order) : {},
      statusWord: STEPS[order.status].word,
    };
  }

  /** Moves an order to a step, and saves whatever else was changed about it. */
  move(order: ShopOrder, step: unknown, auto = false): { order: OrderView; low: LowStockItem[] } {
    if (!isStep(step)) throw new PlainError('Unknown order step.');
    this.store.check();
    // An order that is at this step already may still bring changes, such as a new print. Only an unchanged order is
    // left alone.
    if (order.status === step && order === this.order(order.id)) return { order: this.view(order), low: [] };
    const low = this.change(changeOrder(this.book, this.order(order.id), atStep(order, step, this.now())));
    this.follower?.wake();
    this.emit({ what: 'changed', order: order.id, status: step, auto });
    return { order: this.view(this.order(order.id)), low };
  }

  remove(order: ShopOrder): void {
    this.change(withoutOrder(this.book, order));
    this.follower?.wake();
  }

  private liveOf({ file }: ShopOrder): OrderView['live'] {
    return Object.fromEntries(
      (file?.plates ?? []).flatMap(({ id }) => {
        const live = this.live.get(id);
        return live ? [[id, live]] : [];
      }),
    );
  }

  /** Fills the caches that opening the shop and saving the next change need. */
  async warm(pace: Pace): Promise<void> {
    await this.store.prepare(this.book, pace);
    await this.warmSums(pace);
  }

  /**
   * Works out what every order earns. That takes long after years of orders, and is needed again whenever a price
   * changes.
   */
  async warmSums(pace: Pace): Promise<void> {
    for (const [i, order] of this.book.orders.entries()) {
      this.sums.of(this.book).money(order);
      if (i % 50 === 0) await pace(i / this.book.orders.length);
    }
  }
}
