import { el, type Drawn } from '../../../base/page/draw.js';
import { sideList } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { money } from '../../core/moneycalc.js';
import { namesForNewProduct } from '../../core/match.js';
import type { OrderItem } from '../../core/orders.js';
import { productForm } from './product_form.js';
import { back, change, shop, show, ST } from '../state.js';
import { hasTyped } from '../unsaved.js';

export const newProduct = (): void => openProduct(null);

/**
 * Adds a product for an order's item and links it to such items. Its form opens, because the seller still has to say
 * what one piece uses.
 */
export async function addProductFrom(item: OrderItem): Promise<void> {
  const recipe = { colors: [], parts: [], packaging: [], hours: 0, labourMin: 0 };
  const form = { ...namesForNewProduct(item, shop().products), price: item.unit, recipe };
  const added = await change(back.product_save(form), 'Product added. Now say what one piece uses.');
  if (added) openProduct(added.product.id);
}

function openProduct(id: string | null): void {
  const product = ST.products.get(id ?? '') ?? { id, typed: {}, error: '' };
  ST.products.set(id ?? '', product);
  show({ tab: 'products', product });
}

export function productsTab(): Drawn {
  const { products } = shop();
  const { product } = ST;
  return el(
    'div.beside-list.products',
    el(
      'div.list-side',
      press('Add a product', newProduct),
      products.length > 0
        ? sideList(
            'Products',
            products.map(({ id, name, price, cost }) => ({
              id,
              label: name,
              about: hasTyped(ST.products.get(id)?.typed)
                ? 'Changed, not saved yet'
                : `${money(cost.total)} per piece${price > 0 ? ` · sells for ${money(price)}` : ''}`,
            })),
            product?.id ?? null,
            openProduct,
            { id: 'shopProducts' },
          )
        : el('p.hint', 'No products yet.'),
    ),
    product ? productForm(product) : introduction(),
  );
}

function introduction(): Drawn {
  return el(
    'div.shelf.stack.product-intro',
    { key: 'intro' },
    el('h3', 'Products'),
    el(
      'p',
      'A product is something you sell. Tell Pelmora what one piece uses (filament by color, print time, parts, packaging) and every sale of it shows its real profit, and finishing an order takes it from your stock.',
    ),
    el(
      'p.hint',
      'Tip: the grams and print time are in your slicer after slicing. Or pick the sliced file and Pelmora reads them.',
    ),
    el('div', press('Add a product', newProduct, 'primary')),
  );
}
