import type { ShopBook, Spool } from './book.js';
import { colorIn } from './said.js';

type Line = { spool: string; grams: number };

/**
 * What an item is printed of. A recipe names one of the colors that a piece is sold in; who chose another gets it of the
 * spool that is called so, if it is the same material.
 */
export function filamentOf(
  item: { productId?: string | null; variations?: string },
  {
    products,
    spools,
  }: { products: readonly Pick<ShopBook['products'][number], 'id' | 'recipe'>[]; spools: readonly Spool[] },
): readonly Line[] {
  const colors = products.find(({ id }) => id === item.productId)?.recipe.colors ?? [];
  const [line, ...others] = colors;
  const chosen = line && others.length === 0 ? colorIn(item.variations ?? '').toLowerCase() : '';
  const usual = chosen && spools.find(({ id }) => id === line!.spool);
  if (!usual || usual.color.toLowerCase() === chosen) return colors;
  const own = spools.find(
    ({ color, material }) => color.toLowerCase() === chosen && material === usual.material,
  );
  return own ? [{ ...line!, spool: own.id }] : colors;
}
