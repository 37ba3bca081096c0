import { expect, test } from 'vitest';
import { isAbout, isUnreadable, tableRow, withPasted, withWords } from './table.js';

const phrases = (rows: { phrase: string }[]) => rows.map(({ phrase }) => phrase);

test('each phrase becomes one row, which is removed with the phrase unless it has numbers', () => {
  const rows = withWords([], 'Dragon Toy, flexi dragon\n1. dragon toy\n12');
  expect(phrases(rows)).toEqual(['dragon toy', 'flexi dragon']);
  rows[0]!.searches = '5';
  const added = tableRow({ keyword: 'mini dragon' }, true);
  expect(phrases(withWords([...rows, added], 'vase'))).toEqual(['dragon toy', 'mini dragon', 'vase']);
});

test('pasted rows are added or update existing ones, up to fifty rows', () => {
  const many = Array.from({ length: 49 }, (_, i) => tableRow({ keyword: `word ${'x'.repeat(i)}` }, true));
  const { rows, added, updated } = withPasted(many, 'word x\t3.4k\t12k\nfox\t1\t2\nowl\t1\t2');
  expect({ rows: rows.length, added, updated }).toEqual({ rows: 50, added: 1, updated: 1 });
  expect(rows[1]).toMatchObject({ searches: '3,400', listings: '12,000' });
});

test('only words in a number box are unreadable', () => {
  expect(['', ' ', '1,240', '3.4k', 'abc'].map(isUnreadable)).toEqual([false, false, false, false, true]);
});

test.each([
  ['Dragon, toy', 'Lamp', 'Dragon toy', true],
  ['vase', 'Dragon', 'Dragon vase', false],
  ['', 'Dragon toy', 'Flexi dragon toys, 3D printed', true],
  ['', 'Moon lamp', 'Sun lamp', false],
])('with the words "%s", a table for "%s" is about "%s": %s', (words, before, now, expected) => {
  expect(isAbout([tableRow({ keyword: 'dragon' }, true)], words, before, now)).toBe(expected);
});
