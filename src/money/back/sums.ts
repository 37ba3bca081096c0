import type { Product, ShopBook, ShopOrder, Spool, StockItem } from '../core/book.js';
import { codeColors } from '../../personalize/back/api.js';
import { filamentOf } from '../core/filament_of.js';
import { orderMoney, pieceCost, setSymbol, type OrderMoney, type PieceCost } from '../core/moneycalc.js';
import type { Sold } from '../core/sets.js';

type Order = Readonly<ShopOrder>;

/** What orders earn and pieces cost, worked out once for as long as no price changes. */
export class Sums {
  private orders = new WeakMap<Order, OrderMoney>();
  private costs = new Map<string, PieceCost>();
  private products = new Map<string, Product>();
  private prices: ShopBook | null = null;
  private colorsOf = codeColors();

  /** Both must be asked for orders and products of this book. */
  of(book: ShopBook): { money: (order: Order) => OrderMoney; cost: (product: Product) => PieceCost } {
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
    return {
      cost: ({ id }) => this.costs.get(id)!,
      money: (order) => {
        let money = this.orders.get(order);
        if (!money) this.orders.set(order, (money = this.money(book, order)));
        return money;
      },
    };
  }

  private money(book: ShopBook, order: Order): OrderMoney {
    const { settings, fees, spools } = book;
    const products = order.items.flatMap(({ productId }) => this.products.get(productId ?? '') ?? []);
    const costOf = (item: Sold) => {
      const { id, recipe } = products.find((product) => product.id === item.productId)!;
      const colors = filamentOf(order, item, { products, spools }, this.colorsOf);
      return colors === recipe.colors
        ? this.costs.get(id)!
        : pieceCost({ ...recipe, colors }, book, settings);
    };
    return orderMoney(order, { products, costOf, settings, fees });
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
