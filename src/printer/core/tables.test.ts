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
])('what was last chosen to print with is read safely: %j', (given, fresh) => {
  expect(checkPreset(given)).toEqual({ ...PLAIN, ...fresh });
});

test.each([
  ['mini', 'bambu orca prusa', 'prusa'],
  ['ender3', 'bambu orca prusa', 'orca'],
  ['ender3', 'bambu', 'bambu'],
  ['bambu_a1', 'orca prusa', 'orca'],
  ['', 'bambu prusa', 'bambu'],
])('the owner of a %s is first offered, of %s, %s', (printer, found, first) => {
  const names = { bambu: 'Bambu Studio', orca: 'OrcaSlicer', prusa: 'PrusaSlicer' };
  const slicers = found.split(' ').map((id) => ({ id, name: names[id as keyof typeof names] }));
  expect(likeliest(slicers, printer).id).toBe(first);
});
