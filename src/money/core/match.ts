import { fnv1a } from '../../personalize/core/text.js';
import type { Product, ShopBook } from './book.js';
import { editTimes } from './edits.js';
import { isStep, isSummaryLine, type OrderItem } from './orders.js';
import { choicesForMatch } from './variations.js';

/*
 * Links items of orders to products. A product's `match` lists the names by which its items are found: names, SKUs
 * and listing ids. The seller adds one whenever they pick an item's product and want it remembered.
 */

interface ListedItem {
  name: string;
  sku: string;
  listingId: string;
  variations: string;
  codes: readonly string[];
}

/** Longest name in `match`, in characters. */
const LONGEST = 200;

/**
 * Returns an item's name with what the buyer chose, such as "Name sign Large", because one listing may sell several
 * products. Empty if the buyer chose nothing but colors.
 */
function nameWithChoice({ name, variations, codes }: ListedItem): string {
  const chosen = choicesForMatch(variations, codes);
  return chosen && `${name} ${chosen}`.slice(0, LONGEST);
}

/** Returns a name without case, accents, spaces and punctuation, so that it can be compared. */
export function normKey(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]+/gu, '');
}

type NamedProduct = Pick<Product, 'id' | 'name' | 'match'>;

/**
 * Returns a function that finds an item's product: by its name with the buyer's choice, then by its SKU, its listing
 * and its name. A name in a product's `match` counts more than another product that happens to be called so.
 */
export function productMatcher(products: readonly NamedProduct[]): (item: ListedItem) => string | null {
  const remembered = new Map<string, string>();
  for (const { id, match } of products)
    for (const key of match.map(normKey)) if (!remembered.has(key)) remembered.set(key, id);
  const ids = new Map(remembered);
  for (const { id, name } of products) if (!ids.has(normKey(name))) ids.set(normKey(name), id);
  ids.delete('');
  remembered.delete('');
  const cache = new Map<string, string | undefined>();
  const idOf = (text: string) => {
    if (!cache.has(text)) cache.set(text, ids.get(normKey(text)));
    return cache.get(text);
  };
  return (item) => {
    const { sku, listingId, name } = item;
    return (
      remembered.get(normKey(nameWithChoice(item))) ?? idOf(sku) ?? idOf(listingId) ?? idOf(name) ?? null
    );
  };
}

/**
 * Returns the products after the seller has picked one for an item, so that such items are linked to it from now on.
 * `id`: the picked product, or null for none. `mistake`: the product that the seller had picked for this item before,
 * if they correct that now.
 */
export function withItemRemembered(
  products: ShopBook['products'],
  id: string | null,
  item: ListedItem,
  mistake: string | null,
): ShopBook['products'] {
  const choice = nameWithChoice(item);
  const listing = item.sku || item.name;
  // Other sizes of this listing may be another product. Then only this choice gets a new product, and the listing
  // keeps its own.
  const listingProduct = choice && productMatcher(products)({ ...item, variations: '' });
  // If the earlier pick had linked the whole listing, the listing's name was added to `match` right after the choice.
  // Then the listing is corrected, too.
  const lastNames = products.find((product) => hasName(product, choice))?.match.slice(-2);
  const isLinkedByMistake =
    listingProduct === mistake && (!lastNames || normKey(lastNames.join()) === normKey(choice + listing));
  const keepsListing = listingProduct && !isLinkedByMistake;
  const names = [choice, keepsListing ? '' : listing, choice ? '' : item.listingId];
  return names.reduce(
    (known, name) =>
      name && (name === choice || productMatcher(name === listing ? products : known)(item) !== id)
        ? withNameRemembered(known, id, name)
        : known,
    products,
  );
}

/** Returns the name and `match` for a new product that is added for an item. */
export function namesForNewProduct(
  item: ListedItem,
  products: readonly NamedProduct[],
): Pick<Product, 'name' | 'match'> {
  // If the listing leads to another product already, the new one is only for this choice.
  const choice = productMatcher(products)({ ...item, variations: '' }) && nameWithChoice(item);
  return { name: (choice || item.name).slice(0, 80), match: [choice || item.sku || item.name] };
}

