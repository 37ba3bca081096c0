import { expect, test } from 'vitest';
import { habits, piecesOf } from './order_pieces.js';

const PRODUCTS = [
  { id: 'vase', name: 'Vase', model: 'vase.stl' },
  { id: 'cup', name: 'Cup', model: 'cup.stl' },
  { id: 'sign', name: 'Sign', model: 'another buyer.stl' },
  { id: 'ring', name: 'Ring', model: 'another buyer.stl' },
];

/** "2 sign < Ava, Ben": two of them, with these codes or words in the item's own text. */
function item(line: string) {
  const [, qty, name, codes = ''] = /^(\d+) ([^<]*[^< ])(?: < (.*))?$/.exec(line)!;
  const productId = PRODUCTS.find(({ id }) => id === name)?.id ?? null;
  return {
    name,
    sku: '',
    listingId: '',
    variations: codes,
    qty: +qty!,
    unit: 5,
    total: 5,
    productId,
    codes: [],
  };
}

/** "2x Eve, tag:Rex, typo": a code for each word, perhaps of another design than a sign. */
const read = (text: string) =>
  text
    .split(/, /)
    .filter((one) => one && !one.includes('Personalization'))
    .map((one) => {
      const [, times = 1, design = 'Sign', code] = /^(?:(\d)x )?(?:(\w+):)?(.+)$/.exec(one)!;
      return {
        code: code!,
        times: +times,
        asks: code!.startsWith('typo') ? null : code!,
        design,
        offered: ['Sign', design],
      };
    });

/** Vases were sold as they are before, rings with a code. */
const habitOf = habits([
  { items: [item('1 vase')], codes: [] },
  { items: [item('1 ring')], codes: ['Mia'] },
  { items: [item('1 ring'), item('1 vase')], codes: [] },
]);
const decided = (items: string[], note: string, refunded = 0) =>
  piecesOf({ items: items.map(item), note, refunded }, PRODUCTS, read, habitOf);
const shown = (items: string[], note: string) =>
  decided(items, note)
    .pieces.filter(({ count }) => count > 0)
    .map(({ code, name, count }) => `${count} ${code ?? name}`)
    .join(', ');

test.each([
  ['one piece for each of its codes', ['3 sign < 2x Ava, Ben'], '', '2 Ava, 1 Ben'],
  ['as often as the buyer writes', ['3 name'], '2x Eve, Ian', '2 Eve, 1 Ian'],
  ['the changed name only', ['1 sign < Paula'], 'Paulina', '1 Paulina'],
  ['once what the note says again', ['1 sign < Ava'], 'Ava', '1 Ava'],
  ['once what was pasted twice', ['1 name'], '2x Ava', '1 Ava'],
  ['what was sent for a damaged code', ['1 sign < typo'], 'Ava', '1 Ava'],
  ['what was sent for one in the note', ['1 name'], 'typo, Ava', '1 Ava'],
  ['nothing without the code that is damaged', ['2 sign < Ava, typo'], '', '1 Ava, 1 typo'],
  ['products as they are', ['2 vase', '1 sign'], '', '2 vase, 1 sign'],
])('an order gets %s', (_what, items, note, pieces) => {
  const { doubt, missing } = decided(items, note);
  expect(shown(items, note)).toBe(pieces);
  expect({ doubt, missing }).toEqual({});
});

