import { expect, test } from 'vitest';
import type { Product } from './book.js';
import { productMatcher, withItemRemembered } from './match.js';

test('an item is linked by its SKU first, then by its listing, and only then by its name', () => {
  const find = productMatcher([
    { id: 'older', name: 'Vase', match: [] },
    { id: 'listed', name: 'Vase, large', match: ['920011'] },
    { id: 'exact', name: 'Vase, set of 2', match: ['VS-2'] },
  ]);
  const plain = { variations: '', codes: [] };
  expect(find({ ...plain, name: 'Vase', listingId: '920011', sku: 'VS-2' })).toBe('exact');
  expect(find({ ...plain, name: 'Vase', listingId: '920011', sku: '' })).toBe('listed');
  // Another product is called "Vase, large". But only a name that the seller has chosen for the item counts more than
  // its SKU.
  expect(find({ name: 'Vase', listingId: '', sku: 'VS-2', variations: 'Size:Large', codes: [] })).toBe(
    'exact',
  );
  expect(find({ ...plain, name: 'VASE', listingId: '9', sku: 'none' })).toBe('older');
});

test('two sizes of a listing that were linked on two computers stay two products', () => {
  const products = ['X', 'Y'].map((id) => ({ id, name: id, match: [] as string[] }) as Product);
  const item = (size: string) => ({
    name: 'Planter',
    sku: '',
    listingId: '',
    variations: `Size: ${size}`,
    codes: [],
  });
  const [x] = withItemRemembered(products, 'X', item('Small'), null);
  const [, y] = withItemRemembered(products, 'Y', item('Large'), null);
  expect(['Small', 'Large'].map((size) => productMatcher([x!, y!])(item(size)))).toEqual(['X', 'Y']);
});

test('items keep the products that are remembered with a German color, or with a size split at its comma', () => {
  const find = productMatcher([
    { id: 'large', name: 'Schild', match: ['Schild 10 cm, Grau'] },
    { id: 'small', name: 'Schild', match: ['Schild 5 cm, 7'] },
    { id: 'other', name: 'Schild', match: ['Schild'] },
  ]);
  const item = { name: 'Schild', listingId: '', sku: '', codes: [] };
  expect(find({ ...item, variations: 'Größe:10 cm,Farbe:Grau' })).toBe('large');
  expect(find({ ...item, variations: 'Größe:7,5 cm' })).toBe('small');
});
