import { expect, test } from 'vitest';
import { shortTitle } from './short_title.js';

test.each([
  ['3D Studio · Lithophane', 'Lithophane'],
  ['Write a reply. Keep it short.', 'Write a reply'],
  ['A 2.5 inch tower for Dr. Lee. Make it red.', 'A 2.5 inch tower for Dr. Lee'],
  ['House no. 7 for J. R. Lee', 'House no. 7 for J. R. Lee'],
  ['  First line\nsecond line', 'First line'],
  ['1. Write a post\n2. Write a reply', 'Write a post'],
  ['2026', '2026'],
  [`${'word '.repeat(11)}extraordinary`, `${'word '.repeat(11).trim()}…`],
  [`Etsy ${'花瓶の説明'.repeat(20)}`, `Etsy ${'花瓶の説明'.repeat(11)}…`],
  ['x'.repeat(80), `${'x'.repeat(60)}…`],
])('%j is called %j', (task, title) => {
  expect(shortTitle(task)).toBe(title);
});
