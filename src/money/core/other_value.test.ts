import { expect, test } from 'vitest';
import { readBook } from '../back/whole_book.js';
import { doubtsOf, mergeOrders } from './merge_orders.js';
import { otherValue } from './other_value.js';

const typed = { note: `He said "red".\nNot blue${'!'.repeat(4977)}`, tracking: '9400 11', shipping: 4.5 };
const order = (at: number, more: object) => ({
  id: 'or00000001',
  source: 'manual',
  ref: '',
  history: [],
  written: Object.fromEntries(Object.keys(typed).map((field) => [field, [at]])),
  ...more,
});
const merged = mergeOrders(order(1, typed), order(2, { note: 'Blue', tracking: '9400 22', shipping: 7 }));
/** Up to version 35, books had sentences. */
const sentences = {
  'note 1': 'Another computer had the note "He said "red".\nNot blue".',
  'tracking 1': 'Another computer had the tracking number "9400 11".',
};

test.each([
  ['now', { v: 36, orders: [merged] }, typed],
  [
    'by an earlier version',
    { v: 35, orders: [order(2, { doubts: sentences })] },
    { note: 'He said "red".\nNot blue', tracking: '9400 11' },
  ],
])(
  'a value that lost when two orders were merged %s can be restored as it was typed',
  (_when, book, values) => {
    const read = readBook(book).book.orders[0]!;
    const offered = doubtsOf(read).map((doubt) => otherValue(read.doubts, doubt));
    expect(Object.assign({}, ...offered)).toEqual(values);
  },
);
