import { expect, test } from 'vitest';
import type { OrderFile } from './book.js';
import { eachOf } from './sets.js';

test.each([
  ['a set', 'Size:10 cm,Quantity:Set of 3', 2, 6, 0, 3],
  ['three that measure 3 inches, and spare ones', 'Size:3 inch', 2, 4, 0, 1],
  ['some that lie ready', '', 4, 1, 0, 1],
  ['one that was refunded and left out', '', 1, 0, 38, 0],
  ['one made by hand in a late parcel', '', 1, 0, 3, 1],
])(
  'for %s ("%s"), %i sold and %i made, refunded %i, each is %i',
  (_what, variations, qty, count, refunded, each) => {
    const item = { productId: 'a', name: 'Clip', variations, qty, total: 38 };
    const file = {
      madeFor: {
        pieces: [
          { productId: 'b', count: 9 },
          { productId: 'a', count },
        ].filter((one) => one.count > 0),
      },
    } as OrderFile;
    expect(eachOf({ items: [item], file, refunded }, item)).toBe(each);
  },
);
