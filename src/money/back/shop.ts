import type { Log } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { codeColors, orderReader } from '../../personalize/back/api.js';
import { elsewhere } from '../../sync/back/api.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import { chosenFor, filamentOf, type Colors } from '../core/filament_of.js';
import { inUse } from '../core/in_use.js';
import { madeSoFar } from '../core/kinds.js';
import { isOutdated } from '../core/made_for.js';
import { piecesOf, type PiecesOf } from '../core/order_pieces.js';
import type { MoneyEvent, OrderView } from '../core/channels.js';
import { isStep, STEPS, wantedIn, type LowStockItem, type PlateLive } from '../core/orders.js';
import { changedPlates, mendedOrders, withPlates } from './changed_models.js';
import { changeOrder, GONE, onStep, withoutOrder } from './orders.js';
import type { Pace } from './pace.js';
import { lowWords, noteLow } from './stock.js';
import type { MoneyStore } from './store.js';
import { Sums } from './sums.js';

const HELD = 10_000;

const wordsOf = (colors: Colors): string => colors.flatMap((color) => color?.name || []).join(' + ');

interface ShopDeps {
  store: MoneyStore;
  emit: (event: MoneyEvent) => void;
  /** Tells the owner's phones. */
  notify: (title: string, body: string) => void;
  log: Log;
}

/** The open shop: the book, what the printers say, and every way to change an order's step. */
export class Shop {
  readonly store: MoneyStore;
  readonly sums = new Sums();
  readonly emit: ShopDeps['emit'];
  readonly log: Log;
  readonly now = (): number => Date.now();
  /** By plate. */
  readonly live = new Map<string, PlateLive>();
  /** Null until the printers' record is read. */
  farm: Record<'catchUp' | 'stop' | 'wake', () => void> | null = null;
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

  /** Puts the next book in place of this one. When it can't be saved, nothing has happened. */
  change(next: ShopBook): LowStockItem[] {
    const { book, fresh } = noteLow(next);
    this.store.save(book);
    elsewhere().changed();
    if (fresh.length > 0) this.reportLow(fresh);
    return fresh;
  }

  reread(): void {
    this.store.reread();
    this.farm?.wake();
    this.emit({ what: 'changed', import: true });
    // An antivirus may look at the new file first. Nobody should have to open My shop anew for it.
    setTimeout(() => this.store.isHeld && this.reread(), HELD).unref();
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
    if (!order) throw new PlainError(GONE);
    return order;
  }

  /** Whether an order's print file isn't what it asks for by now. */
  isOutdated(order: ShopOrder): boolean {
    return isOutdated(order, { ...this.book, mended: this.mended });
  }

  /** Takes plates as their seller has saved them last, and finds the orders whose pieces were changed since their file was made. */
  async lookAtModels(): Promise<void> {
    const changed = await changedPlates(this.book);
    try {
      if (changed.size > 0) this.change(withPlates(this.book, changed));
    } catch (error) {
      // The next look finds the same.
      this.log('money plates', error);
    }
    this.mended = await mendedOrders(this.book);
  }

  /** Says what an order's print file has to hold. */
  async pieces(): Promise<PiecesOf> {
    const { read, isOffering } = await orderReader();
    const { orders, products, spools } = this.book;
    const filaments = spools.map(({ color }) => color);
    const past = madeSoFar(orders, isOffering, filaments, read);
    return (order) => piecesOf(order, products, read, past);
  }

  view(order: ShopOrder): OrderView {
    const colorsOf = codeColors();
    const chosen = wantedIn(order.items).flatMap((item) => chosenFor(order, item, colorsOf));
    return {
      ...order,
      spools: order.items.map((item) =>
        filamentOf(order, item, this.book, colorsOf).map(
          ({ spool }) => inUse(this.book, 'spools', spool) ?? spool,
        ),
      ),
      colors: [...new Set(chosen.flatMap(({ colors }) => wordsOf(colors) || []))],
      money: this.sums.of(this.book).money(order),
      live: this.live.size > 0 ? this.liveOf(order) : {},
      statusWord: STEPS[order.status].word,
    };
  }

  /** Moves the order, with whatever else was changed about it, to a step. */
  move(order: ShopOrder, step: unknown, auto = false): { order: OrderView; low: LowStockItem[] } {
    if (!isStep(step)) throw new PlainError('Unknown order step.');
    this.store.check();
    // One that two computers made once more may be there already, and yet bring what was just printed.
    if (order.status === step && order === this.order(order.id)) return { order: this.view(order), low: [] };
    const low = this.change(changeOrder(this.book, this.order(order.id), onStep(order, step, this.now())));
    this.farm?.wake();
    this.emit({ what: 'changed', order: order.id, status: step, auto });
    return { order: this.view(this.order(order.id)), low };
  }

  remove(order: ShopOrder): void {
    this.change(withoutOrder(this.book, order));
    this.farm?.wake();
  }

  private liveOf({ file }: ShopOrder): OrderView['live'] {
    return Object.fromEntries(
      (file?.plates ?? []).flatMap(({ id }) => {
        const live = this.live.get(id);
        return live ? [[id, live]] : [];
      }),
    );
  }

  /** Does ahead what the next look at the shop and the next change would take long for. */
  async warm(pace: Pace): Promise<void> {
    await this.store.prepare(this.book, pace);
    await this.count(pace);
  }

  /** Works out what every order earns. Of years of orders that takes long, and again whenever a price has changed. */
  async count(pace: Pace): Promise<void> {
    for (const [i, order] of this.book.orders.entries()) {
      this.sums.of(this.book).money(order);
      if (i % 50 === 0) await pace(i / this.book.orders.length);
    }
  }
}
