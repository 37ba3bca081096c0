import { expect, test } from 'vitest';
import { isOutdated } from '../core/made_for.js';
import { cleanOrder } from './records.js';

/** As earlier versions kept it: in two words, and before that not at all. */
test.each<[string, { qty: number; refunded?: number }, boolean]>([
  ['lniy3q lniy3q', { qty: 2 }, false],
  ['lniy3q lniy3q', { qty: 3 }, true],
  ['lniy3q lniy3q', { qty: 2, refunded: 5 }, true],
  ['', { qty: 2 }, false],
  ['', { qty: 2, refunded: 5 }, true],
])('a file made for "%s" is read with %o', (madeFor, { qty, refunded }, outdated) => {
  const items = [{ name: 'Vase', qty, productId: 'pd00000000000a' }];
  const order = cleanOrder({ items, refunded, status: 'file', file: { madeFor, plates: [{}] } });
  expect(isOutdated(order, { products: [], spools: [] })).toBe(outdated);
  // Saved and read again, it says the same.
  expect(cleanOrder(JSON.parse(JSON.stringify(order)))).toEqual(order);
});
