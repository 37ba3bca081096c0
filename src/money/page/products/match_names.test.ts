import { expect, test } from 'vitest';
import { matchNames } from './match_names.js';

test('a name that contains a comma stays whole while other names are added or removed', () => {
  const known = ['Desk Tidy, hexagon', 'TID-1'];
  expect(matchNames('Desk Tidy, hexagon, TID-1, TID-2', known)).toEqual([...known, 'TID-2']);
  expect(matchNames('TID-1 ,', known)).toEqual(['TID-1']);
});
