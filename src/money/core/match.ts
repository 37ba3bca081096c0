import { fnv1a } from '../../personalize/core/text.js';
import type { Product, ShopBook } from './book.js';
import { isStep, isSummaryLine, type OrderItem } from './orders.js';
import { choiceIn } from './said.js';
import { timesOf } from './written.js';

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

type Called = Pick<Product, 'id' | 'name' | 'match'>;

/**
 * Finds the product that an item is sold as: by what was chosen of it, by its SKU, by its listing, and only then by its name.
 * What the seller said of such a name comes before a product that is called so.
 */
export function matcher(products: readonly Called[]): (item: Named) => string | null {
  const remembered = new Map<string, string>();
  for (const { id, match } of products)
    for (const key of match.map(normKey)) if (!remembered.has(key)) remembered.set(key, id);
  const ids = new Map(remembered);
  for (const { id, name } of products) if (!ids.has(normKey(name))) ids.set(normKey(name), id);
  ids.delete('');
  remembered.delete('');
  const known = new Map<string, string | undefined>();
  const idOf = (text: string) => {
    if (!known.has(text)) known.set(text, ids.get(normKey(text)));
    return known.get(text);
  };
  return (item) => {
    const { sku, listingId, name } = item;
    return remembered.get(normKey(asChosen(item))) ?? idOf(sku) ?? idOf(listingId) ?? idOf(name) ?? null;
  };
}

/**
 * The products, of which that one is what such items are sold as from now on; null: none of them. `slip`: what the seller had
 * said before of this very item.
 */
export function remembering(
  products: ShopBook['products'],
  id: string | null,
  item: Named,
  slip: string | null,
): ShopBook['products'] {
  const chosen = asChosen(item);
  // Another size may be another product, which the listing goes on leading to.
  const others = chosen && matcher(products)({ ...item, variations: '' });
  const listing = item.sku || item.name;
  const last = products.find((one) => goesBy(one, chosen))?.match.slice(-2);
  // A slip that has led the whole listing there noted it right behind the size.
  const isOfOthers =
    others && (others !== slip || (last && normKey(last.join()) !== normKey(chosen + listing)));
  const names = [chosen, isOfOthers ? '' : listing, chosen ? '' : item.listingId];
  return names.reduce(
    (known, name) =>
      name && (name === chosen || matcher(name === listing ? products : known)(item) !== id)
        ? goingBy(known, id, name)
        : known,
    products,
  );
}

/** What a new product for an item is called, and goes by: its listing may lead to another one, of another size. */
export function calledFor(item: Named, products: readonly Called[]): Pick<Product, 'name' | 'match'> {
  const chosen = matcher(products)({ ...item, variations: '' }) && asChosen(item);
  return { name: (chosen || item.name).slice(0, 80), match: [chosen || item.sku || item.name] };
}

const goesBy = ({ match }: Called, name: string): boolean =>
  match.some((known) => normKey(known) === normKey(name));

/** The products, of which only that one is sold under the name: what was said last holds. */
export function goingBy(
  products: ShopBook['products'],
  id: string | null,
  name: string,
): ShopBook['products'] {
  // It would become the product of every order that isn't known better.
  if (isSummaryLine(name)) return products;
  return onlyBy(products, id, name).map((one) =>
    one.id === id && !goesBy(one, name) ? { ...one, match: [...one.match, name.slice(0, LONGEST)] } : one,
  );
}

/** The products, of which none but that one is remembered by the name. */
export const onlyBy = (
  products: ShopBook['products'],
  id: string | null,
  name: string,
): ShopBook['products'] =>
  products.map((one) => {
    const match = one.id === id ? one.match : one.match.filter((known) => normKey(known) !== normKey(name));
    return match.length < one.match.length ? { ...one, match } : one;
  });

/** Whether a product is found by its name, and orders call it so: they will go on when it has another one. */
export function isSoldAs(
  { id, name }: Product,
  { orders, products }: Pick<ShopBook, 'orders' | 'products'>,
): boolean {
  const isFound = matcher(products)({ name, sku: '', listingId: '', variations: '', codes: [] }) === id;
  const isIt = (item: OrderItem) => item.productId === id && normKey(item.name) === normKey(name);
  return isFound && orders.some(({ items }) => items.some(isIt));
}

type Answered = Pick<OrderItem, 'name' | 'variations'>;

/** How an order notes that its seller has picked an item's product, or said that it has none. */
export const pickOf = ({ name, variations }: Answered, isNone = false): string =>
  `${isNone ? 'none' : 'product'} ${fnv1a(`${name} ${variations}`).toString(36)}`;

/** Nothing of it is made yet. */
export const isWaiting = ({ status, file }: { status?: unknown; file?: unknown }): boolean =>
  !file && (!isStep(status) || status === 'new' || status === 'cancelled');

/**
 * Says which product an order's item is, once products go by other names: one of `only`, where it had none, or the one that
 * its name was given to since. What the seller has picked stays, and so does what an order was made of, unless the answer
 * that linked it then, given `at` that time, is taken back.
 */
export function relinker(
  before: readonly Called[],
  products: readonly Called[],
  only: readonly (string | null)[],
  at?: number,
): (order: Parameters<typeof isWaiting>[0], item: Named & { productId: string | null }) => string | null {
  const [was, find] = [matcher(before), matcher(products)];
  // Who gives a product another's former name doesn't speak of orders that are there.
  const said = matcher(products.map((one) => ({ ...one, name: '' })));
  // A product that was removed and added again is another one.
  const [old, there] = [before, products].map((all) => new Set(all.map(({ id }) => id)));
  return (order, item) => {
    const { productId } = item;
    const [picked = 0, none = 0] = [false, true].map((isNone) => timesOf(order, pickOf(item, isNone)).at(-1));
    if (!there!.has(productId ?? '')) {
      const found = find(item);
      // A new product may be the one that was missing.
      return found && only.includes(found) && (none <= picked || !old!.has(found)) ? found : productId;
    }
    if (picked || was(item) !== productId) return productId;
    if (!isWaiting(order) && (!at || timesOf(order, 'products').at(-1) !== at)) return productId;
    return only.includes(null) ? find(item) : (said(item) ?? productId);
  };
}
