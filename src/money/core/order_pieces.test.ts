import { expect, test } from 'vitest';
import type { StandingCode } from '../../personalize/core/order_row.js';
import { learnPastPieces, type PastPiecesOf } from './past_pieces.js';
import { madeForPieces } from './made_for.js';
import { piecesOf, wantedPieces } from './order_pieces.js';

const PRODUCTS = [
  { id: 'vase', name: 'Vase', model: 'vase.stl' },
  { id: 'cup', name: 'Cup', model: 'cup.stl' },
  { id: 'sign', name: 'Sign', model: 'another buyer.stl' },
  { id: 'ring', name: 'Ring', model: 'another buyer.stl' },
];

/** Reads "2 sign < Ava, Ben": two signs, with these codes or words in the item's own text. */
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

/** Reads "2x Eve, tag:Rex, typo": one code for each word. The design is a sign, unless the word names another. */
function read(text: string) {
  const codes = new Map<string, StandingCode>();
  for (const one of text.split(/, /).filter((part) => part && !/Personali|Engraving/.test(part))) {
    const [, times = 1, code, design = 'Sign'] = /^(?:(\d)x )?((?:(\w+):)?.+)$/.exec(one)!;
    const known = codes.get(code!)?.times ?? 0;
    const asks = code!.startsWith('typo') ? null : code!;
    codes.set(code!, { code: code!, times: known + Number(times), asks, design, instead: false });
  }
  return [...codes.values()];
}

/** An earlier order. Vases were made from their own 3D file, and signs and rings from a code for a sign. */
const made = (line: string, design: string | null) => {
  const items = [item(`1 ${line}`)];
  const { name } = items[0]!;
  const piece = { name, productId: items[0]!.productId, design, code: design && 'Mia', count: 1 };
  return { items, file: { madeFor: madeForPieces({ items, note: '' }, [piece], PRODUCTS) } };
};
const ORDERS = [
  made('vase', null),
  made('vase < Personalization:none', null),
  made('sign', 'Sign'),
  made('ring', 'Sign'),
  made('name', 'Sign'),
];
const PAST = learnPastPieces(ORDERS, true);
const decided = (items: string[], note: string, refunded = 0) =>
  piecesOf({ items: items.map(item), note, refunded }, PRODUCTS, read, PAST);
const shown = (items: string[], note: string) =>
  decided(items, note)
    .pieces.filter(({ count }) => count > 0)
    .map(({ code, name, count }) => `${count} ${code ?? name}`)
    .join(', ');

test.each([
  ['one piece for each of its codes', ['2 sign < Ava, Ben'], '', '1 Ava, 1 Ben'],
  ['as many pieces as the buyer writes next to the code', ['2 name'], '2x Eve', '2 Eve'],
  ['the code that came later for one of two items', ['1 sign < Ava', '1 sign'], 'Ben', '1 Ava, 1 Ben'],
  ['one piece for a code that the note repeats', ['1 sign < Ava'], 'Ava', '1 Ava'],
  [
    'one piece for each code if all codes were pasted twice',
    ['2 name'],
    'Ava, Ben, Ava, Ben',
    '1 Ava, 1 Ben',
  ],
  ['the code that was sent again after a damaged one', ['1 sign < typo'], 'Ava', '1 Ava'],
  ['the same if the damaged one was in the note', ['1 name'], 'typo, Ava', '1 Ava'],
  ['a piece for a damaged code, too', ['2 sign < Ava, typo'], '', '1 Ava, 1 typo'],
  ['a plain product whose buyer typed a dash', ['1 vase < Personalization:-'], '', '1 vase'],
  ['a plain product with words that changed nothing before', ['1 vase < Personalization:None'], '', '1 vase'],
  ['a plain product beside a code for another one', ['2 vase', '1 sign'], 'Ava', '2 vase, 1 Ava'],
])('an order gets %s', (_what, items, note, pieces) => {
  expect(shown(items, note)).toBe(pieces);
  expect(decided(items, note).doubt).toBeUndefined();
});

