import { expect, test } from 'vitest';
import { list } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { upgradedBook } from './upgrades.js';

test('two equal sales of a version 0 book get different ids, which stay the same each time the book is read', () => {
  const sale = { name: 'Vase', date: '2025-02-03', amount: 20 };
  const idsIn = (book: Fields) => list(book.orders).map((order) => (order as Fields).id);
  const ids = idsIn(upgradedBook({ sales: [sale, sale] }));
  expect(new Set(ids).size).toBe(2);
  expect(idsIn(upgradedBook({ sales: [sale, sale] }))).toEqual(ids);
});

test('a later book that sync has saved under version 4 loses the stock that its orders used, once', () => {
  const used = { finishing: [{ kind: 'spools', id: 'sp1', amount: 100 }] };
  const saved = {
    v: 6,
    spools: [{ id: 'sp1', grams: 1000 }],
    orders: [{ id: 'or1', used }],
    removed: [{ id: 'or2', used }],
  };
  const book = upgradedBook(saved);
  expect(book.spools).toEqual([{ id: 'sp1', grams: 800 }]);
  expect(upgradedBook(book)).toEqual(book);
});
