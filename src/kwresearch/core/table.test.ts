import { expect, test } from 'vitest';
import { isUnreadable, sharesWords, tableRow, withPasted, withWords } from './table.js';

const phrases = (rows: { phrase: string }[]) => rows.map(({ phrase }) => phrase);

test('words become rows once, and leave again unless they have numbers', () => {
  const rows = withWords([], 'Dragon Toy, flexi dragon\n1. dragon toy\n12');
  expect(phrases(rows)).toEqual(['dragon toy', 'flexi dragon']);
  rows[0]!.searches = '5';
  const added = tableRow({ keyword: 'mini dragon' }, true);
  expect(phrases(withWords([...rows, added], 'vase'))).toEqual(['dragon toy', 'mini dragon', 'vase']);
});

test('pasted rows add and update, up to fifty', () => {
  const many = Array.from({ length: 49 }, (_, i) => tableRow({ keyword: `word ${'x'.repeat(i)}` }, true));
  const { rows, added, updated } = withPasted(many, 'word x\t3.4k\t12k\nfox\t1\t2\nowl\t1\t2');
  expect([rows.length, added, updated]).toEqual([50, 1, 1]);
  expect(rows[1]).toMatchObject({ searches: '3,400', listings: '12,000' });
});

test('only words in a number box are unreadable', () => {
  expect(['', ' ', '1,240', '3.4k', 'abc'].map(isUnreadable)).toEqual([false, false, false, false, true]);
});

test('a table is another product’s when none of its words are left', () => {
  const typed = [tableRow({ keyword: 'dragon' }, false)];
  const found = [tableRow({ keyword: 'dragon' }, true)];
  expect(['dragon, toy', 'vase', ''].map((words) => sharesWords(typed, words))).toEqual([true, false, false]);
  expect(sharesWords(found, '')).toBe(true);
});
