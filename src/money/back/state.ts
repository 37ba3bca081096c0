import { dayKey } from '../../base/core/dates.js';
import type { ShopBook, ShopOrder } from '../core/book.js';
import type { ShopPrinter, ShopState } from '../core/channels.js';
import { FEE_DEFAULTS } from '../core/fees.js';
import { recipeToday } from '../core/recipe_stock.js';
import { doubtsOf } from '../core/merge_orders.js';
import { byDate, isShipped } from '../core/orders.js';
import { isOnPrinter, isToPrint } from '../core/plates.js';
import { newerModel } from './changed_models.js';
import type { Shop } from './shop.js';
import { lowStock } from './stock.js';
import { summarize } from './summary.js';

const TWO_WEEKS = 14 * 86_400_000;
const MOST_CARDS = 600;

export async function shopState(shop: Shop, printers: ShopPrinter[]): Promise<ShopState> {
  const newer = new Map(
    await Promise.all(shop.book.products.map(async (one) => [one.id, await newerModel(one)] as const)),
  );
  await shop.lookAtModels();
  const { book, sums, store, mended } = shop;
  const { settings, fees, spools, parts, packaging, gone, products, orders } = book;
  const { cost } = sums.of(book);
  const now = new Date(shop.now());
  const month = (back: number) => ({
    from: dayKey(new Date(now.getFullYear(), now.getMonth() - back, 1)),
    to: dayKey(new Date(now.getFullYear(), now.getMonth() - back + 1, 0)),
  });
  return {
    readOnly: store.readOnlyMsg !== '',
    readOnlyWhy: store.readOnlyMsg,
    recovered: store.recovered,
    settings,
    fees,
    feeDefaults: FEE_DEFAULTS,
    spools: [...spools],
    parts: [...parts],
    packaging: [...packaging],
    gone,
    products: products.map((product) => ({
      ...product,
      recipe: recipeToday(product.recipe, book),
      cost: cost(product),
      newer: newer.get(product.id) ?? '',
    })),
    board: onBoard(orders, shop.now()).map((order) => shop.view(order)),
    asked: orders
      .filter((order) => order.status === 'cancelled' && (doubtsOf(order).length > 0 || isOnPrinter(order)))
      .map((order) => shop.view(order)),
    mended,
    orderCount: orders.length,
    low: lowStock(book),
    printers,
    today: dayKey(now),
    reports: {
      month: summarize(book, sums, month(0)),
      lastMonth: summarize(book, sums, month(1)),
      year: summarize(book, sums, { from: `${now.getFullYear()}-01-01`, to: `${now.getFullYear()}-12-31` }),
      all: summarize(book, sums),
    },
  };
}

/**
 * Returns the orders on the board. If there are too many, shipped ones are left out first, so that no order with open
 * work disappears.
 */
function onBoard(orders: ShopBook['orders'], now: number): ShopBook['orders'] {
  const isDone = (order: ShopOrder) => isShipped(order.status) && !isToPrint(order);
  const isOld = ({ history, added, cameIn = added }: ShopOrder) =>
    now - Math.max(history.at(-1)?.at ?? 0, cameIn) >= TWO_WEEKS;
  const cards = orders
    .filter((order) => order.status !== 'cancelled' && !(isDone(order) && isOld(order)))
    .sort(byDate);
  let tooMany = cards.length - MOST_CARDS;
  return cards.filter((order) => !isDone(order) || tooMany-- <= 0).slice(-MOST_CARDS);
}
