import { expect, test } from 'vitest';
import type { OrderFile } from '../../core/book.js';
import type { OrderItem } from '../../core/orders.js';
import { lastPrintOf, recipeFromSlice } from './slice_numbers.js';

const SPOOLS = [
  { id: 'a', hex: '#111111' },
  { id: 'b', hex: '#222222' },
  { id: 'c', hex: '#333333' },
];
const color = (hex: string | null, grams: number) => ({ hex, grams });
const THREE = [
  { spool: 'c', grams: 1 },
  { spool: 'b', grams: 2 },
  { spool: 'a', grams: 3 },
];

test.each([
  [
    'each color gets the spool of that color, or else the spool at the same position',
    THREE,
    [color('#333333', 5), color('#999999', 6)],
    SPOOLS,
    ['c 5', 'b 6'],
  ],
  [
    'if several spools have the same color, the one in the recipe is kept',
    THREE.slice(0, 2),
    [color('#222222', 5), color('#333333', 6)],
    [{ id: 'new', hex: '#333333' }, ...SPOOLS],
    ['b 5', 'c 6'],
  ],
  [
    'if there are more colors than spools, the others get the last spool',
    [],
    [color(null, 5), color(null, 6)],
    SPOOLS.slice(0, 1),
    ['a 5', 'a 6'],
  ],
  [
    'a file with one color leaves one line, with the first spool of the recipe',
    THREE,
    [color('#111111', 9)],
    SPOOLS,
    ['c 11'],
  ],
  ['an empty recipe gets the first spool', [], [], SPOOLS, ['a 11']],
  ['without spools, the recipe gets no filament', [], [color(null, 5), color(null, 6)], [], undefined],
])('%s', (_what, colors, sliced, spools, lines) => {
  const recipe = recipeFromSlice({ colors }, { grams: 11, hours: 2, colors: sliced }, spools);
  expect(recipe.colors?.map(({ spool, grams }) => `${spool} ${grams}`)).toEqual(lines);
});

test('the numbers for one piece come from the newest order whose single plate holds all its pieces', () => {
  const order = (id: string, qty: number, day: number, plates = 1) => ({
    id,
    date: `2026-09-0${day}`,
    added: 0,
    ref: '',
    items: [{ productId: 'vase', qty } as OrderItem],
    file: {
      plates: Array(plates).fill({ grams: 60, seconds: 7200 }),
      // One more piece was ordered after the file was made.
      madeFor: { pieces: [{ count: qty - 1 }] },
    } as unknown as OrderFile,
  });
  const orders = [order('whole', 5, 2), order('old', 2, 1), order('first plate', 8, 3, 2)];
  expect(lastPrintOf('vase', orders)).toMatchObject({
    order: { id: 'whole' },
    slice: { grams: 15, hours: 0.5 },
  });
  expect(lastPrintOf('bowl', orders)).toBe(null);
});
