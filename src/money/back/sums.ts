import type { Product, Recipe, ShopBook, ShopOrder, Spool, StockItem } from '../core/book.js';
import { codeColors } from '../../personalize/back/api.js';
import { filamentOf } from '../core/filament_of.js';
import { inUse, likeIn, usedOn } from '../core/in_use.js';
import { orderMoney, pieceCost, setSymbol, type OrderMoney, type PieceCost } from '../core/moneycalc.js';
import { isFinished, type StockKind } from '../core/orders.js';
import { countsOf } from '../core/counts.js';
import { usedBy } from '../core/used.js';
import { needsToFinish } from './needs.js';

type Order = Readonly<ShopOrder>;

/** Where a recipe's line comes from, each with its part of it. */
type Whence = (kind: StockKind, id: string) => { id: string; part: number }[];

interface Counted {
  money: OrderMoney;
  /** What a piece of each item costs, in the colors that its buyer chose; undefined without a product. */
  pieces: readonly (PieceCost | undefined)[];
}

/** What orders earn and pieces cost, worked out once for as long as no price changes. */
export class Sums {
  private orders = new WeakMap<Order, Counted>();
  /** By recipe. */
  private costs = new Map<string, PieceCost>();
  private products = new Map<string, Product>();
  private prices: ShopBook | null = null;
  private colorsOf = codeColors();

  /** Both must be asked for orders and products of this book. */
  of(book: ShopBook): {
    money: (order: Order) => OrderMoney;
    cost: (product: Product) => PieceCost;
    pieces: (order: Order) => Counted['pieces'];
  } {
    // Labels of fees carry the shop's currency.
    setSymbol(book.settings.currency);
    if (!this.prices || this.colorsOf !== codeColors() || !samePrices(this.prices, book)) {
      this.orders = new WeakMap();
      this.products = new Map(book.products.map((product) => [product.id, product]));
      this.costs = new Map();
    }
    this.prices = book;
    this.colorsOf = codeColors();
    const counted = (order: Order) => {
      let sums = this.orders.get(order);
      if (!sums) this.orders.set(order, (sums = this.sum(book, order)));
      return sums;
    };
    return {
      cost: ({ recipe }) => this.cost(book, recipe),
      money: (order) => counted(order).money,
      pieces: (order) => counted(order).pieces,
    };
  }

  private sum(book: ShopBook, order: Order): Counted {
    const { settings, fees } = book;
    const products = order.items.flatMap(({ productId }) => this.products.get(productId ?? '') ?? []);
    const isOver = isFinished(order.status);
    const used = isOver ? usedBy(order) : [...usedBy(order), ...needsToFinish(book, order)];
    const colors = order.items.map((item) => filamentOf(order, item, { ...book, products }, this.colorsOf));
    // What was bought, renamed or removed since doesn't change which filament it took: of that, what is left for such a color.
    const others = () => {
      const asked = new Map<string, number>();
      const ask = (like: string, grams: number) => asked.set(like, (asked.get(like) ?? 0) + grams);
      for (const [i, item] of order.items.entries()) {
        const { printed } = countsOf(order, item).all;
        for (const { spool, grams } of colors[i]!) ask(likeIn(book, 'spools', spool), grams * printed);
      }
      const left = used.map((line) => {
        const like = likeIn(book, line.kind, line.id);
        const own = Math.min(line.amount, asked.get(like) ?? 0);
        ask(like, -own);
        return { ...line, amount: line.amount - own };
      });
      // Grams are rounded.
      return left.filter(({ kind, amount }) => kind === 'spools' && amount > 0.1);
    };
    const whence: Whence = (kind, id) => {
      const like = likeIn(book, kind, id);
      const same = used.filter((line) => line.kind === kind && likeIn(book, kind, line.id) === like);
      const lines = kind === 'spools' && same.length === 0 ? others() : same;
      const amounts = new Map<string, number>();
      for (const line of lines) amounts.set(line.id, (amounts.get(line.id) ?? 0) + line.amount);
      const all = [...amounts.values()].reduce((sum, amount) => sum + amount, 0);
      if (all > 0) return [...amounts].map(([own, amount]) => ({ id: own, part: amount / all }));
      const now = isOver ? usedOn(order.date, book, kind, id) : inUse(book, kind, id);
      return [{ id: now ?? '', part: 1 }];
    };
    const pieces = order.items.map(({ productId }, i) => {
      const product = products.find(({ id }) => id === productId);
      return product && this.cost(book, { ...product.recipe, colors: colors[i]! }, whence);
    });
    const costOf = (_: unknown, i: number) => pieces[i]!;
    return { money: orderMoney(order, { products, costOf, settings, fees }), pieces };
  }

  private cost(
    book: ShopBook,
    { colors, parts, packaging, ...work }: Recipe,
    whence: Whence = (kind, id) => [{ id: inUse(book, kind, id) ?? '', part: 1 }],
  ): PieceCost {
    const things = (kind: 'parts' | 'packaging', lines: Recipe['parts']) =>
      lines.flatMap(({ id, qty }) => whence(kind, id).map((one) => ({ id: one.id, qty: qty * one.part })));
    const made = {
      ...work,
      colors: colors.flatMap(({ spool, grams }) =>
        whence('spools', spool).map(({ id, part }) => ({ spool: id, grams: grams * part })),
      ),
      parts: things('parts', parts),
      packaging: things('packaging', packaging),
    };
    const key = JSON.stringify(made);
    let cost = this.costs.get(key);
    if (!cost) {
      const gone = book.gone.map(({ id, price }) => ({ id, costPerKg: price, unitCost: price }));
      const stock = {
        spools: [...book.spools, ...gone],
        parts: [...book.parts, ...gone],
        packaging: [...book.packaging, ...gone],
      };
      cost = pieceCost(made, stock, book.settings);
      this.costs.set(key, cost);
    }
    return cost;
  }
}

function samePrices(a: ShopBook, b: ShopBook): boolean {
  // What is used up gives way to the next of the same name, and what buyers chose may be another spool's by now.
  const price = (item: Spool | StockItem) =>
    'grams' in item
      ? [item.costPerKg, item.material, item.color, item.hex, item.grams > 0].join()
      : [item.unitCost, item.name, item.qty > 0].join();
  const same = (before: readonly (Spool | StockItem)[], now: readonly (Spool | StockItem)[]) =>
    before === now ||
    (before.length === now.length &&
      before.every((item, i) => item.id === now[i]!.id && price(item) === price(now[i]!)));
  const sameRecipes =
    a.products === b.products ||
    (a.products.length === b.products.length &&
      a.products.every(({ id, recipe }, i) => id === b.products[i]!.id && recipe === b.products[i]!.recipe));
  return (
    sameRecipes &&
    a.settings === b.settings &&
    a.fees === b.fees &&
    a.gone === b.gone &&
    same(a.spools, b.spools) &&
    same(a.parts, b.parts) &&
    same(a.packaging, b.packaging)
  );
}
