import { expect, test } from 'vitest';
import { usualPaper } from './paper.js';

test.each([
  ['en-US', 'Letter'],
  ['es-MX', 'Letter'],
  ['en', 'Letter'],
  ['en-GB', 'A4'],
  ['de', 'A4'],
  ['', 'A4'],
])('somebody with the locale %j prints on %s', (locale, paper) => {
  expect(usualPaper(locale)).toBe(paper);
});
