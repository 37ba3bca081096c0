import type { Product, ShopBook, ShopOrder, Spool, StockItem } from '../core/book.js';
import { codeColors } from '../../personalize/back/api.js';
import { filamentOf } from '../core/filament_of.js';
import { orderMoney, pieceCost, setSymbol, type OrderMoney, type PieceCost } from '../core/moneycalc.js';

type Order = Readonly<ShopOrder>;

interface Counted {
  money: OrderMoney;
  /** What a piece of each item costs, in the colors that its buyer chose; undefined without a product. */
  pieces: readonly (PieceCost | undefined)[];
}

/** What orders earn and pieces cost, worked out once for as long as no price changes. */
export class Sums {
  private orders = new WeakMap<Order, Counted>();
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
      const { products, settings } = book;
      this.orders = new WeakMap();
      this.products = new Map(products.map((product) => [product.id, product]));
      this.costs = new Map(products.map(({ id, recipe }) => [id, pieceCost(recipe, book, settings)]));
    }
    this.prices = book;
    this.colorsOf = codeColors();
    const counted = (order: Order) => {
      let sums = this.orders.get(order);
      if (!sums) this.orders.set(order, (sums = this.sum(book, order)));
      return sums;
    };
    return {
      cost: ({ id }) => this.costs.get(id)!,
      money: (order) => counted(order).money,
      pieces: (order) => counted(order).pieces,
    };
  }

  private sum(book: ShopBook, order: Order): Counted {
    const { settings, fees, spools } = book;
    const products = order.items.flatMap(({ productId }) => this.products.get(productId ?? '') ?? []);
    const pieces = order.items.map((item) => {
      const product = products.find(({ id }) => id === item.productId);
      if (!product) return undefined;
      const colors = filamentOf(order, item, { products, spools }, this.colorsOf);
      const isUsual = colors === product.recipe.colors;
      return isUsual ? this.costs.get(product.id) : pieceCost({ ...product.recipe, colors }, book, settings);
    });
    const costOf = (_: unknown, i: number) => pieces[i]!;
    return { money: orderMoney(order, { products, costOf, settings, fees }), pieces };
  }
}

/** Stock that is used up changes no price. */
function samePrices(a: ShopBook, b: ShopBook): boolean {
  // What buyers chose may be another spool's by now.
  const price = (item: Spool | StockItem) =>
    'costPerKg' in item ? [item.costPerKg, item.material, item.color, item.hex].join() : item.unitCost;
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
    same(a.spools, b.spools) &&
    same(a.parts, b.parts) &&
    same(a.packaging, b.packaging)
  );
}