test.each([
  ['a changed name', ['1 sign < Paula'], 'Paulina', '1 Paulina'],
  ['a changed name that the note quotes, too', ['1 sign < Ava'], 'Eva, Ava', '1 Eva'],
  ['one code for all', ['3 sign < Ava'], '', '3 Ava'],
  ['two codes of which the note repeats one', ['2 sign < Ava, Ben'], 'Ava', '1 Ava, 1 Ben'],
  ['one of two lines without its code', ['1 sign < Ava', '1 sign'], '', '1 Ava, 1 sign'],
  [
    'a line without its code while the note repeats the other code',
    ['1 sign < Ava', '1 sign'],
    'Ava',
    '1 Ava, 1 sign',
  ],
  [
    'a line without its code while a damaged code was sent again',
    ['1 sign < typo', '1 sign < Ava', '1 sign'],
    'Ava, Ben',
    '1 Ben, 1 sign, 1 Ava',
  ],
  ['a set, with several names for one piece', ['1 sign < Ava, Ben'], '', '1 Ava, 1 Ben'],
  ['a code with "2x" for two lines', ['1 sign', '1 sign'], '2x Ava', '2 Ava'],
  ['a code for two products', ['1 sign', '1 ring'], 'Ava', '1 Ava, 1 ring'],
  ['a code of another order', ['1 vase'], 'Ava', '1 vase'],
  ['a code of another order beside the right one', ['1 sign < Ava'], 'tag:Rex', '1 Ava'],
  ['another design than was ordered', ['1 sign < tag:Rex'], '', '1 tag:Rex'],
  ['a new design for what always has a code', ['1 vase', '1 sign'], 'tag:Rex', '1 vase, 1 tag:Rex'],
  ['a forgotten code', ['1 ring'], '', '1 ring'],
  ['the first order of a product', ['1 cup'], '', '1 cup'],
  ['words that no code stands for', ['1 vase < Personalization:Ava'], '', '1 vase'],
  ['words in another language', ['1 vase < Farbe:Blau,Personalisierung:Ava'], '', '1 vase'],
  ['what is to be engraved', ['1 vase < Size:7,Engraving:Forever'], '', '1 vase'],
])('the seller is asked about %s, and gets the likely pieces', (_what, items, note, pieces) => {
  expect(decided(items, note).doubt).toBeTruthy();
  expect(shown(items, note)).toBe(pieces);
});

