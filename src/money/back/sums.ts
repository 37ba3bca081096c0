import type { Product, Recipe, ShopBook, ShopOrder, Spool, StockItem } from '../core/book.js';
import { codeColors } from '../../personalize/back/api.js';
import { filamentOf } from '../core/item_filament.js';
import { stockInUse, nameKeyIn, stockInUseOn } from '../core/recipe_stock.js';
import { orderMoney, pieceCost, setSymbol, type OrderMoney, type PieceCost } from '../core/moneycalc.js';
import { isFinished, type StockKind, type StockLine } from '../core/orders.js';
import { countsOf } from '../core/counts.js';
import { stockUsedBy } from '../core/stock_entries.js';
import { needsToFinish } from './needs.js';

type Order = Readonly<ShopOrder>;

/** Returns the stock from which a line of a recipe was taken. `part`: the share that came from each, from 0 to 1. */
type SourcesOf = (kind: StockKind, id: string) => { id: string; part: number }[];

interface Counted {
  money: OrderMoney;
  /** The cost of one piece of each item, in the colors that the buyer chose. Undefined without a product. */
  pieces: readonly (PieceCost | undefined)[];
}

/** Caches what orders earn and pieces cost, until a price changes. */
export class Sums {
  private orders = new WeakMap<Order, Counted>();
  /** What one piece costs, by its recipe as JSON. */
  private costs = new Map<string, PieceCost>();
  private products = new Map<string, Product>();
  private prices: ShopBook | null = null;
  private colorsOf = codeColors();

  /** The functions that are returned only work for orders and products of this book. */
  of(book: ShopBook): {
    money: (order: Order) => OrderMoney;
    cost: (product: Product) => PieceCost;
    pieces: (order: Order) => Counted['pieces'];
  } {
    // The labels of fees include the shop's currency symbol.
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
    const used = [...stockUsedBy(order), ...(isFinished(order.status) ? [] : needsToFinish(book, order))];
    const colors = order.items.map((item) => filamentOf(order, item, { ...book, products }, this.colorsOf));
    const sourcesOf = sourcesIn(book, order, used, colors);
    const pieces = order.items.map(({ productId }, i) => {
      const product = products.find(({ id }) => id === productId);
      return product && this.cost(book, { ...product.recipe, colors: colors[i]! }, sourcesOf);
    });
    const costOf = (_: unknown, i: number) => pieces[i]!;
    return { money: orderMoney(order, { products, costOf, settings, fees }), pieces };
  }

  private cost(
    book: ShopBook,
    { colors, parts, packaging, ...work }: Recipe,
    sourcesOf: SourcesOf = (kind, id) => [{ id: stockInUse(book, kind, id) ?? '', part: 1 }],
  ): PieceCost {
    const things = (kind: 'parts' | 'packaging', lines: Recipe['parts']) =>
      lines.flatMap(({ id, qty }) => sourcesOf(kind, id).map((one) => ({ id: one.id, qty: qty * one.part })));
    const made = {
      ...work,
      colors: colors.flatMap(({ spool, grams }) =>
        sourcesOf('spools', spool).map(({ id, part }) => ({ spool: id, grams: grams * part })),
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

/**
 * Returns a function that finds the stock which an order's items were made from. `colors`: the filament of each item.
 */
function sourcesIn(
  book: ShopBook,
  order: Order,
  used: readonly StockLine[],
  colors: readonly Recipe['colors'][],
): SourcesOf {
  const keyOf = ({ kind, id }: Pick<StockLine, 'kind' | 'id'>) => nameKeyIn(book, kind, id);
  return (kind, id) => {
    const sameName = used.filter((line) => line.kind === kind && keyOf(line) === keyOf({ kind, id }));
    const lines = kind === 'spools' && sameName.length === 0 ? unexplainedFilament() : sameName;
    const amounts = new Map<string, number>();
    for (const line of lines) amounts.set(line.id, (amounts.get(line.id) ?? 0) + line.amount);
    const total = [...amounts.values()].reduce((sum, amount) => sum + amount, 0);
    if (total > 0) return [...amounts].map(([usedId, amount]) => ({ id: usedId, part: amount / total }));
    const probable = isFinished(order.status)
      ? stockInUseOn(order.date, book, kind, id)
      : stockInUse(book, kind, id);
    return [{ id: probable ?? '', part: 1 }];
  };

  /**
   * Returns the filament that the order used beyond what its items ask for by name. If an item's own filament isn't
   * among what was used, it was renamed or replaced since, and the item was made from this.
   */
  function unexplainedFilament(): StockLine[] {
    const asked = new Map<string, number>();
    const ask = (key: string, grams: number) => asked.set(key, (asked.get(key) ?? 0) + grams);
    for (const [i, item] of order.items.entries()) {
      const { printed } = countsOf(order, item).all;
      for (const { spool, grams } of colors[i]!) ask(keyOf({ kind: 'spools', id: spool }), grams * printed);
    }
    const left = used.map((line) => {
      const explained = Math.min(line.amount, asked.get(keyOf(line)) ?? 0);
      ask(keyOf(line), -explained);
      return { ...line, amount: line.amount - explained };
    });
    // A tenth of a gram may be left by rounding.
    return left.filter(({ kind, amount }) => kind === 'spools' && amount > 0.1);
  }
}

function samePrices(a: ShopBook, b: ShopBook): boolean {
  // Empty stock is replaced by other stock of the same name, and a buyer's color may match another spool now. So
  // costs also depend on names, and on what is empty.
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
