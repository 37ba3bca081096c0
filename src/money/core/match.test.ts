import { expect, test } from 'vitest';
import { matcher } from './match.js';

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
