import { expect, test } from 'vitest';
import { shortTitle } from './short_title.js';

test.each([
  ['3D Studio · Lithophane', 'Lithophane'],
  ['Write a reply. Keep it short.', 'Write a reply'],
  ['A 2.5 inch tower for Dr. Lee. Make it red.', 'A 2.5 inch tower for Dr. Lee'],
  ['House no. 7 for J. R. Lee', 'House no. 7 for J. R. Lee'],
  ['  First line\nsecond line', 'First line'],
  [`${'word '.repeat(11)}extraordinary`, `${'word '.repeat(11).trim()}…`],
  ['x'.repeat(80), `${'x'.repeat(60)}…`],
])('%j is called %j', (task, title) => {
  expect(shortTitle(task)).toBe(title);
});
