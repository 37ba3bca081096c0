import { expect, test } from 'vitest';
import { checkPreset, likeliest } from './tables.js';

const PLAIN = {
  printer: 'generic',
  material: 'pla',
  quality: 'normal',
  supports: 'off',
  strength: 'normal',
  brim: false,
};

test.each([
  [null, {}],
  [42, {}],
  ['mk4', {}],
  [{ printer: 'toString', material: ['abs'], brim: 'true', extra: 1 }, {}],
  [{ printer: 'constructor', material: 'abs', quality: 'best', brim: 1 }, { material: 'abs' }],
  [
    { printer: 'bambu_a1', strength: 'strong', brim: true },
    { printer: 'bambu_a1', strength: 'strong', brim: true },
  ],
])('a saved preset of %j is read safely, and the usual choices fill its gaps', (given, fresh) => {
  expect(checkPreset(given)).toEqual({ ...PLAIN, ...fresh });
});

test.each([
  ['mini', 'bambu orca prusa', 'prusa'],
  ['ender3', 'bambu orca prusa', 'orca'],
  ['ender3', 'bambu', 'bambu'],
  ['bambu_a1', 'orca prusa', 'orca'],
  ['', 'bambu prusa', 'bambu'],
])('for a printer "%s" and the slicers "%s", the first one offered is "%s"', (printer, found, first) => {
  const names = { bambu: 'Bambu Studio', orca: 'OrcaSlicer', prusa: 'PrusaSlicer' };
  const slicers = found.split(' ').map((id) => ({ id, name: names[id as keyof typeof names] }));
  expect(likeliest(slicers, printer).id).toBe(first);
});
