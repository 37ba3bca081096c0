import type { Product, ShopBook } from './book.js';
import { isSummaryLine } from './orders.js';
import { choiceIn } from './said.js';

interface Named {
  name: string;
  sku: string;
  listingId: string;
  variations: string;
  codes: readonly string[];
}

const LONGEST = 200;

/** "Name sign Large": one listing may sell several products. Empty where nothing was to be chosen but colors. */
function asChosen({ name, variations, codes }: Named): string {
  const { chosen } = choiceIn(variations, codes);
  return chosen && `${name} ${chosen}`.slice(0, LONGEST);
}

/** A name without its case, accents, spaces and punctuation. */
export function normKey(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]+/gu, '');
}

/** Finds the product that an item is sold as: by what was chosen of it, by its SKU, by its listing, and only then by its name. */
export function matcher(
  products: readonly Pick<Product, 'id' | 'name' | 'match'>[],
): (item: Named) => string | null {
  const places = new Map<string, number>();
  const remembered = new Map<string, number>();
  for (const [place, { name, match }] of products.entries()) {
    for (const key of match.map(normKey)) if (!remembered.has(key)) remembered.set(key, place);
    for (const key of [name, ...match].map(normKey)) if (!places.has(key)) places.set(key, place);
  }
  places.delete('');
  remembered.delete('');
  const known = new Map<string, number | undefined>();
  const placeOf = (text: string) => {
    if (!known.has(text)) known.set(text, places.get(normKey(text)));
    return known.get(text);
  };
  return (item) => {
    const { sku, listingId, name } = item;
    const place =
      remembered.get(normKey(asChosen(item))) ?? placeOf(sku) ?? placeOf(listingId) ?? placeOf(name);
    return products[place ?? -1]?.id ?? null;
  };
}

/** The products, of which that one is what such items are sold as from now on. */
export function remembering(
  products: ShopBook['products'],
  product: Product,
  item: Named,
  most: number,
): ShopBook['products'] {
  const goesBy = (name: string) =>
    products.map((one) => (one === product ? goingBy(product, name.slice(0, LONGEST), most) : one));
  const known = goesBy(item.sku || item.name);
  const chosen = asChosen(item);
  return chosen && matcher(known)(item) !== product.id ? goesBy(chosen) : known;
}

/** The product that goes by one name more; unchanged when it already does, or has no room. */
export function goingBy(product: Product, name: string, most: number): Product {
  // It would become the product of every order that isn't known better.
  if (isSummaryLine(name)) return product;
  const key = normKey(name);
  if (product.match.length >= most || product.match.some((known) => normKey(known) === key)) return product;
  return { ...product, match: [...product.match, name] };
}

/** The product under a new name. Marketplaces go on calling its items by the old one. */
export const renamed = (
  old: Product,
  product: Product,
  orders: ShopBook['orders'],
  most: number,
): Product => {
  const before = normKey(old.name);
  const isKnownBy = orders.some(({ items }) =>
    items.some(({ productId, name }) => productId === old.id && normKey(name) === before),
  );
  return before !== normKey(product.name) && isKnownBy ? goingBy(product, old.name, most) : product;
};

/** The product without that name: another one is called so now. */
export const without =
  (name: string) =>
  (product: Product): Product => {
    const match = product.match.filter((known) => normKey(known) !== normKey(name));
    return match.length < product.match.length ? { ...product, match } : product;
  };

/** Orders whose items without a product have found one, and how many items that were. */
export function linkItems(
  orders: ShopBook['orders'],
  products: ShopBook['products'],
  only: readonly string[],
): { orders: ShopBook['orders']; linked: number } {
  const find = matcher(products);
  // A product that was removed and added again is another one.
  const there = new Set(products.map(({ id }) => id));
  let linked = 0;
  const changed = orders.map((order) => {
    const items = order.items.map((item) => {
      const productId = there.has(item.productId ?? '') ? null : find(item);
      if (!productId || !only.includes(productId)) return item;
      linked++;
      return { ...item, productId };
    });
    return items.some((item, i) => item !== order.items[i]) ? { ...order, items } : order;
  });
  return { orders: changed, linked };
}
