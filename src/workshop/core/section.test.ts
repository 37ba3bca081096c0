import { expect, test } from 'vitest';
import type { Vec } from '../../editor/core/contract.js';
import { box } from '../fixtures/box.js';
import { fitOn, isKitTooLarge } from './fit.js';
import { sectionOf, printedObjects } from './section.js';

test('a cut shows its line on the surface and how large both pieces get', () => {
  const { lines, low, high } = sectionOf([box('a', [5, 0, 0], [20, 10, 30])], {
    at: [0, 0, 12],
    normal: [0, 0, 1],
  });
  expect(low).toEqual({ low: [5, 0, 0], high: [25, 10, 12] });
  expect(high).toEqual({ low: [5, 0, 12], high: [25, 10, 30] });
  let length = 0;
  for (let i = 0; i < lines.length; i += 6)
    length += Math.hypot(...[0, 1, 2].map((k) => lines[i + k] - lines[i + 3 + k]));
  expect(length).toBeCloseTo(60);
});

test('parts that touch are printed as one object, except for cut pieces and hole blocks', () => {
  const parts = [
    box('roof', [0, 0, 30], [10, 10, 5]),
    box('tower', [0, 0, 0], [10, 10, 30]),
    box('hole', [0, 0, 0], [5, 5, 5], { kind: 'hole' }),
    box('far', [50, 0, 0], [10, 10, 10]),
    box('half 1', [80, 0, 0], [10, 10, 10], { piece: true }),
    box('half 2', [80, 0, 10], [10, 10, 10], { piece: true }),
  ];
  expect(printedObjects(parts).map((object) => object.map(({ id }) => id))).toEqual([
    ['tower', 'roof'],
    ['far'],
    ['half 1'],
    ['half 2'],
  ]);
});

test.each<[string, Vec, Vec, object]>([
  ['44 mm too tall', [215, 172, 300], [256, 256, 256], { pieces: 2, over: { side: 2, mm: 44 } }],
  ['fits when it is turned', [200, 240, 20], [250, 210, 220], { pieces: 1 }],
  ['pegs take room too', [510, 10, 10], [256, 256, 256], { pieces: 3 }],
])('%s', (_what, size, bed, fit) => {
  expect(fitOn(bed, [{ low: [0, 0, 0], high: size }])).toMatchObject(fit);
});

test.each<[string, boolean, Vec[]]>([
  [
    'a pot and its saucer have to be printed one after the other',
    true,
    [
      [111, 111, 95],
      [121, 121, 14],
    ],
  ],
  [
    'pieces that only lie too far apart can be printed together',
    false,
    [
      [111, 90, 95],
      [121, 90, 14],
    ],
  ],
  [
    'a piece that is larger than the plate has to be cut',
    false,
    [
      [111, 111, 95],
      [230, 60, 14],
    ],
  ],
])('%s', (_what, apart, sizes) => {
  const pieces = sizes.map(([wide, deep, high], i) => ({
    low: [300 * i, 0, 0] as Vec,
    high: [300 * i + wide, deep, high] as Vec,
  }));
  expect(
    isKitTooLarge([220, 220, 250], { box: { low: [0, 0, 0], high: [500, 121, 95] }, pieces: () => pieces }),
  ).toBe(apart);
});
