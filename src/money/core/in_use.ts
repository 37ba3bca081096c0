import { fnv1a } from '../../personalize/core/text.js';
import type { Recipe, ShopBook, Spool, StockItem } from './book.js';
import type { StockKind } from './orders.js';

type Item = Spool | StockItem;
type Named = Pick<Spool, 'material' | 'color' | 'grams'> | Pick<StockItem, 'name'>;
type Stock = Partial<Pick<ShopBook, StockKind | 'gone'>>;

/** Grams of a spool, pieces of anything else. */
export const leftOf = (item: Item): number => ('grams' in item ? item.grams : item.qty);

/** As the owner tells it from the others. */
export function nameOf(item: Item): string {
  if (!('grams' in item)) return item.name;
  return `${item.color} ${item.material}${item.brand ? ` (${item.brand})` : ''}`;
}

/** Stock is never changed in place. */
const known = new WeakMap<Named, string>();

/** What all rolls of one filament have in common. */
export function likeOf(kind: StockKind, item: Named): string {
  let like = known.get(item);
  if (like === undefined) {
    const name = 'grams' in item ? `${item.material}\n${item.color}` : item.name;
    like = `gone${fnv1a(`${kind}\n${name.trim().toLowerCase()}`).toString(36)}`;
    known.set(item, like);
  }
  return like;
}

/** The name that stock goes by, also once it was removed. */
export function likeIn({ gone = [], ...stock }: Stock, kind: StockKind, id: string): string {
  const item = (stock[kind] as readonly Item[] | undefined)?.find((one) => one.id === id);
  return item ? likeOf(kind, item) : (gone.find((one) => one.id === id)?.like ?? id);
}

/**
 * What a recipe's line takes now: what is used up or removed gives way to the next of the same name. Undefined where all of
 * that was removed.
 */
export function inUse(stock: Stock, kind: StockKind, id: string): string | undefined {
  const items: readonly Item[] = stock[kind] ?? [];
  const usual = items.find((one) => one.id === id);
  if (usual && leftOf(usual) > 0) return id;
  const like = likeIn(stock, kind, id);
  const same = items.filter((one) => likeOf(kind, one) === like);
  return (same.find((one) => leftOf(one) > 0) ?? usual ?? same[0])?.id;
}

/** What such a line was taken from on that day, as far as that is known: of a sale for which nothing was taken here. */
export function usedOn(day: string, stock: Stock, kind: StockKind, id: string): string | undefined {
  if (stock[kind]?.some((one) => one.id === id)) return id;
  const like = likeIn(stock, kind, id);
  const [then] = (stock.gone ?? [])
    .filter((one) => one.like === like && one.on >= day)
    .toSorted((a, b) => Number(b.id === id) - Number(a.id === id) || (a.on + a.id < b.on + b.id ? -1 : 1));
  return then?.id ?? inUse(stock, kind, id);
}

const withStock = (recipe: Recipe, find: (kind: StockKind, id: string) => string): Recipe => ({
  ...recipe,
  colors: recipe.colors.map((line) => ({ ...line, spool: find('spools', line.spool) })),
  parts: recipe.parts.map((line) => ({ ...line, id: find('parts', line.id) })),
  packaging: recipe.packaging.map((line) => ({ ...line, id: find('packaging', line.id) })),
});

/** The recipe as it is made today. */
export const madeToday = (recipe: Recipe, stock: Stock): Recipe =>
  withStock(recipe, (kind, id) => inUse(stock, kind, id) ?? id);

/** A recipe as the seller saw it, naming what the one `before` did: by that past sales know what they cost. */
export function asNamed(recipe: Recipe, before: Recipe, stock: Stock): Recipe {
  const { colors, parts, packaging } = before;
  const usual = [...colors.map(({ spool }) => spool), ...[...parts, ...packaging].map(({ id }) => id)];
  return withStock(recipe, (kind, id) => usual.find((one) => inUse(stock, kind, one) === id) ?? id);
}
