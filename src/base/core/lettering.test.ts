import { expect, test } from 'vitest';
import { leftOut } from './lettering.js';

test.each([
  ['Zoë & Søren №1 ™', ''],
  ['Ωmega Жанна', ''],
  ['Zoë 👩‍🚀', 'The letterings don\'t have "👩‍🚀", so that is left out.'],
  ['זואי', 'The letterings don\'t have "זואי", so that is left out.'],
])('%s', (words, told) => {
  expect(leftOut(words)).toBe(told);
});
