import { answerSafely, type Log, type ModuleContext } from '../../base/back/context.js';
import { failure } from '../../base/back/plain_errors.js';
import { phones } from '../../phone/back/api.js';
import { readOffers } from '../../personalize/back/api.js';
import { printers } from '../../printer/back/api.js';
import { elsewhere } from '../../sync/back/api.js';
import { MONEY_EVENT, type MoneyCalls, type ShopPrinter } from '../core/channels.js';
import { lacksCosts } from '../core/moneycalc.js';
import { wantedPieces } from '../core/order_pieces.js';
import { isOpen } from '../core/orders.js';
import { layoutOf } from '../core/plates.js';
import { offerShop } from './api.js';
import { fileCalls, type FileContext } from './file_calls.js';
import { Follower } from './follow.js';
import { filamentsOf } from './needs.js';
import { presentIn } from './not_here.js';
import { orderCalls } from './order_calls.js';
import { findOrders } from './orders.js';
import { pacer } from './pace.js';
import { productCalls, type ProductContext } from './product_calls.js';
import { Shop } from './shop.js';
import { shopState } from './state.js';
import { inStock, lowStock } from './stock.js';
import { stockCalls } from './stock_calls.js';
import { MoneyStore } from './store.js';
import { summarize } from './summary.js';
import { day } from './values.js';

/** Milliseconds until the book is read. Reading years of orders must not slow down the start of the application. */
const START_AFTER = 3000;

type Context = ProductContext &
  FileContext &
  Pick<ModuleContext, 'handle' | 'toWin' | 'log' | 'DATA' | 'paths'>;

export function register(ctx: Context): void {
  const { log } = ctx;
  const shop = new Shop({
    store: new MoneyStore(ctx, log),
    emit: (event) => ctx.toWin(MONEY_EVENT, event),
    notify: (title, body) => phones()?.send(null, { t: 'alert', kind: 'stock' }, { notice: { title, body } }),
    log,
  });
  offerShop({
    summary: (range) => summarize(shop.book, shop.sums, range),
    lowStock: () => lowStock(shop.book),
    products: () => {
      const { cost } = shop.sums.of(shop.book);
      return shop.book.products.map((product) => {
        const piece = cost(product);
        const { total, hours, grams } = piece;
        return {
          id: product.id,
          name: product.name,
          price: product.price,
          cost: total,
          isRough: lacksCosts(piece, shop.book.spools),
          hours,
          grams,
        };
      });
    },
    stock: () => inStock(shop.book),
    settings: () => shop.book.settings,
    fees: () => shop.book.fees,
    book: () => shop.book,
    reread: () => shop.reread(),
    checkNext: (book) => shop.store.checkNext(book),
    orders: {
      one: (id) => {
        const order = shop.book.orders.find((one) => one.id === id);
        return order && shop.view(order);
      },
      list: ({ status } = {}) =>
        findOrders(shop.book.orders, status === undefined ? null : [status].flat())
          .slice(-5000)
          .map((order) => shop.view(order)),
      pieces: () => shop.pieces(),
      wanted: (piecesOf) =>
        wantedPieces(
          shop.book.orders.filter(({ status }) => isOpen(status)),
          piecesOf,
        ),
      layout: (id) => layoutOf(shop.order(id), savedPrinters(log)),
      filaments: (id, pieces) => filamentsOf(shop.book, shop.order(id), pieces, elsewhere().isOn()),
      setStatus: (id, step) => {
        try {
          return { ok: true, ...shop.move(shop.order(id), step) };
        } catch (error) {
          return failure(log, 'money setStatus', error);
        }
      },
    },
  });

  const follow = () => {
    const api = printers();
    if (api) shop.follower ??= new Follower(shop, api);
    shop.follower?.catchUp();
  };
  const begin = async () => {
    // Tries again if another program blocked the book's file. The Business Manager's morning plan needs the book even
    // if nobody opens My shop.
    if (shop.store.isHeld) shop.reread();
    // Without the seller's offers, the colors in buyers' codes can't be read. They decide which spools an order uses.
    await readOffers();
    follow();
    await shop.warm(pacer());
  };
  const start = setTimeout(() => {
    void begin().catch((error: unknown) => log('money', error));
  }, START_AFTER).unref();
  ctx.app.onWillQuit(() => {
    clearTimeout(start);
    shop.follower?.stop();
  });

  answerSafely<MoneyCalls>(ctx, 'money', {
    async state() {
      shop.store.retry();
      await readOffers();
      // If Pelmora crashed right after it had started a print, only the printers' record of prints has it. The orders
      // are updated from that record, so that the seller doesn't start the print again.
      follow();
      await shop.warmSums(pacer());
      return { ok: true, ...(await shopState(shop, savedPrinters(log))) };
    },
    report: (from, to) => ({
      ok: true,
      report: summarize(shop.book, shop.sums, { from: day(from), to: day(to) }),
    }),
    ...stockCalls(shop),
    ...productCalls(shop, ctx),
    ...orderCalls(shop, { inModels: presentIn(ctx.inModels) }, follow),
    ...fileCalls(shop, ctx),
  });
}

function savedPrinters(log: Log): ShopPrinter[] {
  try {
    const api = printers();
    return (api?.list() ?? []).map(({ id, name, kind, model }) => ({
      id,
      name,
      kind,
      model,
      preset: api!.presetFor(id),
    }));
  } catch (error) {
    log('money printers', error);
    return [];
  }
}
