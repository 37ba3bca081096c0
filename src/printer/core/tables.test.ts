import { expect, test } from 'vitest';
import { checkPreset } from './tables.js';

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
