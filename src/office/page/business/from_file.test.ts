import { expect, test } from 'vitest';
import { addFile } from './from_file.js';

test.each([
  ['an empty box', ' ', 100, ' From prices.txt:\nTiles $5', false],
  ['a filled box', 'Deposit 20%', 100, 'Deposit 20%\n\nFrom prices.txt:\nTiles $5', false],
  ['a nearly full box', 'x'.repeat(90), 100, `${'x'.repeat(90)}\n\nFrom pri`, true],
  ['a full box', 'x'.repeat(100), 100, 'x'.repeat(100), true],
])('a file goes into %s as far as it fits', (_what, present, most, text, cut) => {
  expect(addFile(present, 'prices.txt', '\nTiles $5\n\n', most)).toEqual({ text, cut });
});
