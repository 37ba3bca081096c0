import { expect, test } from 'vitest';
import { leftOut, wontFit } from './lettering.js';

test.each([
  ['Zoë & Søren №1 ™', ''],
  ['Ωmega Жанна Nguyễn ἀ → “½”\n', ''],
  ['Ann ★ Bo ♥', 'The letterings don\'t have "★♥", so that is left out.'],
  ['Zoë 👩‍🚀', 'The letterings don\'t have "👩‍🚀", so that is left out.'],
  ['זואי', 'The letterings don\'t have "זואי", so that is left out.'],
])('%s', (words, message) => {
  expect(leftOut(words)).toBe(message);
});

test.each([
  ['Ann, Bo\nCy; Di,', { names: 4 }, ''],
  ['Ann, Bo\nCy; Di,', { names: 3 }, 'Only 3 names fit. Left over: Di.'],
  ['Happy birthday, Ann\n\nfrom Bo', { lines: 2 }, ''],
  ['a\nb\nc\nd', { lines: 2 }, 'Only 2 lines fit. Left over: c, d.'],
  [' ', { needed: true }, 'Nothing can be made without it.'],
  ['', { names: 3 }, ''],
  ['+1 (555) 555-0199', { max: 17 }, ''],
  ['+1 (555) 555-0199', { max: 16 }, 'Only 16 letters fit. Shorten it: "9" is left over.'],
])('%j in %j', (words, room, message) => {
  expect(wontFit(words, room)).toBe(message);
});
