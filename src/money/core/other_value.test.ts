import { expect, test } from 'vitest';
import { mergeOrders } from './merge_orders.js';
import { otherValue } from './other_value.js';

test('a value that lost when two orders were merged can be restored as it was typed', () => {
  const typed = { note: 'He said "red".\nNot blue', tracking: '9400 11', shipping: 4.5 };
  const order = (at: number, more: object) => ({
    id: 'or00000001',
    source: 'manual',
    ref: '',
    history: [],
    written: Object.fromEntries(Object.keys(typed).map((field) => [field, [at]])),
    ...more,
  });
  const one = mergeOrders(order(1, typed), order(2, { note: 'Blue', tracking: '9400 22', shipping: 7 }));
  const doubts = Object.entries((one as { doubts?: Record<string, string> }).doubts!);
  expect(Object.assign({}, ...doubts.map(([key, words]) => otherValue(key, words)))).toEqual(typed);
});
