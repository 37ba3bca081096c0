import { beforeAll, expect, it } from 'vitest';
import { readFonts } from '../../back/fonts.js';
import { faultsOf, misfits, templates } from '../../fixtures/faults.js';
import type { Values } from '../catalog.js';
import { render } from '../render.js';
import { setFontBytes } from '../text.js';

beforeAll(() => setFontBytes(readFonts()));

/** Texts that are hard to place: tall, short or with long descenders. */
it.each<[string, Record<string, string>]>([
  ['key-heart-name', { name: 'Mom' }],
  ['key-heart-name', { name: 'Jayden' }],
  ['val-heart-two-names', { a: 'Mia', b: 'Peggy', font: 'pacifico' }],
  ['val-heart-gift-tag', { to: 'Max' }],
  ['val-linked-hearts', { a: 'A', b: 'W' }],
  ['pet-bone-tag', { name: 'Peggy' }],
  ['pet-dog-mom', { line1: 'Happy', line2: 'Enjoy' }],
  ['ear-teardrop-cutout', {}],
  ['xmas-round-gift-tag', { top: 'Happy', name: 'Max', font: 'pacifico' }],
  ['xmas-nice-list-ornament', { top: 'Zoë' }],
  ['bday-first-birthday-topper', { font: 'bebas' }],
  ['xmas-bell-name', { name: 'Peggy', font: 'pacifico' }],
  ['school-pencil-name', { name: 'Ms. Rivera' }],
  ['mom-kids-names', { words: 'Nana' }],
  ['dad-papa-name', { kids: 'Lily, Åsa' }],
  ['mom-mama-heart', { words: 'Mommy', font: 'luckiest-guy' }],
  ['decal-water-tracker', { words: 'Enjoy' }],
  ['home-room-label', { line1: 'Happy', line2: 'Enjoy' }],
  ['home-wash-hands', { line1: 'Love', line2: 'Thank you', font: 'pacifico' }],
  ['wed-table-number', { word: 'Mommy', font: 'pacifico' }],
  ['wed-place-card', { name: 'Olivia Carter' }],
  ['fall-place-card', { name: 'Max', font: 'luckiest-guy' }],
  ['key-initial-circle', { initial: 'Q', name: 'Jacqueline' }],
  ['wed-mr-mrs-chair-signs', { a: 'Peggy', b: 'Mia' }],
  ['xmas-ornament-decal', { flake: '3' }],
  ['val-heart-of-hearts', { name: 'Q' }],
])('%s with %j is cut as it was drawn', (id, values) => {
  const template = templates.find((one) => one.id === id)!;
  expect(faultsOf(template, values)).toEqual([]);
});

it('all templates hold together with their default words', () => {
  const faults = templates.map((template) => [template.id, misfits(template, {})]);
  expect(faults.filter(([, found]) => found!.length > 0)).toEqual([]);
});

it.each([1, 2, 9])('%d candles are separate, and all are on the cake', (candles) => {
  const cake = templates.find(({ id }) => id === 'bday-cake-name')!;
  expect(misfits(cake, { candles })).toEqual([]);
  const count = render('bday-cake-name', { candles }).layers.map(({ rings }) => rings.length);
  expect(count.slice(2, 4)).toEqual([candles, candles]);
});

it('names in a list have the same font size, and an apostrophe on a banner stays small', () => {
  const heights = (id: string, values: Values, layer: string): number[] =>
    render(id, values)
      .layers.find(({ name }) => name === layer)!
      .rings.filter(({ hole }) => !hole)
      .map(({ pts }) => pts.map(([, y]) => y))
      .map((ys) => Math.max(...ys) - Math.min(...ys));
  const [apostrophe, ...letters] = heights('bday-letter-banner', { words: "IT'S" }, 'Letters').sort(
    (a, b) => a - b,
  );
  expect(apostrophe).toBeLessThan(0.5 * letters[0]!);
  const list = heights(
    'mono-family-names-list',
    { list: 'I, IIIIIIIIIIIIIIIIIII', top: 'I', font: 'bebas' },
    'Words',
  );
  expect(new Set(list.map((h) => h.toFixed(1))).size).toBe(2);
});

it('letters on a banner have the same baseline and font size', () => {
  const [, letters] = render('bday-letter-banner', { words: 'MÉM', font: 'montserrat' }).layers;
  const boxes = letters!.rings.filter(({ hole }) => !hole).map(({ pts }) => pts.map(([, y]) => y));
  const feet = boxes.map((ys) => Math.max(...ys)).sort((a, b) => b - a);
  expect(feet[0]! - feet[2]!).toBeLessThan(0.5);
});
