import { expect, test } from 'vitest';
import { withNotesCodes } from './whose_codes.js';

const item = (name: string, ...codes: string[]) => ({
  name,
  sku: '',
  listingId: '',
  variations: '',
  qty: 1,
  unit: 5,
  total: 5,
  productId: null,
  codes,
});

test.each([
  ['the only item', [item('sign')], ['ava'], [['ava']], []],
  ['the item that has no file', [item('vase'), item('sign')], ['ava'], [[], ['ava']], []],
  ['a code with a typo', [item('vase'), item('sign', 'typo')], ['typo', 'ava'], [[], ['ava']], []],
  ['two that could be meant', [item('sign'), item('tag')], ['ava'], [[], []], ['ava']],
  ['an order of products', [item('vase'), item('vase')], ['ava'], [[], []], ['ava']],
  ['a typo in the note too', [item('sign', 'typo')], ['typo', 'typo 2'], [['typo', 'typo 2']], []],
])("the note's code belongs to %s", (_whose, items, codes, theirs, left) => {
  const sorted = withNotesCodes(
    { items, codes },
    (code) => !code.startsWith('typo'),
    ({ name }) => name === 'vase',
  );
  expect(sorted.items.map((one) => one.codes)).toEqual(theirs);
  expect(sorted.left).toEqual(left);
});
