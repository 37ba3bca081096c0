import { expect, test } from 'vitest';
import { costTag, money } from './money.js';

test.each([
  [0.0004, '1¢'],
  [0.126, '13¢'],
  [0.997, '$1.00'],
  [12.5, '$12.50'],
])('an estimate of %f dollars reads %s', (dollars, text) => {
  expect(money(dollars)).toBe(text);
});

test.each([
  [0, ''],
  [-1, ''],
  ['a lot', ''],
  [undefined, ''],
  [0.004, 'under 1¢'],
  [0.04, '≈ $0.04'],
])('work that cost %s reads "%s"', (cost, text) => {
  expect(costTag(cost)).toBe(text);
});
