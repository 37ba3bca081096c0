import { expect, test } from 'vitest';
import type { Product } from './book.js';
import { matcher, remembering } from './match.js';

test('an item is the product of its SKU, then of its listing, and only then of its name', () => {
  const find = matcher([
    { id: 'older', name: 'Vase', match: [] },
    { id: 'listed', name: 'Vase, large', match: ['920011'] },
    { id: 'exact', name: 'Vase, set of 2', match: ['VS-2'] },
  ]);
  const plain = { variations: '', codes: [] };
  expect(find({ ...plain, name: 'Vase', listingId: '920011', sku: 'VS-2' })).toBe('exact');
  expect(find({ ...plain, name: 'Vase', listingId: '920011', sku: '' })).toBe('listed');
  // Another product is called so: only what its seller said of the item itself comes before its SKU.
  expect(find({ name: 'Vase', listingId: '', sku: 'VS-2', variations: 'Size:Large', codes: [] })).toBe(
    'exact',
  );
  expect(find({ ...plain, name: 'VASE', listingId: '9', sku: 'none' })).toBe('older');
});

test('two sizes of a listing that are picked on two computers stay two products', () => {
  const products = ['X', 'Y'].map((id) => ({ id, name: id, match: [] as string[] }) as Product);
  const item = (size: string) => ({
    name: 'Planter',
    sku: '',
    listingId: '',
    variations: `Size: ${size}`,
    codes: [],
  });
  const [x] = remembering(products, 'X', item('Small'), null);
  const [, y] = remembering(products, 'Y', item('Large'), null);
  expect(['Small', 'Large'].map((size) => matcher([x!, y!])(item(size)))).toEqual(['X', 'Y']);
});
