import { expect, test } from 'vitest';
import { MATERIALS, named } from '../../printer/core/tables.js';
import { filamentFor } from './plates.js';

test.each([
  ['PLA', 'pla'],
  ['ASA', 'abs'],
  // The material of a plate that was sliced.
  ['ABS / ASA', 'abs'],
  ['TPU', undefined],
])('a plate of %s is sliced for %s', (material, filament) => {
  expect(filamentFor(material, named(MATERIALS))).toBe(filament);
});
