import { fnv1a } from '../../personalize/core/text.js';
import type { Product, ShopBook, Spool, StockItem } from '../core/book.js';
import type { StockKind } from '../core/orders.js';

type Products = ShopBook['products'];

const nameOf = (item: Spool | StockItem): string =>
  ('grams' in item ? `${item.material}\n${item.color}` : item.name).trim().toLowerCase();

/** Several rolls may be of one filament. */
export const isSame = (one: Spool | StockItem, other: Spool | StockItem): boolean =>
  nameOf(one) === nameOf(other);

/** Stands in recipes for stock that was removed, until there is some of the same name again. */
const gone = (kind: StockKind, item: Spool | StockItem): string =>
  `gone${fnv1a(`${kind}\n${nameOf(item)}`).toString(36)}`;

export const usersOf = (products: Products, kind: StockKind, id: unknown): Products =>
  products.filter(({ recipe }) =>
    kind === 'spools'
      ? recipe.colors.some(({ spool }) => spool === id)
      : recipe[kind].some((line) => line.id === id),
  );

function withOther(products: Products, kind: StockKind, id: string, other: string): Products {
  const users = new Set(usersOf(products, kind, id));
  const changed = ({ recipe, ...product }: Product): Product => {
    const colors = recipe.colors.map((line) => (line.spool === id ? { ...line, spool: other } : line));
    const things = (of: 'parts' | 'packaging') =>
      recipe[of].map((line) => (line.id === id ? { ...line, id: other } : line));
    return {
      ...product,
      recipe: { ...recipe, ...(kind === 'spools' ? { colors } : { [kind]: things(kind) }) },
    };
  };
  return users.size === 0 ? products : products.map((one) => (users.has(one) ? changed(one) : one));
}

/** The products once that is removed. What else there is of the same name takes its place: a new roll for an empty one. */
export function withoutStock(
  products: Products,
  kind: StockKind,
  item: Spool | StockItem,
  left: readonly (Spool | StockItem)[],
): { products: Products; isReplaced: boolean } {
  const same = left.find((one) => isSame(one, item));
  return {
    products: withOther(products, kind, item.id, same?.id ?? gone(kind, item)),
    isReplaced: same !== undefined,
  };
}

export const withNewStock = (products: Products, kind: StockKind, item: Spool | StockItem): Products =>
  withOther(products, kind, gone(kind, item), item.id);
