import { expect, test } from 'vitest';
import type { Product, ShopOrder, Spool } from './book.js';
import { isOutdated, madeForPieces } from './made_for.js';
import type { OrderItem } from './orders.js';

const recipe = (spool: string) => ({ colors: [{ spool, grams: 9 }] });
const product = (id: string, model: string | null, spool = 'pla') =>
  ({ id, model, recipe: recipe(spool) }) as Product;
const BOOK = {
  products: [
    product('vase', '/home/a/Models/vase/model.stl'),
    product('cup', '/home/a/Models/cup/model.stl'),
    product('sign', null),
  ],
  spools: ['PLA', 'PETG'].map((material) => ({ id: material.toLowerCase(), material, grams: 1 })) as Spool[],
};
const item = (name: string, more: Partial<OrderItem> = {}) =>
  ({ name, qty: 2, productId: name, variations: '', codes: [], ...more }) as OrderItem;
const CODE = 'QX1-TYE5-0-Eva-CE';

/** Two vases, and two signs with a name. */
const ORDER = { items: [item('vase'), item('sign', { variations: CODE })], note: 'Thank you!', refunded: 0 };
const PIECES = [
  { name: 'vase', productId: 'vase', code: null, design: null, count: 2 },
  { name: 'sign', productId: 'sign', code: CODE, design: 'Sign', count: 2 },
];
const plate = (state: 'todo' | 'printing') => ({ state, material: 'PLA' });
const FILE = {
  madeFor: madeForPieces(ORDER, PIECES, BOOK.products),
  plates: [plate('todo')],
} as ShopOrder['file'];
const [vase, sign] = ORDER.items as [OrderItem, OrderItem];
const changed = (order: Partial<ShopOrder>, book = BOOK) =>
  isOutdated({ id: 'or1', ...ORDER, status: 'file', file: FILE, ...order }, book);

test.each<[string, Partial<ShopOrder>, typeof BOOK?]>([
  ['another name in an item', { items: [vase, { ...sign, variations: CODE.replace('Eva', 'Ava') }] }],
  ['a name in the note', { note: CODE }],
  ['another number of pieces', { items: [{ ...vase, qty: 3 }, sign] }],
  ['a canceled piece', { items: [{ ...vase, canceled: 1 }, sign] }],
  ['a refund that may be for a canceled piece', { refunded: 5 }],
  ['another product', { items: [{ ...vase, productId: 'cup' }, sign] }],
  ['another 3D file', {}, { ...BOOK, products: [product('vase', '/x/other/model.stl')] }],
  ['another filament', {}, { ...BOOK, products: [product('vase', null, 'petg')] }],
  [
    'a name in the note while a sent order is made again',
    { note: CODE, status: 'shipped', file: { ...FILE!, again: true } },
  ],
])('%s outdates the file', (_what, order, book) => {
  expect(changed(order, book)).toBe(true);
});

test.each<[string, Partial<ShopOrder>, typeof BOOK?]>([
  ['a name in the note of a sent order', { note: CODE, status: 'shipped' }],
  ['more words in the note', { note: 'Thank you! And 2 hugs' }],
  ['another product for an item that was made from a code', { items: [vase, { ...sign, productId: 'cup' }] }],
  ['a product that was removed', { items: [{ ...vase, productId: null }, sign] }, { ...BOOK, products: [] }],
  [
    'the same file in another place, as on a second computer',
    {},
    { ...BOOK, products: [product('vase', 'D:\\Models\\vase\\model.stl')] },
  ],
  [
    'another filament once all plates are on a printer',
    { file: { ...FILE!, plates: [plate('printing')] } as ShopOrder['file'] },
    { ...BOOK, products: [product('vase', null, 'petg')] },
  ],
])('%s does not outdate the file', (_what, order, book) => {
  expect(changed(order, book)).toBe(false);
});
