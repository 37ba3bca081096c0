import { answerSafely, type ModuleContext } from '../../base/back/context.js';
import type { Handlers } from '../../base/core/channels.js';
import { fields, list, text } from '../../base/core/read.js';
import { shop, shopOpen } from '../../money/back/api.js';
import type { OrderSummary } from '../../money/core/orders.js';
import type { ManagerCalls } from '../core/channels.js';
import { namesBuyer } from '../core/buyer_names.js';
import { LIM } from '../core/limits.js';
import { normLowStock, normOrders, normSummary, type StockLine, type TodayOrder } from '../core/shop_data.js';
import { lastWeek } from './last_week.js';
import { madeFiles } from './made_files.js';
import { piecesOf } from './pieces.js';

type Context = Pick<ModuleContext, 'handle' | 'log' | 'readJSON' | 'writeJSON' | 'inModels'>;

const NOT_TODAY = "That order isn't on today's list.";
const OTHER_ITEMS = 'The order has other items too: make its print file in My shop.';

export function register(ctx: Context): void {
  const files = madeFiles(ctx);
  const newOrders = () => shop().orders.list({ status: 'new' });

  /** New orders with the codes whose files are still to be made. */
  const waiting = (orders: readonly OrderSummary[]) => {
    const codes = new Map(orders.map((order) => [order.id, order.codes]));
    return files.open(normOrders(orders).map((order) => ({ ...order, codes: codes.get(order.id) ?? [] })));
  };

  function today(): ReturnType<Handlers<ManagerCalls>['today']> {
    if (!shopOpen()) return { ok: true, money: false, orders: [], count: 0, lowStock: [] };
    const warnings: string[] = [];
    const read = <T>(what: string, otherwise: T, how: () => T): T => {
      try {
        return how();
      } catch (error) {
        ctx.log(`bizmgr ${what}`, error);
        warnings.push(`My shop's ${what} couldn't be read.`);
        return otherwise;
      }
    };
    const { orders, count } = read('orders', { orders: [] as TodayOrder[], count: 0 }, () => {
      const all = waiting(newOrders());
      const first = all.filter(({ codes }) => codes.length > 0);
      const orders = [...first, ...all.filter(({ codes }) => codes.length === 0)].slice(0, LIM.orders);
      files.handOut(orders);
      return { orders, count: all.length };
    });
    const lowStock = read('stock', [] as StockLine[], () => normLowStock(shop().lowStock()));
    return { ok: true, money: true, orders, count, lowStock, ...(warnings[0] && { warn: warnings[0] }) };
  }

  function week(): ReturnType<Handlers<ManagerCalls>['week']> {
    const range = lastWeek(new Date());
    if (!shopOpen()) return { ok: true, money: false, range, summary: null };
    try {
      const summary = normSummary(shop().summary(range));
      if (summary) return { ok: true, money: true, range, summary };
      return { ok: true, money: true, range, summary: null, warn: 'My shop had no numbers for this week.' };
    } catch (error) {
      ctx.log('bizmgr summary', error);
      const warn = "My shop's numbers couldn't be read this week.";
      return { ok: true, money: true, range, summary: null, unread: true, warn };
    }
  }

  function orderMade(
    id: unknown,
    code: unknown,
    made: unknown,
  ): ReturnType<Handlers<ManagerCalls>['ordermade']> {
    if (!shopOpen()) return { ok: true, pieces: [] };
    if (typeof id !== 'string' || !files.isHanded(id)) return { ok: false, error: NOT_TODAY };
    const { stl, colored } = fields(made);
    files.made(id, String(code), { stl: text(stl), colored: text(colored) });
    // Printed, packed or shipped by now: it has its file, and going back would give its stock back.
    const order = newOrders().find((one) => one.id === id);
    if (!order || waiting([order])[0]?.codes.length) return { ok: true, pieces: [] };
    const pieces = piecesOf(order, (piece) => files.of(id, piece));
    return pieces ? { ok: true, pieces } : { ok: true, pieces: [], note: OTHER_ITEMS };
  }

  answerSafely<ManagerCalls>(ctx, 'bizmgr', {
    status: () => ({ ok: true, money: shopOpen() }),
    today,
    week,
    ordermade: orderMade,
    madefile: (id, code) => ({ ok: true, file: files.of(String(id), String(code)) }),
    named(texts) {
      const buyers = shopOpen() ? newOrders().map(({ buyer }) => buyer) : [];
      return { ok: true, named: list(texts).map((one) => namesBuyer(text(one), buyers)) };
    },
  });
}
