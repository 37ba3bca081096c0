import { fnv1a } from '../../personalize/core/text.js';
import type { Recipe, ShopBook, Spool, StockItem } from './book.js';
import type { StockKind } from './orders.js';

/*
 * A recipe names the spools, parts and packaging that a piece takes. Once a spool is empty or removed, the recipe
 * goes on with the next one of the same name. So a seller who buys a new roll of black PLA needn't change any recipe.
 */

type Item = Spool | StockItem;
type Named = Pick<Spool, 'material' | 'color' | 'grams'> | Pick<StockItem, 'name'>;
type Stock = Partial<Pick<ShopBook, StockKind | 'gone'>>;

/** Returns the grams left on a spool, or the number left of anything else. */
export const leftOf = (item: Item): number => ('grams' in item ? item.grams : item.qty);

/** Returns the name under which the seller sees a piece of stock. */
export function nameOf(item: Item): string {
  if (!('grams' in item)) return item.name;
  return `${item.color} ${item.material}${item.brand ? ` (${item.brand})` : ''}`;
}

/** A cache. It stays right because stock is never changed in place. */
const nameKeys = new WeakMap<Named, string>();

/** Returns a key that all stock of one name has in common, such as all rolls of black PLA. */
export function nameKeyOf(kind: StockKind, item: Named): string {
  let key = nameKeys.get(item);
  if (key === undefined) {
    const name = 'grams' in item ? `${item.material}\n${item.color}` : item.name;
    key = `gone${fnv1a(`${kind}\n${name.trim().toLowerCase()}`).toString(36)}`;
    nameKeys.set(item, key);
  }
  return key;
}

/** Returns the `nameKeyOf` of the stock with this id, even if it was removed. */
export function nameKeyIn({ gone = [], ...stock }: Stock, kind: StockKind, id: string): string {
  const item = (stock[kind] as readonly Item[] | undefined)?.find((one) => one.id === id);
  return item ? nameKeyOf(kind, item) : (gone.find((one) => one.id === id)?.like ?? id);
}

/** Returns the id of the stock that a recipe's line currently uses. Undefined if all stock of that name was removed. */
export function stockInUse(stock: Stock, kind: StockKind, id: string): string | undefined {
  const items: readonly Item[] = stock[kind] ?? [];
  const own = items.find((item) => item.id === id);
  if (own && leftOf(own) > 0) return id;
  const key = nameKeyIn(stock, kind, id);
  const sameName = items.filter((item) => nameKeyOf(kind, item) === key);
  return (sameName.find((item) => leftOf(item) > 0) ?? own ?? sameName[0])?.id;
}

/**
 * Returns the stock that a recipe's line probably took from on an earlier day. It's needed for the costs of sales
 * without entries of what they used.
 */
export function stockInUseOn(day: string, stock: Stock, kind: StockKind, id: string): string | undefined {
  if (stock[kind]?.some((item) => item.id === id)) return id;
  const key = nameKeyIn(stock, kind, id);
  const [removedNext] = (stock.gone ?? [])
    .filter((item) => item.like === key && item.on >= day)
    .toSorted((a, b) => Number(b.id === id) - Number(a.id === id) || (a.on + a.id < b.on + b.id ? -1 : 1));
  return removedNext?.id ?? stockInUse(stock, kind, id);
}

const withStockIds = (recipe: Recipe, idFor: (kind: StockKind, id: string) => string): Recipe => ({
  ...recipe,
  colors: recipe.colors.map((line) => ({ ...line, spool: idFor('spools', line.spool) })),
  parts: recipe.parts.map((line) => ({ ...line, id: idFor('parts', line.id) })),
  packaging: recipe.packaging.map((line) => ({ ...line, id: idFor('packaging', line.id) })),
});

/** Returns a recipe with the stock that it currently uses. */
export const recipeToday = (recipe: Recipe, stock: Stock): Recipe =>
  withStockIds(recipe, (kind, id) => stockInUse(stock, kind, id) ?? id);

/**
 * Reverses `recipeToday` for a recipe that the seller has edited: where it takes the same stock as the recipe
 * `before`, it keeps that recipe's ids. Past sales need them for their costs.
 */
export function withOriginalStock(recipe: Recipe, before: Recipe, stock: Stock): Recipe {
  const { colors, parts, packaging } = before;
  const idsBefore = [...colors.map(({ spool }) => spool), ...[...parts, ...packaging].map(({ id }) => id)];
  return withStockIds(
    recipe,
    (kind, id) => idsBefore.find((old) => stockInUse(stock, kind, old) === id) ?? id,
  );
}