test.each([
  ['a new name beside a plain item', ['1 sign < Paula', '1 cup'], 'Paulina', '1 Paulina, 1 cup'],
  ['a code pasted twice beside a plain item', ['1 gift', '1 cup'], '2x Ava', '1 Ava, 1 cup'],
  ['two codes beside a forgotten one', ['1 sign', '1 pet tag'], 'Ava, Ben', '1 Ben, 1 pet tag'],
  ['a new name beside a forgotten one', ['1 gift < Ava', '1 pet tag'], 'Eva', '1 Eva, 1 pet tag'],
  ['one of two lines without its code', ['1 sign < Ava', '1 sign'], '', '1 Ava, 1 sign'],
  ['one code for all of an item', ['3 sign < Ava'], '', '3 Ava'],
  ['what an answered mail repeats', ['2 name'], '2x Ava, 2x Ben', '1 Ava, 1 Ben'],
  ['all changed names', ['2 sign < Ava, Ben'], 'Cleo, Dan', '1 Cleo, 1 Dan'],
  ['new names for all its lines', ['1 sign < Ava', '1 sign < Ben'], 'Cleo, Dan', '1 Cleo, 1 Dan'],
  ['what was sent for a damaged code', ['1 vase', '1 sign < typo'], 'Ava', '1 vase, 1 Ava'],
  ['a new name whose code is damaged', ['1 sign < Ava'], 'typo', '1 typo'],
  ['a code for each personalized product', ['1 sign', '1 pet tag'], 'Ava, tag:Rex', '1 Ava, 1 Rex'],
  ['codes that replace the files of other buyers', ['1 sign', '1 vase'], 'Ava, vase:Ben', '1 Ava, 1 Ben'],
  [
    'each design for its own product',
    ['2 sign', '1 pet tag', '1 vase'],
    'Ava, tag:Rex',
    '2 Ava, 1 Rex, 1 vase',
  ],
  ['designs that no product names', ['2 gift', '1 thing'], 'tag:Rex, Ava, Ben', '1 Ava, 1 Ben, 1 Rex'],
  ['the code for the item without a file', ['1 vase', '1 gift'], 'Ava', '1 vase, 1 Ava'],
  ['what the note names last', ['1 sign < Ava'], 'Ava, Eva', '1 Eva'],
  ['the right one, after a wrong one', ['1 name'], 'Wrong, Right', '1 Right'],
  ['a name beside another', ['2 sign < Paula'], 'Paulina', '1 Paula, 1 Paulina'],
  ['one of two names', ['2 sign < Ava, Ben'], 'Benny', '1 Ben, 1 Benny'],
  ['codes of one design for two products', ['1 sign', '1 vase'], 'Ava, Ben', '1 Ben, 1 vase'],
  ['too few codes', ['3 name'], 'Ava, Ben', '1 Ava, 1 Ben'],
  ['too many codes for two products', ['1 gift', '1 thing'], 'Ava, Ben, Cleo', '1 Cleo, 1 Ben'],
  ['a code for one of two vases', ['1 vase', '1 vase'], 'Ava', '1 vase, 1 vase'],
  ['the first name again, after another one', ['1 sign < Ava'], 'Eva, Ava', '1 Ava'],
  ['one of its names said again', ['2 sign < Ava, Ben'], 'Ava', '1 Ben, 1 Ava'],
  ['a code for what was always printed as it is', ['1 vase'], 'Ava', '1 vase'],
  ['a piece that always came with a code', ['1 ring'], '', '1 ring'],
  ['words that no code stands for', ['1 vase < Personalization:Ava'], '', '1 vase'],
  ['another design than was ordered', ['1 sign'], 'tag:Ava', '1 Ava'],
])('asks about %s, with what is likely', (_what, items, note, pieces) => {
  expect(decided(items, note).doubt).toBeTruthy();
  expect(shown(items, note)).toBe(pieces);
});

test('an order whose code was forgotten does not make its product a plain one', () => {
  const forgotten = { items: [item('1 ring')], codes: [] };
  const among = [{ ...item('1 ring'), codes: ['Mia'] }, item('1 vase')];
  for (const items of [[item('1 ring')], among])
    expect(['ring', 'vase'].map(habits([{ items, codes: ['Mia'] }, forgotten]))).toEqual(['code', null]);
});

test('one code for two products without a file makes neither', () => {
  expect(decided(['1 gift', '1 thing'], 'Ava')).toMatchObject({ pieces: [], missing: expect.any(String) });
});

test('part of the money went back: which of several pieces is still wanted is asked', () => {
  expect(decided(['2 vase'], '', 5).doubt).toBeTruthy();
  expect(decided(['1 vase'], '', 5).doubt).toBeUndefined();
});
