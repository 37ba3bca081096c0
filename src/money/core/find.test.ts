import { expect, test } from 'vitest';
import { orderFinder } from './find.js';

const ORDER = {
  ref: '3900000123',
  buyer: 'Zoé Müller',
  date: '2025-09-03',
  note: 'Gate code 44',
  tracking: '',
  items: [
    {
      name: 'Hex coaster',
      sku: 'HEX-4',
      listingId: '',
      variations: 'Size:Large',
      qty: 1,
      unit: 9,
      total: 9,
      productId: null,
      codes: [],
    },
  ],
};

test.each([
  ['zoe', true],
  ['coast MULL', true],
  ['#…000123', true],
  ['large sep 2025', true],
  ['9/3/2025', true],
  ['09/03/2025', true],
  ['09/03/25', true],
  ['Sep. 3, 2025', true],
  ['hex-4 gate', true],
  [' ', true],
  ['zoe vase', false],
  ['october 2025', false],
  // March 25, and not the year 2025.
  ['03/25', false],
])('%j finds the order: %j', (typed, is) => {
  expect(orderFinder(typed)(ORDER)).toBe(is);
});
