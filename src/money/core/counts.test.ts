import { expect, test } from 'vitest';
import type { OrderFile } from './book.js';
import { countsOf, type EarlierFile } from './counts.js';

test.each([
  ['a set', 'Size:10 cm,Quantity:Set of 3', 2, 6, 0, 3],
  ['three that measure 3 inches, and spare ones', 'Size:3 inch', 2, 4, 0, 1],
  ['some that lie ready', '', 4, 1, 0, 1],
  ['one that was refunded and left out', '', 1, 0, 38, 0],
  ['one made by hand in a late parcel', '', 1, 0, 3, 1],
])(
  'for %s ("%s"), with %i sold, %i made and %i refunded, each item is %i pieces',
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
    const order = { items: [item], file, refunded };
    expect(countsOf(order, item).all.printed).toBe(qty * each);
    // The pieces got lost in the mail and were made again. Then a refund says nothing about how many were made.
    const earlier = [{ id: 'pl', pieces: { a: { made: 8, sent: 8 } } }];
    const { now, all } = countsOf({ ...order, file: { ...file, earlier } }, item);
    expect([now.printed, all.printed]).toEqual([count, count + 8]);
  },
);

test('sets of several sizes are sold together', () => {
  const items = ['Size:60 mm,Pack:Set of 4', 'Size:60 mm,Pack:Set of 2', 'Size:60 mm,Pack:Single'].map(
    (variations) => ({ productId: 'a', name: 'Coaster', variations, qty: 2 }),
  );
  const file = { madeFor: { pieces: [{ productId: 'a', count: 14 }] } } as OrderFile;
  const made = (...earlier: EarlierFile[]) =>
    items.map((item) => countsOf({ items, file: { ...file, earlier } }, item).all);
  expect(made().map(({ printed }) => printed)).toEqual([8, 4, 2]);
  // All pieces broke and were made again.
  const again = made({ id: 'pl', pieces: { a: { made: 14, sent: 0 } } });
  expect(again).toMatchObject([
    { printed: 16, fitted: 8 },
    { printed: 8, fitted: 4 },
    { printed: 4, fitted: 2 },
  ]);
});
