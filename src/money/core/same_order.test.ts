import { expect, test } from 'vitest';
import { joined } from './same_order.js';

const order = (id: string, amounts: object) => ({ id, source: 'etsy', ref: '8001', history: [], ...amounts });
const typed = { byHand: ['discount'], refunded: 0 };

test.each([
  ['comes on top of a typed discount', { ...typed, discount: 3 }, 13],
  ['is the typed discount', { ...typed, discount: 10 }, 10],
  ['is in what was typed after it', { ...typed, discount: 12, refunded: 10 }, 12],
])('a refund that only the other computer knows %s', (_how, here, discount) => {
  const there = { discount: 10, refunded: 10, processingActual: 1 };
  for (const [a, b] of [
    [order('a', here), order('b', there)],
    [order('b', here), order('a', there)],
  ] as const)
    expect(joined<object & typeof a>(a, b)).toMatchObject({ discount, processingActual: 1 });
});

test('a name that was changed on one computer is the one to print', () => {
  const here = { note: 'Eva', codes: ['Eva'], byHand: ['note'] };
  const there = { note: 'Ava', codes: ['Ava'], status: 'shipped' };
  const [a, b] = [order('a', here), order('b', there)];
  expect(joined<object & typeof a>(a, b)).toMatchObject({ note: 'Eva', codes: ['Eva'], status: 'shipped' });
});