const hasName = ({ match }: NamedProduct, name: string): boolean =>
  match.some((known) => normKey(known) === normKey(name));

/** Adds a name to the `match` of one product, and removes it from all others. If `id` is null, it's only removed. */
export function withNameRemembered(
  products: ShopBook['products'],
  id: string | null,
  name: string,
): ShopBook['products'] {
  // Many orders share this name, because Etsy's Orders file doesn't say what was sold. They aren't all the same
  // product.
  if (isSummaryLine(name)) return products;
  return withoutNameElsewhere(products, id, name).map((product) =>
    product.id === id && !hasName(product, name)
      ? { ...product, match: [...product.match, name.slice(0, LONGEST)] }
      : product,
  );
}

/** Removes a name from the `match` of all products except this one. */
export const withoutNameElsewhere = (
  products: ShopBook['products'],
  id: string | null,
  name: string,
): ShopBook['products'] =>
  products.map((product) => {
    if (product.id === id || !hasName(product, name)) return product;
    return { ...product, match: product.match.filter((known) => normKey(known) !== normKey(name)) };
  });

/**
 * Whether items are linked to a product by its name. Marketplaces go on using this name if the seller renames the
 * product.
 */
export function isSoldAs(
  { id, name }: Product,
  { orders, products }: Pick<ShopBook, 'orders' | 'products'>,
): boolean {
  const isFound =
    productMatcher(products)({ name, sku: '', listingId: '', variations: '', codes: [] }) === id;
  const isSold = (item: OrderItem) => item.productId === id && normKey(item.name) === normKey(name);
  return isFound && orders.some(({ items }) => items.some(isSold));
}

/**
 * Returns the key in an order's `written` for the time when the seller picked an item's product. `isNone`: the key for
 * the time when they said that the item has none.
 */
export const pickKey = (
  { name, variations }: Pick<OrderItem, 'name' | 'variations'>,
  isNone = false,
): string => `${isNone ? 'none' : 'product'} ${fnv1a(`${name} ${variations}`).toString(36)}`;

/** Whether nothing was made for an order yet. */
export const isUntouched = ({ status, file }: { status?: unknown; file?: unknown }): boolean =>
  !file && (!isStep(status) || status === 'new' || status === 'cancelled');

/**
 * Returns a function that finds the product of an order's item again, after the names of products have changed.
 * `changed`: the ids of these products, or null if the seller said that a name leads to none.
 *
 * An item keeps its product if the seller picked it for this very item, or if the order is being made already. But if
 * the seller corrects an earlier pick, orders that were linked by it change, too. `correctedAt`: the time of that pick.
 */
export function productRelinker(
  before: readonly NamedProduct[],
  products: readonly NamedProduct[],
  changed: readonly (string | null)[],
  correctedAt?: number,
): (
  order: Parameters<typeof isUntouched>[0],
  item: ListedItem & { productId: string | null },
) => string | null {
  const findBefore = productMatcher(before);
  const find = productMatcher(products);
  // Finds products only by the names in their `match`. If a product gets a name that another one had before, the other
  // one keeps its orders.
  const findRemembered = productMatcher(products.map((product) => ({ ...product, name: '' })));
  const idsBefore = new Set(before.map(({ id }) => id));
  const ids = new Set(products.map(({ id }) => id));
  return (order, item) => {
    const { productId } = item;
    const pickedAt = editTimes(order, pickKey(item)).at(-1) ?? 0;
    const saidNoneAt = editTimes(order, pickKey(item, true)).at(-1) ?? 0;
    if (!ids.has(productId ?? '')) {
      const found = find(item);
      // If the seller said that the item has no product, perhaps they just hadn't added the product yet. So the item
      // may only be linked to a product that was added since.
      const mayLink = saidNoneAt <= pickedAt || !idsBefore.has(found ?? '');
      return found && changed.includes(found) && mayLink ? found : productId;
    }
    if (pickedAt || findBefore(item) !== productId) return productId;
    const isCorrected = correctedAt && editTimes(order, 'products').at(-1) === correctedAt;
    if (!isUntouched(order) && !isCorrected) return productId;
    return changed.includes(null) ? find(item) : (findRemembered(item) ?? productId);
  };
}
