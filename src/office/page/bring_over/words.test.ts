import { expect, test } from 'vitest';
import { foundLines, importedText, progressText } from './words.js';

test('lists what would be copied, in words for the owner', () => {
  const found = { business: '', results: 1, schedules: 0, keys: false, photos: 0 };
  expect(foundLines(found)).toEqual([
    'Your team of agents and your business details',
    '1 inbox result',
    'Your settings and printers',
  ]);
  const more = foundLines({ business: 'Pottery', results: 0, schedules: 1, keys: true, photos: 2 });
  expect(more).toHaveLength(5);
  expect(more.slice(0, 2)).toEqual(['Your business: Pottery', '0 inbox results and 1 schedule']);
  expect(more[3]).toBe('2 Library photos');
});

test.each([
  [1, 3, 1e6, 4_999_999, 'Copying your Library photos: 1 of 3…'],
  [1, 3, 2.4e6, 1.25e9, 'Copying your Library photos: 1 of 3 (2 MB of 1.3 GB)…'],
  [3, 3, 9e6, 9e6, 'Photos copied. Finishing…'],
])('%i of %i photos', (done, total, bytes, totalBytes, expected) => {
  expect(progressText({ done, total, bytes, totalBytes })).toBe(expected);
});

test('if a file is missing after the copy, the owner is not told to uninstall the old version', () => {
  expect(importedText({ failed: 0, skipped: 1 })).toMatch(/^Most of your office was brought over/);
  expect(importedText({ failed: 0, skipped: 0 })).toMatch(/You can uninstall the downloaded Pelmora now/);
});
