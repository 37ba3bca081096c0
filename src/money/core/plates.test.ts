import { expect, test } from 'vitest';
import { MATERIALS, named } from '../../printer/core/tables.js';
import { filamentFor, withColors } from './plates.js';

test.each([
  ['PLA', 'pla'],
  ['ASA', 'abs'],
  // The material of a plate that was sliced.
  ['ABS / ASA', 'abs'],
  ['TPU', undefined],
])('a plate of %s is sliced for %s', (material, filament) => {
  expect(filamentFor(material, named(MATERIALS))).toBe(filament);
});

test.each([
  ['teal, teal', 3, ['3 #0f766e']],
  ['teal, gold', 3, ['1 #0f766e', '2 #d4a63a']],
  // One of them is printed again. It isn't known which.
  ['teal, gold', 1, ['1 undefined']],
  ['teal + gold', 1, ['1 undefined']],
  // The item was linked to another product meanwhile.
  ['', 1, ['1 undefined']],
])('of items that take %j, %j pieces are printed in their colors', (filament, count, found) => {
  const spools = filament ? filament.split(', ').map((ids) => ids.split(' + ')) : [];
  const items = spools.map((_, i) => ({ productId: 'vase', qty: i + 1 }));
  const stock = Object.entries({ teal: '#0f766e', gold: '#d4a63a' }).map(([id, hex]) => ({ id, hex }));
  const piece = { code: null, productId: 'vase', count };
  const colored = withColors([piece], { items, spools } as never, stock as never);
  expect(colored.map((one) => `${one.count} ${one.color}`)).toEqual(found);
});
