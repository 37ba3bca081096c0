import type { Product, ShopBook, ShopOrder, Spool, StockItem } from '../core/book.js';
import { orderMoney, pieceCost, setSymbol, type OrderMoney, type PieceCost } from '../core/moneycalc.js';

type Order = Readonly<ShopOrder>;

/** What orders earn and pieces cost, worked out once for as long as no price changes. */
export class Sums {
  private orders = new WeakMap<Order, OrderMoney>();
  private pieces = new WeakMap<Product, PieceCost>();
  private products = new Map<string, Product>();
  private prices: ShopBook | null = null;

  /** Both must be asked for orders and products of this book. */
  of(book: ShopBook): { money: (order: Order) => OrderMoney; cost: (product: Product) => PieceCost } {
    // Labels of fees carry the shop's currency.
    setSymbol(book.settings.currency);
    if (!this.prices || !samePrices(this.prices, book)) {
      this.orders = new WeakMap();
      this.pieces = new WeakMap();
      this.products = new Map(book.products.map((product) => [product.id, product]));
    }
    this.prices = book;
    return {
      money: (order) => remembered(this.orders, order, () => this.money(book, order)),
      cost: (product) =>
        remembered(this.pieces, product, () => pieceCost(product.recipe, book, book.settings)),
    };
  }

  private money(book: ShopBook, order: Order): OrderMoney {
    const { settings, fees } = book;
    const products = order.items.flatMap(({ productId }) => this.products.get(productId ?? '') ?? []);
    return orderMoney(order, { products, stock: book, settings, fees });
  }
}

function remembered<K extends object, V>(known: WeakMap<K, V>, key: K, make: () => V): V {
  let value = known.get(key);
  if (!value) known.set(key, (value = make()));
  return value;
}

/** Stock that is used up changes no price. */
function samePrices(a: ShopBook, b: ShopBook): boolean {
  const price = (item: Spool | StockItem) => ('costPerKg' in item ? item.costPerKg : item.unitCost);
  const same = (before: readonly (Spool | StockItem)[], now: readonly (Spool | StockItem)[]) =>
    before === now ||
    (before.length === now.length &&
      before.every((item, i) => item.id === now[i]!.id && price(item) === price(now[i]!)));
  return (
    a.products === b.products &&
    a.settings === b.settings &&
    a.fees === b.fees &&
    same(a.spools, b.spools) &&
    same(a.parts, b.parts) &&
    same(a.packaging, b.packaging)
  );
}