test('several products that are made for the first time cause one question', () => {
  const items = ['1 cup', '2 mug', '1 sign'].map(item);
  const products = [...PRODUCTS, { id: 'mug', name: 'Mug', model: 'mug.stl' }];
  items[1]!.productId = 'mug';
  const { doubt = '' } = piecesOf({ items, note: '' }, products, read, PAST);
  expect(doubt.match(/you won't be asked again/g)).toHaveLength(1);
  expect(doubt).toContain('"cup" and "mug"');
  expect(doubt).toContain('no code for "sign"');
});

test('an answer about a product counts for the next order, whatever else was bought with it', () => {
  const items = [item('1 name'), item('1 vase')];
  const order = (past: PastPiecesOf) => piecesOf({ items, note: 'tag:Rex' }, PRODUCTS, read, past);
  const first = order(learnPastPieces([made('vase', null)], true));
  expect(first.doubt).toContain('"name" is made for the first time');
  const file = { madeFor: madeForPieces({ items, note: '' }, first.pieces, PRODUCTS) };
  expect(order(learnPastPieces([{ items, file }], true)).doubt).toBeUndefined();
});

test('a long text is quoted completely, so that the seller can copy it', () => {
  const { doubt } = decided([`1 sign < Personalization:${'All you need is '.repeat(20)}love`], '');
  expect(doubt).toContain('is love". If that changes a piece');
});

/** The order after its vase got another print file. */
const again = (order: ReturnType<typeof made>, one: { made: number; sent: number }) => ({
  ...order,
  file: { ...order.file, earlier: [{ id: 'pl', pieces: { vase: one } }] },
});

test('reprinting one piece of a set doesn’t change how many pieces are in the set', () => {
  const order = made('vase < Set of 4', null);
  // The other pieces of the set were sent, or are still in the shop.
  for (const sent of [4, 0]) {
    const past = learnPastPieces([again(order, { made: 4, sent })], true);
    const { pieces } = piecesOf({ ...order, note: '' }, PRODUCTS, () => [], past);
    expect(pieces).toMatchObject([{ count: 4 }]);
  }
});

test('only an order’s first print file tells how many pieces an item is', () => {
  const doubtAfter = (pieces: number, order = made('vase', null)) => {
    const past = learnPastPieces([again(order, { made: pieces, sent: 0 })], true);
    return piecesOf({ ...order, note: '' }, PRODUCTS, () => [], past).doubt;
  };
  // One vase was made before. The new file may be for a market.
  expect(doubtAfter(1)).toContain('first time');
  // Together with this file, four pieces were made. So it may be one set, of which the first file printed only three.
  expect(doubtAfter(3, made('vase < Size:3 inch,Quantity:Set of 4', null))).toContain('first time');
});

test.each([true, false])(
  '"Rose" is a flower where "Lily" was sold, and a filament elsewhere (offers: %s)',
  (isOffering) => {
    const doubt = (sold: string, chosen: string) => {
      const past = learnPastPieces([made(`vase < ${sold}`, null)], isOffering, ['Rose', 'Cosmic swirl']);
      const items = [item(`1 vase < ${chosen}`)];
      return piecesOf({ items, note: '' }, PRODUCTS, () => [], past).doubt;
    };
    expect(doubt('Flower:Lily', 'Flower:Rose')).toContain('first time');
    expect(doubt('Lily', 'Rose')).toContain('first time');
    expect(doubt('Size:Large,Filament:Cosmic swirl', 'Size:Large,Filament:Rose')).toBeUndefined();
  },
);

test('designs of two offers are different, even if they have the same name', () => {
  const sold = (name: string, offer: string) => {
    const order = { items: [item(`1 ${name}`)], note: '' };
    const piece = { name, productId: order.items[0]!.productId, design: 'Sign', count: 1 };
    const pieces = [{ ...piece, code: `QX1-${offer}-0-Mia-CE` }];
    return { ...order, file: { madeFor: madeForPieces(order, pieces, PRODUCTS) } };
  };
  const past = learnPastPieces([sold('sign', 'AAAA'), sold('ring', 'BBBB')], true);
  const doubt = (offer: string) =>
    piecesOf({ items: [item(`1 sign < QX1-${offer}-0-Leo-CE`)], note: '' }, PRODUCTS, read, past).doubt;
  expect(['AAAA', 'BBBB', 'CCCC'].map((offer) => Boolean(doubt(offer)))).toEqual([false, true, false]);
});

test('for a product that is sold with and without a name, the seller can say that no code means no name', () => {
  const past = learnPastPieces([made('vase', null), made('vase', 'Sign')], true);
  const order = (note: string, nameOptional: boolean, words = '') =>
    piecesOf({ items: [item(`1 vase < ${words}`)], note }, [{ ...PRODUCTS[0]!, nameOptional }], read, past);
  expect(order('', false)).toMatchObject({ doubt: expect.any(String), optional: [{ id: 'vase' }] });
  expect(order('', true)).toEqual({ pieces: [expect.objectContaining({ code: null, count: 1 })] });
  expect(order('Greta, please', true).doubt).toBeTruthy();
  expect(order('', true, 'Personalization:Greta').doubt).toBeTruthy();
});

test.each([
  [['1 vase', '1 name'], '1 vase, 1 Ava'],
  [['1 vase', '1 mug < Kim'], '1 vase, 1 Ava'],
  [['1 vase'], '1 Ava'],
])(
  'in the first order of a new shop, %j, a code is assigned to the item that is made from codes: %s',
  (items, pieces) => {
    const order = { items: items.map(item), note: 'Ava' };
    const { pieces: made } = piecesOf(order, PRODUCTS, read, learnPastPieces([], true));
    const wanted = made.filter(({ count }) => count > 0);
    expect(wanted.map(({ code, name, count }) => `${count} ${code ?? name}`).join(', ')).toBe(pieces);
  },
);

test('canceled pieces are not made, and the seller is asked about their codes', () => {
  const items = [item('1 vase'), { ...item('2 sign'), canceled: 2 }];
  const order = (note: string) => piecesOf({ items, note }, PRODUCTS, read, PAST);
  expect(order('')).toEqual({ pieces: [expect.objectContaining({ name: 'vase', count: 1 })] });
  expect(order('Ava').doubt).toBeTruthy();
  const paid = items.map((one) => ({ ...one, total: 20 }));
  const refund = (refunded: number) => piecesOf({ items: paid, note: '', refunded }, PRODUCTS, read, PAST);
  expect([refund(20).doubt, refund(32).doubt]).toEqual([undefined, expect.any(String)]);
});

test('items with another choice are made as such items were the last time', () => {
  const order = (qty: number) => ({
    items: [{ ...item(`${qty} vase`), variations: 'Quantity:Set of 4' }],
    note: '',
  });
  const made = (past: PastPiecesOf) => piecesOf(order(2), PRODUCTS, () => [], past);
  expect(made(PAST).doubt).toContain('"vase" with "Set of 4"');
  const piece = { name: 'vase', productId: 'vase', design: null, code: null, count: 4 };
  const file = { madeFor: madeForPieces(order(1), [piece], PRODUCTS) };
  const past = learnPastPieces([...ORDERS, { ...order(1), file }], true);
  expect(made(past)).toEqual({ pieces: [{ ...piece, count: 8 }] });
  // There is a code for one of the two signs.
  const open = [order(2), { items: [item('2 sign < Ava'), item('1 vase')], note: '' }];
  const readSigns = (text: string) => (text.includes('Set') ? [] : read(text));
  expect([...wantedPieces(open, (one) => piecesOf(one, PRODUCTS, readSigns, past))]).toEqual([
    ['vase', 9],
    ['sign', 2],
  ]);
});

test('the seller is asked about words that may change a piece, but not about small talk', () => {
  const code = 'QX1-TYE5-0-Leo-CE';
  const readOne = (text: string) => (text.includes(code) ? read(code) : []);
  const doubt = (words: string, note: string) =>
    piecesOf(
      { items: [{ ...item('1 sign'), variations: `Personalization:${words}` }], note },
      PRODUCTS,
      readOne,
      PAST,
    ).doubt;
  expect(
    doubt(`Hi! My code is ${code}, thx`, "Leo: it's a gift. Please deliver before Friday!"),
  ).toBeUndefined();
  expect(doubt(`${code} oops its Theo not Leo`, '')).toContain('oops its Theo not Leo');
  expect(doubt(code, 'Thanks! In blue please')).toContain('In blue please');
});

test("a seller without offers is only asked about products that are made by hand to a buyer's words", () => {
  const plain = learnPastPieces([], false);
  const doubt = (name: string) =>
    piecesOf({ items: [{ ...item('1 cup'), name }], note: '' }, PRODUCTS, read, plain).doubt;
  expect(doubt('Cup')).toBeUndefined();
  expect(doubt('Custom cup')).toBeTruthy();
});

test('after a partial refund, the seller is asked which pieces are still wanted', () => {
  expect(decided(['2 vase'], '', 5).doubt).toBeTruthy();
  expect(decided(['1 vase'], '', 5).doubt).toBeTruthy();
  expect(decided(['1 vase'], '', 1).doubt).toBeUndefined();
});
