import { expect, test } from 'vitest';
import { plainLetters } from './plain_letters.js';
import { taskName, wordsIn } from './task_name.js';

test.each([
  ['Überraschung größe', 'uberraschung-grosse'],
  ['Zoe\u0308', 'zoe'],
  ['Søren & Łukasz, Æthelþryth', 'soren-lukasz-aethelthryth'],
])('%s keeps all its letters in a name', (words, name) => {
  expect(plainLetters(words)).toMatch(/^[\x20-\x7e]+$/);
  const folder = taskName(words, new Date(2026, 4, 1, 9, 30), 'model');
  expect(folder.startsWith(`2026-05-01 0930 ${name} `)).toBe(true);
  expect(wordsIn(folder)).toBe(name);
});

test('two names made in the same minute differ, but read as the same words', () => {
  const names = Array.from({ length: 4 }, () => taskName('Sale 12 cats', new Date(), 'model'));
  expect(new Set(names).size).toBe(4);
  expect(new Set(names.map(wordsIn))).toEqual(new Set(['sale-12-cats']));
  expect(wordsIn(`${names[0]}-2.png`)).toBe('sale-12-cats-2.png');
  expect(['2026-03-01 1430 cute-dragon (2)', 'My own owl'].map(wordsIn)).toEqual([
    'cute-dragon (2)',
    'My own owl',
  ]);
});
