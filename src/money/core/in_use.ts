import { fnv1a } from '../../personalize/core/text.js';
import type { Recipe, ShopBook, Spool, StockItem, TakenLine } from './book.js';
import type { StockKind } from './orders.js';

type Item = Spool | StockItem;
type Stock = Partial<Pick<ShopBook, StockKind | 'gone'>>;

/** Grams of a spool, pieces of anything else. */
export const leftOf = (item: Item): number => ('grams' in item ? item.grams : item.qty);

/** Stock is never changed in place. */
const known = new WeakMap<Item, string>();

/** What all rolls of one filament have in common. Recipes of earlier versions have it in place of stock that was removed. */
export function likeOf(kind: StockKind, item: Item): string {
  let like = known.get(item);
  if (like === undefined) {
    const name = 'grams' in item ? `${item.material}\n${item.color}` : item.name;
    like = `gone${fnv1a(`${kind}\n${name.trim().toLowerCase()}`).toString(36)}`;
    known.set(item, like);
  }
  return like;
}

/**
 * What a recipe's line takes: what is used up or removed gives way to the next of the same name. Undefined where all of that
 * was removed. `took`: what its order took, whatever became of that since. `sold`: the day of a sale that is over; where
 * nothing was taken for it, it goes on costing what it did then.
 */
export function inUse(
  stock: Stock,
  kind: StockKind,
  id: string,
  took: readonly TakenLine[] = [],
  sold?: string,
): string | undefined {
  const { [kind]: items = [] as readonly Item[], gone = [] } = stock;
  const like = (of: string) => {
    const item = items.find((one) => one.id === of);
    return item ? likeOf(kind, item) : (gone.find((one) => one.id === of)?.like ?? of);
  };
  if (took.some((line) => line.id === id)) return id;
  const name = like(id);
  const taken = took.find((line) => like(line.id) === name);
  if (taken) return taken.id;
  const usual = items.find((one) => one.id === id);
  if (usual && (sold || leftOf(usual) > 0)) return id;
  const [then] = gone
    .filter((one) => sold && one.like === name && one.on >= sold)
    .toSorted((a, b) => (a.on + a.id < b.on + b.id ? -1 : 1));
  if (then) return then.id;
  const same = items.filter((one) => likeOf(kind, one) === name);
  return (same.find((one) => leftOf(one) > 0) ?? usual ?? same[0])?.id;
}

/** The recipe with what it takes by now. */
export const withStock = (recipe: Recipe, find: (kind: StockKind, id: string) => string): Recipe => ({
  ...recipe,
  colors: recipe.colors.map((line) => ({ ...line, spool: find('spools', line.spool) })),
  parts: recipe.parts.map((line) => ({ ...line, id: find('parts', line.id) })),
  packaging: recipe.packaging.map((line) => ({ ...line, id: find('packaging', line.id) })),
});

/** The recipe as it is made today. */
export const madeToday = (recipe: Recipe, stock: Stock): Recipe =>
  withStock(recipe, (kind, id) => inUse(stock, kind, id) ?? id);
