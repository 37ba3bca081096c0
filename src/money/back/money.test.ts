import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { dayKey } from '../../base/core/dates.js';
import { offerPhones } from '../../phone/back/offer.js';
import { notePieces } from '../../models/back/api.js';
import { offerCodes } from '../../personalize/back/api.js';
import { checkOffer, encodeCode, type BuyerChoice, type PageDesign } from '../../personalize/core/pcodec.js';
import type { OrderView } from '../core/channels.js';
import { isOutdated, madeForPieces, materialsOf } from '../core/made_for.js';
import { namesForNewProduct } from '../core/match.js';
import { r2 } from '../core/moneycalc.js';
import { PRINTED, STEPS, type OrderStatus } from '../core/orders.js';
import { good, openShop } from '../fixtures/open_shop.js';
import { cell, toCSV } from './accountant.js';
import { myShop } from './api.js';

let shop: ReturnType<typeof openShop>;
let spool: string;
let magnet: string;
let vase: string;

/** A spool of 1000 g, 10 magnets, and a vase that takes 30.25 g and half a magnet. */
beforeEach(async () => {
  shop = openShop();
  const { calls } = shop;
  const filament = { material: 'PLA', color: 'Teal', grams: 1000, costPerKg: 20, lowAt: 900 } as const;
  spool = good(await calls.stock_save('spools', filament)).item.id;
  magnet = good(await calls.stock_save('parts', { name: 'Magnet', qty: 10, unitCost: 0.1, lowAt: 0 })).item
    .id;
  const recipe = { colors: [{ spool, grams: 30.25 }], parts: [{ id: magnet, qty: 0.5 }], hours: 2 };
  vase = good(await calls.product_save({ name: 'Vase', price: 25, recipe })).product.id;
});
afterEach(() => offerPhones(null));

const order = async (qty = 1) =>
  good(await shop.calls.order_save({ items: [{ name: 'vase!', qty, total: 25 * qty }] })).order;
const stock = async () => {
  const { spools, parts } = good(await shop.calls.state());
  return { grams: spools[0]!.grams, magnets: parts[0]!.qty };
};
const move = async (id: string, step: Parameters<typeof shop.calls.order_status>[1]) =>
  good(await shop.calls.order_status(id, step));

/** Sets the grams left on the roll, which cost $25 a kilo. */
const stockLeft = async (grams: number) =>
  good(await shop.calls.stock_save('spools', { id: spool, grams, costPerKg: 25 }));

test('finishing an order takes its stock once, whichever steps it goes through, and going back returns the stock', async () => {
  const { id } = await order(3);
  await move(id, 'done');
  expect(await stock()).toEqual({ grams: 909.25, magnets: 8.5 });
  await move(id, 'packed');
  await move(id, 'shipped');
  expect(await stock()).toEqual({ grams: 909.25, magnets: 8.5 });
  await move(id, 'cancelled');
  expect(await stock()).toEqual({ grams: 1000, magnets: 10 });
  await move(id, 'packed');
  good(await shop.calls.order_remove(id));
  expect(await stock()).toEqual({ grams: 1000, magnets: 10 });
});

test('changing the quantity of a finished order changes the stock that it took', async () => {
  const { id, items } = await order(3);
  await move(id, 'done');
  good(await shop.calls.order_save({ id, items: [{ ...items[0]!, qty: 1 }] }));
  expect(await stock()).toEqual({ grams: 969.75, magnets: 9.5 });
  good(await shop.calls.order_save({ id, note: 'Gift' }));
  await move(id, 'new');
  expect(await stock()).toEqual({ grams: 1000, magnets: 10 });
});

test.each([
  ['Size:Small,Primary color:Black', 'Matte black 2'],
  ['Primary color:Red', 'Teal'],
  ['Color:Black', 'Matte black 2'],
  ['Size:Black', 'Teal'],
  ['Color:Coral', 'Silk coral'],
  ['Color:Coral with black letters', 'Silk coral'],
  ['Color:White on black', 'Matte black 2'],
  ['Color:Black and gold', 'Silk black & gold'],
  ['Finish:Matte', 'Teal'],
  ['Letter color:Coral,Base color:Black', 'Matte black 2'],
  ['Schriftfarbe:Navy,Farbe:Coral mit Mint', 'Silk coral'],
  ['Color:Navy', 'Navy blue'],
  ['Color:Blue', 'Dark blue'],
  ['Color:Green', 'Mint green'],
  ['Color:Forest green', 'Mint green'],
])(
  'an order for %j takes the spool of that color, whether or not it was printed here: %s',
  async (variations, color) => {
    const colors = [
      'Teal',
      'Matte black 2',
      'Silk coral',
      'Silk black & gold',
      'Navy blue',
      'Dark blue',
      'Mint green',
    ];
    for (const one of colors.slice(1))
      good(await shop.calls.stock_save('spools', { material: 'PLA', color: one, grams: 1000 }));
    const left = colors.map((one) => (one === color ? 939.5 : 1000));
    const grams = async () => good(await shop.calls.state()).spools.map((one) => one.grams);
    const items = [{ name: 'Vase', qty: 2, variations }];
    const { id } = good(await shop.calls.order_save({ items })).order;
    await move(id, 'done');
    expect(await grams()).toEqual(left);
    await move(id, 'new');
    const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
    const { pieces } = good(await shop.calls.order_pieces(id));
    const made = good(
      await shop.calls.order_file(
        id,
        [{ stl }],
        madeForPieces(good(await shop.calls.orders(id)).orders[0]!, pieces, []),
      ),
    ).order;
    good(await shop.calls.plate_is(id, made.file!.plates[0]!.id, 'printed'));
    expect(await grams()).toEqual(left);
  },
);

test('the colors in a buyer’s code say which spools a piece takes, and what it costs', async () => {
  const none = { fonts: [], selects: [], sizes: [], texts: [], checks: [] };
  const offer = checkOffer({
    id: 'b'.repeat(12),
    title: 'Gifts',
    palette: ['White', 'Teal', 'Black'].map((name, i) => ({ name, hex: `#00000${i}` })),
    designs: [
      {
        ...none,
        name: 'Tag',
        colors: [
          { label: 'Letters', role: 'text', opts: [0, 2] },
          { label: 'Base', role: 'base', opts: [0, 1, 2] },
        ],
      },
    ],
  });
  offerCodes(() => Promise.resolve([offer]));
  onTestFinished(() => offerCodes(() => Promise.resolve([])));
  const codeOf = (...colors: number[]) => {
    const made = encodeCode(offer, { d: 0, colors });
    if (!made.ok) throw new Error(made.error);
    return made.code;
  };
  const add = async (color: string, costPerKg: number) =>
    good(await shop.calls.stock_save('spools', { material: 'PLA', color, grams: 1000, costPerKg })).item.id;
  const white = await add('White', 20);
  const black = await add('Black', 40);
  const colors = [
    { spool: white, grams: 10 },
    { spool, grams: 50 },
  ];
  good(await shop.calls.product_save({ name: 'Tag', recipe: { colors } }));
  good(await shop.calls.state());
  const sell = async (note: string, items: object) =>
    good(await shop.calls.order_save({ note, items: [{ name: 'Tag', ...items }] })).order;
  const left = async () => good(await shop.calls.state()).spools.map(({ grams }) => grams);

  const noted = await sell(codeOf(0, 2), { qty: 2 });
  expect(noted).toMatchObject({ spools: [[white, black]], colors: ['Black + White'] });
  expect(noted.money.costParts.material).toBe(4.4);
  const { report } = good(await shop.calls.report(null, null));
  expect(report.topProducts[0]).toMatchObject({ name: 'Tag', profit: report.profit });
  await move(noted.id, 'done');
  expect(await left()).toEqual([1000, 980, 900]);

  // The buyer's color replaces the recipe's main filament. The letters stay white.
  expect((await sell('', { variations: 'Primary color:Black' })).spools).toEqual([[white, black]]);
  expect((await sell('', { variations: 'Color:Black' })).spools).toEqual([[white, black]]);
  expect((await sell('', { variations: 'Hauptfarbe:Schwarz' })).spools).toEqual([[white, black]]);
  expect((await sell('', { variations: 'Kleur:Zwart' })).spools).toEqual([[white, black]]);
  expect((await sell('', { variations: 'Color:Sort' })).spools).toEqual([[white, black]]);
  expect((await sell('', { variations: 'Kolor główny:Czarny' })).spools).toEqual([[white, black]]);
  expect((await sell('', { variations: 'Color:White & Black' })).spools).toEqual([[black, white]]);
  expect((await sell('', { variations: 'Letter color:Black' })).spools).toEqual([[black, spool]]);
  expect((await sell('', { variations: 'Secondary color:Black' })).spools).toEqual([[black, spool]]);
  expect((await sell('', { variations: 'Sekundärfarbe:Black' })).spools).toEqual([[black, spool]]);

  const twoColors = await sell('', { variations: 'Color:Black & Teal' });
  const tags = good(await shop.calls.order_pieces(twoColors.id)).pieces;
  expect(good(await shop.calls.order_filaments(twoColors.id, tags)).filaments).toMatchObject([
    { color: 'Black + Teal' },
  ]);

  // One item with two pieces in different colors.
  const listed = await sell('', { qty: 2, variations: `Personalization:${codeOf(1, 1)} ${codeOf(1, 0)}` });
  await move(listed.id, 'done');
  expect(await left()).toEqual([950, 930, 880]);

  // The buyer has sent another code since.
  const again = await sell(codeOf(0, 1), { variations: `Personalization:${codeOf(1, 2)}` });
  expect(again.spools).toEqual([[white, spool]]);
  const { pieces } = good(await shop.calls.order_pieces(again.id));
  const stl = join(shop.dir, 'Models', 'tag', 'plate_1.stl');
  const made = good(await shop.calls.order_file(again.id, [{ stl }], madeForPieces(again, pieces, []))).order;
  expect(made.spools).toEqual([[white, spool]]);
  good(await shop.calls.plate_is(again.id, made.file!.plates[0]!.id, 'printed'));
  expect(await left()).toEqual([900, 920, 880]);

  // The vase's recipe has only one spool.
  const vases = await sell('', { name: 'Vase', variations: `Personalization:${codeOf(0, 1)}` });
  const inFile = good(await shop.calls.order_pieces(vases.id)).pieces;
  expect(good(await shop.calls.order_filaments(vases.id, inFile)).filaments).toMatchObject([
    { color: 'Teal + White' },
  ]);
});

test('each plate has its own color, and takes the filament of that color', async () => {
  const matteRed = { material: 'PLA', color: 'Matte red', hex: '#b91c1c', grams: 1000 } as const;
  const red = good(await shop.calls.stock_save('spools', matteRed)).item;
  good(await shop.calls.stock_save('spools', { material: 'PETG', color: 'Red', grams: 0 }));
  good(await shop.calls.product_save({ name: 'Bowl' }));
  // There is no orange roll. Nobody chose a color for the gift.
  const items = ['Vase Color:Teal', 'Vase Color:Red', 'Vase Color:Orange', 'Bowl Color:Black', 'Gift '].map(
    (item) => ({ name: item.split(' ')[0], variations: item.split(' ')[1] }),
  );
  const sold = good(await shop.calls.order_save({ items })).order;
  const { pieces } = good(await shop.calls.order_pieces(sold.id));
  const filamentsFor = async (vases: number) => {
    const printed = pieces.map((piece) => (piece.name === 'Vase' ? { ...piece, count: vases } : piece));
    return good(await shop.calls.order_filaments(sold.id, printed)).filaments;
  };
  const colorsOf = async (vases: number) =>
    (await filamentsFor(vases)).map(({ count, color }) => `${count} ${color}`);
  expect(await colorsOf(3)).toEqual(['1 Teal', '1 Matte red', '1 Orange', '1 Black', '1 Teal']);
  expect((await colorsOf(1))[0]).toBe('1 Teal or Matte red or Orange');
  good(await shop.calls.settings({ changesFilament: true }));
  // All pieces share a plate, where each has the color of its spool.
  expect(await colorsOf(3)).toEqual(Array(5).fill('1 '));
  expect((await filamentsFor(3))[1]!.hex).toBe(matteRed.hex);

  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  const plates = ['Teal', 'Matte red'].map((color) => ({ stl, material: 'PLA', color }));
  const { file } = good(await shop.calls.order_file(sold.id, plates, madeForPieces(sold, pieces, []))).order;
  const left = async () => good(await shop.calls.state()).spools.map(({ grams }) => grams);
  good(await shop.calls.plate_is(sold.id, file!.plates[1]!.id, 'printed'));
  expect(await left()).toEqual([1000, 969.75, 0]);
  await move(sold.id, 'done');
  expect(await left()).toEqual([939.5, 969.75, 0]);

  // A roll gets another name after the file was made. Its plate must not take the filament of the others, too.
  const two = good(await shop.calls.order_save({ items: items.slice(0, 2) })).order;
  const made = good(await shop.calls.order_file(two.id, plates, madeForPieces(two, [], []))).order;
  good(await shop.calls.stock_save('spools', { id: red.id, color: 'Silk red' }));
  for (const { id } of made.file!.plates) good(await shop.calls.plate_is(two.id, id, 'printed'));
  expect(await left()).toEqual([909.25, 939.5, 0]);
});

test.each([
  [1, ['Quantity:Set of 4,Color:Teal', 'Quantity:Set of 2,Color:Red'], 6, ['4 Teal', '2 Red']],
  // Two of four pieces are printed once more. They may both be teal.
  [2, ['Color:Teal', 'Color:Red'], 2, ['2 Teal or Red']],
])('%i each of %j: the colors of %i pieces are %j', async (qty, sold, count, colors) => {
  good(await shop.calls.stock_save('spools', { material: 'PLA', color: 'Red', grams: 1000 }));
  const items = sold.map((variations) => ({ name: 'Vase', qty, variations }));
  const { id } = good(await shop.calls.order_save({ items })).order;
  const [piece] = good(await shop.calls.order_pieces(id)).pieces;
  const { filaments } = good(await shop.calls.order_filaments(id, [{ ...piece!, count }]));
  expect(filaments.map((one) => `${one.count} ${one.color}`)).toEqual(colors);
});

test('items still find a product after it was renamed, and a recipe takes the new roll after the old one is empty', async () => {
  await order();
  good(await shop.calls.product_save({ id: vase, name: 'Tall vase' }));
  const { id, items } = await order();
  expect(items[0]!.productId).toBe(vase);
  // From then on, the name leads to the new product.
  const { product } = good(await shop.calls.product_save({ name: 'Vase' }));
  expect((await order()).items[0]!.productId).toBe(product.id);

  const roll = { material: 'PLA', color: 'teal', grams: 1000 } as const;
  expect(good(await shop.calls.stock_remove('spools', spool)).usedBy).toEqual(['Tall vase']);
  const next = good(await shop.calls.stock_save('spools', roll)).item.id;
  good(await shop.calls.stock_save('spools', roll));
  expect(good(await shop.calls.stock_remove('spools', next)).usedBy).toEqual([]);
  good(await shop.calls.stock_remove('parts', magnet));
  good(await shop.calls.stock_save('parts', { name: 'Magnet', qty: 10 }));
  await move(id, 'done');
  expect(await stock()).toEqual({ grams: 969.75, magnets: 9.5 });
});

test('when a roll is empty, the next one of the same filament is used, and nothing is reported as low', async () => {
  good(await shop.calls.stock_save('spools', { id: spool, grams: 50 }));
  const next = { material: 'PLA', color: 'teal', grams: 1000, lowAt: 900 } as const;
  good(await shop.calls.stock_save('spools', next));
  expect(good(await shop.calls.low()).low).toEqual([]);
  for (const left of [
    [-10.5, 1000],
    [-10.5, 939.5],
  ]) {
    await move((await order(2)).id, 'done');
    expect(good(await shop.calls.state()).spools.map(({ grams }) => grams)).toEqual(left);
  }
  good(await shop.calls.stock_add('spools', good(await shop.calls.state()).spools[1]!.id, -100));
  expect(good(await shop.calls.low()).low).toHaveLength(2);
});

test.each(['finished here', 'brought in as shipped'])(
  'a recipe keeps removed stock until there is new stock of that name, and sales %s keep the costs of their time',
  async (how) => {
    await stockLeft(30);
    const sell = async (date: string) => {
      const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Date Shipped';
      const [year, month, day] = date.split('-');
      const us = `${month}/${day}/${year}`;
      if (how !== 'finished here') return shop.bringIn(`${head}\n${us},8${year},${year},Vase,1,25,${us}`);
      const sold = await shop.calls.order_save({ date, items: [{ name: 'Vase', total: 25 }] });
      return move(good(sold).order.id, 'done');
    };
    const materialIn = async (year: number) => {
      const found = good(await shop.calls.orders('')).orders.filter(({ date }) => date.startsWith(`${year}`));
      return found.map(({ money }) => [money.costParts.material, money.costParts.parts]);
    };
    const piece = async () => {
      const { recipe, cost } = good(await shop.calls.state()).products[0]!;
      return [recipe.colors[0]?.spool, recipe.parts[0]?.id, r2(cost.material), r2(cost.parts)];
    };
    await sell('2025-05-05');
    const lastYear = await materialIn(2025);
    expect(lastYear).toEqual([[0.75, 0.05]]);
    const roll = { material: 'PLA', color: 'teal', grams: 1000, costPerKg: 40 } as const;
    const typo = good(await shop.calls.stock_save('spools', { ...roll, costPerKg: 4000 })).item.id;
    good(await shop.calls.stock_remove('spools', typo));

    good(await shop.calls.stock_remove('spools', spool));
    good(await shop.calls.stock_remove('parts', magnet));
    shop = openShop(shop.dir);
    expect(await piece()).toEqual([spool, magnet, 0.61, 0]);
    const next = good(await shop.calls.stock_save('spools', roll)).item.id;
    const part = { name: 'magnet', qty: 9, unitCost: 0.4 };
    const other = good(await shop.calls.stock_save('parts', part)).item.id;
    expect(await piece()).toEqual([next, other, 1.21, 0.2]);

    const { id, recipe } = good(await shop.calls.state()).products[0]!;
    good(await shop.calls.product_save({ id, recipe, price: 30 }));
    await sell('2099-05-05');
    expect([await materialIn(2025), await materialIn(2099)]).toEqual([lastYear, [[1.21, 0.2]]]);
  },
);

test('wax at 0.0148 a gram has its exact cost, even after it was removed', async () => {
  const wax = good(await shop.calls.stock_save('parts', { name: 'Wax', qty: 500, unitCost: 0.0148 })).item.id;
  good(await shop.calls.product_save({ id: vase, recipe: { parts: [{ id: wax, qty: 50 }] } }));
  const { id } = await order();
  await move(id, 'done');
  const cost = async () => good(await shop.calls.orders(id)).orders[0]!.money.costParts.parts;
  expect(await cost()).toBe(0.74);
  good(await shop.calls.stock_remove('parts', wax));
  shop = openShop(shop.dir);
  expect(await cost()).toBe(0.74);
});

test('when an order has used up a roll, the next order uses the new roll and has its price', async () => {
  await stockLeft(30);
  const sell = async () => {
    const { id } = await order();
    const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
    const { file } = good(await shop.calls.order_file(id, [{ stl }])).order;
    return good(await shop.calls.plate_is(id, file!.plates[0]!.id, 'printed')).order.money.costParts.material;
  };
  const roll = { material: 'PLA', color: 'Teal', grams: 1000, costPerKg: 40 } as const;
  good(await shop.calls.stock_save('spools', roll));
  expect([await sell(), await sell()]).toEqual([0.75, 1.21]);
  expect(good(await shop.calls.state()).spools.map(({ grams }) => grams)).toEqual([-0.25, 969.75]);
});

test('an order in another color than the recipe’s uses the roll of that color, even if either roll is removed', async () => {
  const black = { material: 'PLA', color: 'Matte black', grams: 1000, costPerKg: 40 } as const;
  const own = good(await shop.calls.stock_save('spools', black)).item.id;
  good(await shop.calls.stock_remove('spools', spool));
  const items = [{ name: 'Vase', total: 25, variations: 'Color: Black' }];
  const { id } = good(await shop.calls.order_save({ items })).order;
  const material = async () => good(await shop.calls.orders('')).orders[0]!.money.costParts.material;
  await move(id, 'done');
  expect([(await stock()).grams, await material()]).toEqual([969.75, 1.21]);
  good(await shop.calls.stock_save('spools', { ...black, color: 'Black', costPerKg: 99 }));
  good(await shop.calls.stock_remove('spools', own));
  expect(await material()).toBe(1.21);
});

test('the costs of a finished order stay the same when a roll of the buyer’s color is added later', async () => {
  const items = ['Color:Navy', ''].map((variations) => ({ name: 'Vase', total: 25, variations }));
  const { id } = good(await shop.calls.order_save({ items })).order;
  const { material } = (await move(id, 'done')).order.money.costParts;
  good(await shop.calls.stock_save('spools', { material: 'PLA', color: 'Navy', grams: 1000, costPerKg: 99 }));
  expect(good(await shop.calls.orders(id)).orders[0]!.money.costParts.material).toBe(material);
});

test('an order’s costs include the recipe’s second color, even if its roll was removed before', async () => {
  const gold = { material: 'PLA', color: 'Gold', grams: 10, costPerKg: 100 } as const;
  const other = good(await shop.calls.stock_save('spools', gold)).item.id;
  const recipe = { colors: [spool, other].map((one) => ({ spool: one, grams: 10 })) };
  good(await shop.calls.product_save({ id: vase, recipe }));
  good(await shop.calls.stock_remove('spools', other));
  const { id } = await order();
  expect((await move(id, 'done')).order.money.costParts.material).toBe(1.2);
});

test('a piece keeps its material after the last roll of it was removed', async () => {
  const { items } = await order();
  good(await shop.calls.stock_remove('spools', spool));
  expect(materialsOf(items, good(await shop.calls.state()))).toEqual(['PLA']);
});

test('if a new roll is started halfway through an order, each plate uses the roll of its time', async () => {
  await stockLeft(30.2);
  const { id } = await order(2);
  const stls = [1, 2].map((i) => ({ stl: join(shop.dir, 'Models', 'vase', `plate_${i}.stl`) }));
  const [first, second] = good(await shop.calls.order_file(id, stls)).order.file!.plates;
  good(await shop.calls.plate_is(id, first!.id, 'printed'));
  const roll = { material: 'PLA', color: 'Teal', grams: 1000, costPerKg: 40 } as const;
  good(await shop.calls.stock_save('spools', roll));
  const done = good(await shop.calls.plate_is(id, second!.id, 'printed')).order;
  expect([done.status, done.money.costParts.material]).toEqual([PRINTED, 1.97]);
  expect(good(await shop.calls.state()).spools.map(({ grams }) => grams)).toEqual([-0.05, 969.75]);
});

type Sold = Pick<OrderView, 'id' | 'items'>;
const save = (id: string, items: object[]) => shop.calls.order_save({ id, items });

test.each<[string, (order: Sold) => Promise<unknown>, { grams: number; magnets: number }]>([
  [
    'its other item gets a new product',
    () => shop.calls.product_save({ name: 'Gift' }),
    { grams: 1000, magnets: 10 },
  ],
  [
    'its other item is linked to a product',
    ({ id }) => shop.calls.order_link(id, 1, vase, true),
    { grams: 969.75, magnets: 9.5 },
  ],
  [
    'it gets an item without a product',
    ({ id, items }) => save(id, [...items, { name: 'Card' }]),
    { grams: 1000, magnets: 10 },
  ],
  [
    'it has a piece less',
    ({ id, items: [vases, gift] }) => save(id, [{ ...vases, qty: 2 }, gift!]),
    { grams: 1000, magnets: 10 },
  ],
  [
    'it has a piece more',
    ({ id, items: [vases, gift] }) => save(id, [{ ...vases, qty: 4 }, gift!]),
    { grams: 969.75, magnets: 9.5 },
  ],
])('a sent order doesn’t take its stock again from a new roll when %s', async (_, change, left) => {
  const items = [
    { name: 'Vase', qty: 3 },
    { name: 'Gift', qty: 1 },
  ];
  const sold = good(await shop.calls.order_save({ items })).order;
  await move(sold.id, 'shipped');
  good(await shop.calls.stock_remove('spools', spool));
  good(await shop.calls.stock_remove('parts', magnet));
  good(await shop.calls.stock_save('spools', { material: 'PLA', color: 'Teal', grams: 1000 }));
  good(await shop.calls.stock_save('parts', { name: 'Magnet', qty: 10 }));
  good((await change(sold)) as { ok: boolean });
  expect(await stock()).toEqual(left);
});

test('a piece that is added to a sent order is taken from the new roll if the first one is used up', async () => {
  await stockLeft(30.2);
  const { id, items } = await order();
  await move(id, 'shipped');
  good(await shop.calls.stock_save('spools', { material: 'PLA', color: 'Teal', grams: 1000 }));
  good(await save(id, [{ ...items[0], qty: 2 }]));
  expect(good(await shop.calls.state()).spools.map(({ grams }) => grams)).toEqual([-0.05, 969.75]);
});

test('stock that runs low is reported once, and again only after it was refilled', async () => {
  const notices: unknown[] = [];
  offerPhones({ send: (_room, _message, options) => void notices.push(options?.notice) });
  const alerts = () => shop.events.filter(({ what }) => what === 'alert').length;
  const first = await order(4);
  expect((await move(first.id, 'done')).low).toMatchObject([{ name: 'Teal PLA', left: 879, lowAt: 900 }]);
  expect(notices).toEqual([{ title: 'Running low', body: 'Teal PLA: 879 g' }]);
  await move((await order()).id, 'done');
  expect(alerts()).toBe(1);
  good(await shop.calls.stock_add('spools', spool, 500));
  good(await shop.calls.stock_add('spools', spool, -500));
  expect(alerts()).toBe(2);
});

test('a change that can’t be saved changes nothing', async () => {
  const { id } = await order();
  const before = good(await shop.calls.state());
  rmSync(shop.dir, { recursive: true });
  writeFileSync(shop.dir, 'no folder');
  const failed = { ok: false, error: expect.stringMatching(/^The app's data folder is missing/) };
  expect(await shop.calls.order_status(id, 'done')).toEqual(failed);
  expect(await shop.calls.stock_add('spools', spool, 5)).toEqual(failed);
  expect(await shop.calls.stock_save('parts', { name: 'Ring' })).toEqual(failed);
  expect(good(await shop.calls.state())).toEqual(before);
  rmSync(shop.dir);
  mkdirSync(shop.dir);
  await move(id, 'done');
  expect(await stock()).toEqual({ grams: 969.75, magnets: 9.5 });
});

test('saving a form keeps the fields that it lacks, such as the grams that are left', async () => {
  await move((await order(2)).id, 'done');
  good(await shop.calls.stock_save('spools', { id: spool, color: 'Sea' }));
  good(await shop.calls.product_save({ id: vase, price: 30 }));
  const { spools, products } = good(await shop.calls.state());
  expect(spools).toMatchObject([{ color: 'Sea', grams: 939.5, lowAt: 900 }]);
  expect(products).toMatchObject([{ price: 30, recipe: { hours: 2 }, cost: { grams: 30.25 } }]);
});

test('items are linked to a product by its name, even if they were sold before it was added', async () => {
  const sale = { items: [{ name: 'Käse-Box (groß)', qty: 2, total: 30 }, { name: 'Βάζο 1' }] };
  const { id, items } = good(await shop.calls.order_save(sale)).order;
  expect(items.map(({ productId }) => productId)).toEqual([null, null]);
  const { product, linked } = good(await shop.calls.product_save({ name: 'kase box groß' }));
  expect(linked).toBe(1);
  good(await shop.calls.product_save({ name: 'Λάμπα 1' }));
  const remembered = good(await shop.calls.order_link(id, 1, vase, true)).order;
  expect(remembered.items.map(({ productId }) => productId)).toEqual([product.id, vase]);
  expect(good(await shop.calls.order_save({ items: [{ name: 'βάζο-1' }] })).order.items[0]!.productId).toBe(
    vase,
  );
});

test('one size of a listing can be remembered as another product than the rest of the listing', async () => {
  const large = good(await shop.calls.product_save({ name: 'Tall vase' })).product.id;
  const sell = async (variations: string) =>
    good(await shop.calls.order_save({ items: [{ name: 'Vase', variations }] })).order;
  const { id, items } = await sell('Size:Large,Primary color:Red');
  expect(items[0]!.productId).toBe(vase);
  good(await shop.calls.order_link(id, 0, large, true));
  expect((await sell('Size:Large,Primary color:Teal')).items[0]!.productId).toBe(large);
  expect((await sell('Size:Small')).items[0]!.productId).toBe(vase);
});

/** Sells items of the listing "Gift", and returns which product an order's item is linked to. */
function gifts() {
  const productOf = async (id: string) => good(await shop.calls.orders(id)).orders[0]!.items[0]!.productId;
  const sell = async (variations = '', step: OrderStatus = 'new') => {
    const { id } = good(await shop.calls.order_save({ items: [{ name: 'Gift', variations }] })).order;
    await move(id, step);
    return id;
  };
  const add = async (name: string) => good(await shop.calls.product_save({ name })).product.id;
  const say = async (id: string, product: string | null, remember = true) => {
    good(await shop.calls.order_link(id, 0, product, remember));
    // What is sold next has to be later than this, by the clock.
    await setTimeout(2);
  };
  return { productOf, sell, add, say };
}

test('correcting a wrong product also corrects the orders that got it by the same choice, but no other finished ones', async () => {
  const { productOf, sell, add, say } = gifts();
  const [bowl, lamp] = [await add('Bowl'), await add('Lamp')];
  const sent = await sell('', 'shipped');
  const first = await sell();
  const waiting = await sell();
  await say(first, vase);
  expect(await productOf(sent)).toBe(vase);
  shop = openShop(shop.dir);
  await say(first, bowl);
  const alone = await sell();
  await say(alone, vase, false);
  const all = async () => Promise.all([sent, waiting, await sell(), alone].map(productOf));
  expect(await all()).toEqual([bowl, bowl, bowl, vase]);

  const next = await sell();
  for (const product of [lamp, vase, lamp]) await say(next, product);
  expect(await all()).toEqual([bowl, lamp, lamp, vase]);
  await say(next, null);
  expect(await all()).toEqual([bowl, null, null, vase]);
});

test('choosing a product for one order changes neither orders with a product of their own choice nor those being made', async () => {
  const { productOf, sell, add, say } = gifts();
  const [teal, black] = [await add('Teal gift'), await add('Black gift')];
  const [first, second] = [await sell('Primary color:Teal'), await sell('Primary color:Black')];
  await say(first, teal);
  const [waiting, made] = [await sell(), await sell()];
  good(await shop.calls.order_file(made, [{ stl: join(shop.dir, 'Models', 'gift', 'plate_1.stl') }]));
  const typed = { items: [{ name: 'Gift', productId: teal }] };
  const byHand = good(await shop.calls.order_save(typed)).order.id;
  const none = await sell();
  await say(none, null, false);
  await say(second, black);
  const all = async () => Promise.all([first, second, waiting, made, byHand, none].map(productOf));
  expect(await all()).toEqual([teal, black, black, teal, teal, null]);
  await say(first, vase);
  expect(await all()).toEqual([vase, black, vase, teal, teal, null]);
});

test('each size of a listing stays linked to the product that was chosen last, even after a mistake', async () => {
  const { productOf, sell, add, say } = gifts();
  const [small, large] = [await add('Small gift'), await add('Large gift')];
  await say(await sell('Size:Large'), large);
  await say(await sell('Size:Small'), small);
  const medium = await sell('Size:Medium');
  for (const product of [small, vase]) await say(medium, product);
  const sizes = async () =>
    Promise.all(['Large', 'Small', 'Medium'].map(async (size) => productOf(await sell(`Size:${size}`))));
  expect(await sizes()).toEqual([large, small, vase]);
  await say(await sell('Size:Medium'), large);
  expect(await sizes()).toEqual([large, small, large]);

  // If the seller has said that an item has no product, it's only linked again when they add or choose one for such
  // items.
  const other = await sell('Size:Small');
  await say(other, null);
  good(await shop.calls.product_save({ id: small, price: 9 }));
  expect(await productOf(other)).toBeNull();
  const { products } = good(await shop.calls.state());
  const [item] = good(await shop.calls.orders(other)).orders[0]!.items;
  const { product } = good(await shop.calls.product_save(namesForNewProduct(item!, products)));
  expect([await productOf(other), ...(await sizes())]).toEqual([product.id, large, product.id, large]);
});

test('correcting a wrong product at once also corrects it for the listing’s other sizes', async () => {
  const { productOf, sell, add, say } = gifts();
  const [bowl, lamp] = [await add('Bowl'), await add('Lamp')];
  const [first, waiting] = [await sell('Size:Small'), await sell('Size:Large')];
  for (const product of [vase, bowl, lamp]) await say(first, product);
  const next = await sell('Size:Medium');
  expect(await Promise.all([first, waiting, next].map(productOf))).toEqual([lamp, lamp, lamp]);
  // The listing leads to the lamp now.
  await say(first, bowl);
  expect(await Promise.all([first, waiting, next].map(productOf))).toEqual([bowl, lamp, lamp]);
});

test('a product can take another one’s former name, and can be remembered by many names', async () => {
  const { add, say } = gifts();
  const bowl = await add('Bowl');
  await order();
  good(await shop.calls.product_save({ id: vase, name: 'Tall vase' }));
  good(await shop.calls.product_save({ id: bowl, name: 'Vase' }));
  expect((await order()).items[0]!.productId).toBe(bowl);
  const sell = async (sku: string) =>
    good(await shop.calls.order_save({ items: [{ name: 'Gift', sku }] })).order;
  for (let i = 0; i < 14; i++) await say((await sell(`G-${i}`)).id, vase);
  shop = openShop(shop.dir);
  expect((await sell('G-13')).items[0]!.productId).toBe(vase);
});

test('if a product is removed and added again, finished orders keep its costs and don’t use stock twice', async () => {
  const { id } = await order(2);
  const other = await order();
  good(await shop.calls.order_save({ id: other.id, items: [{ name: 'Gift', total: 5 }] }));
  await move(id, 'done');
  await move(other.id, 'shipped');
  const before = good(await shop.calls.orders(id)).orders[0]!.money;
  const { recipe } = good(await shop.calls.state()).products[0]!;
  good(await shop.calls.product_remove(vase));
  for (const qty of [3, 2]) {
    const { items } = good(await shop.calls.orders(id)).orders[0]!;
    good(await shop.calls.order_save({ id, items: [{ ...items[0]!, qty }] }));
  }
  expect(await stock()).toEqual({ grams: 939.5, magnets: 9 });
  vase = good(await shop.calls.product_save({ name: 'Vase', recipe })).product.id;
  expect(good(await shop.calls.orders(id)).orders[0]!.money).toEqual(before);
  expect(await stock()).toEqual({ grams: 939.5, magnets: 9 });

  // An item without a product takes its stock when it's linked, even if its order is finished already.
  const linked = good(await shop.calls.order_link(other.id, 0, vase)).order;
  expect([linked.money.unknown, await stock()]).toEqual([0, { grams: 909.25, magnets: 8.5 }]);
  await move(other.id, 'packed');
  expect(await stock()).toEqual({ grams: 909.25, magnets: 8.5 });
  good(await shop.calls.order_link(other.id, 0, null));
  expect(await stock()).toEqual({ grams: 939.5, magnets: 9 });
});

test.each([
  [
    'a new product',
    () => shop.calls.product_save({ name: 'Gift', recipe: { colors: [{ spool, grams: 10 }] } }),
  ],
  [
    'an item that is to be remembered',
    async () => {
      const { id } = good(await shop.calls.order_save({ items: [{ name: 'Gift' }] })).order;
      return shop.calls.order_link(id, 0, vase, true);
    },
  ],
  [
    'an orders file, of which the seller says what they are,',
    async () => {
      const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price';
      return shop.bringIn(`${head}\n1/2/26,8001,1,Gift,1,5`, { Gift: vase });
    },
  ],
])('orders that were sent take their filament when %s links their items', async (how, find) => {
  for (const step of ['shipped', 'new'] as const)
    await move(good(await shop.calls.order_save({ items: [{ name: 'Gift' }] })).order.id, step);
  good(await find());
  expect((await stock()).grams).toBe(how === 'a new product' ? 990 : 969.75);
});

test('a product that was added for an item of a sent order takes its filament once it gets a recipe, and only then', async () => {
  const items = [{ name: 'Gift' }, { name: 'Vase' }];
  await move(good(await shop.calls.order_save({ items })).order.id, 'shipped');
  const { id } = good(await shop.calls.product_save({ name: 'Gift', recipe: {} })).product;
  expect((await stock()).grams).toBe(969.75);
  for (const grams of [10, 20]) {
    good(await shop.calls.product_save({ id, recipe: { colors: [{ spool, grams }] } }));
    expect((await stock()).grams).toBe(959.75);
  }
});

/** Offers tags with a name until the test ends. Returns a function that makes buyers' codes for them. */
function offerTags(
  choices: Partial<PageDesign> = {},
): (name: string, choice?: Partial<BuyerChoice>) => string {
  const name = { label: 'Name', max: 14, req: true };
  const none = { fonts: [], colors: [], selects: [], sizes: [], checks: [] };
  const offer = checkOffer({
    v: 1,
    id: '0a1b2c3d4e5f',
    title: 'Tags',
    palette: [
      { hex: '#ffffff', name: 'White' },
      { hex: '#1e3a8a', name: 'Navy' },
      { hex: '#5eead4', name: 'Mint' },
      { hex: '#16a34a', name: 'Green' },
    ],
    designs: [{ ...none, ...choices, shape: 'tag', name: 'Tag', texts: [name] }],
  });
  offerCodes(() => Promise.resolve([offer]));
  onTestFinished(() => offerCodes(() => Promise.resolve([])));
  return (text, choice) => {
    const made = encodeCode(offer, { ...choice, d: 0, texts: [text] });
    if (!made.ok) throw new Error(made.error);
    return made.code;
  };
}

test('damaged codes in files and notes are read as in Sell personalized', async () => {
  const code = offerTags()('Zoë');
  const typo = code.replace('Zo', 'Zp');
  const told = [code.replaceAll('-', ' – '), code.replace('QX1', 'QXl'), typo, code.toUpperCase()];
  const rows = told.map((one, i) => `${i},Tag,1,1/2/26,"Personalization:${one}"`);
  await shop.bringIn(`Order ID,Item Name,Listing ID,Date Paid,Variations\n${rows.join('\n')}`);
  const { orders } = good(await shop.calls.orders());
  // The last code was repaired by a guess, so the seller has to check it.
  expect(orders.map(({ codes }) => codes)).toEqual([[code], [code], [typo], [code.toUpperCase()]]);
  const typed = { items: [{ name: 'Tag' }], note: `Hi! ${code.replaceAll('-', ' - ')} Thanks` };
  expect(good(await shop.calls.order_save(typed)).order.codes).toEqual([code]);
});

/** Makes an order's print file. Returns the code that the seller was asked about. */
async function askedWhenMade(items: { name: string; variations: string }[]): Promise<string | undefined> {
  const { order } = good(await shop.calls.order_save({ items }));
  const { pieces, doubt = '' } = good(await shop.calls.order_pieces(order.id));
  const stl = join(shop.dir, 'Models', 'gift', 'plate_1.stl');
  good(await shop.calls.order_file(order.id, [{ stl }], madeForPieces(order, pieces, [])));
  return /code for "(.*?)"/.exec(doubt)?.[1];
}

test.each([
  ['Size:Large', { size: 0, colors: [1] }, 'Tag, 48 mm'],
  ['Größe:Groß', { size: 0, colors: [1] }, 'Tag, 48 mm'],
  ['Primary color:White', { size: 0, colors: [1] }, 'Tag, Navy instead of White'],
  ['Primary color:Blue', { size: 0, colors: [1] }, undefined],
  ['Primary color:Green', { size: 0, colors: [2] }, 'Tag, Mint instead of Green'],
  ['Size:4,Color:White', { size: 1, colors: [1] }, 'Tag, 80 mm, Navy instead of White', 'Size:4,Color:Navy'],
  ['Pack size:4', { size: 0, colors: [1] }, undefined],
  ['Collar size:Small', { size: 0, colors: [1] }, undefined],
  ['Collar tag size:Large', { size: 0, colors: [1] }, 'Tag, 48 mm'],
])(
  'for tags with "%s", the question about the code %j names %j',
  async (chosen, other, asked, beside = chosen) => {
    const colors = [
      { label: 'Color', role: 'base' as const, opts: [0, 1, 2] },
      { label: 'Letters', role: 'text' as const, opts: [0, 1] },
    ];
    const codeOf = offerTags({ sizes: ['48 mm', '80 mm'], colors });
    const doubts: (string | undefined)[] = [];
    for (const choice of [{ size: 1 }, { size: 1 }, other, other]) {
      const items = [{ name: 'Gift', variations: `${chosen},Personalization:${codeOf('Ava', choice)}` }];
      if (choice === other)
        items.push({ name: 'Gift', variations: `${beside},Personalization:${codeOf('Ben', { size: 1 })}` });
      doubts.push(await askedWhenMade(items));
    }
    // Nothing is asked the second time, unless two codes may have been swapped.
    expect(doubts.slice(1)).toEqual([undefined, asked, beside === chosen ? undefined : asked]);
  },
);

test('a seller whose listing asks for the color of the letters is asked about that only once', async () => {
  const opts = [0, 1, 2, 3];
  const codeOf = offerTags({
    colors: [
      { label: 'Heart', role: 'base', opts },
      { label: 'Name', role: 'text', opts },
    ],
  });
  const doubts: (string | undefined)[] = [];
  for (const [color, ...colors] of [
    ['White', 1, 0],
    ['Green', 0, 3],
    ['Blue', 3, 1],
    ['Green', 0, 1],
  ] as const) {
    const variations = `Primary color:${color},Personalization:${codeOf('Ava', { colors })}`;
    doubts.push(await askedWhenMade([{ name: 'Gift', variations }]));
  }
  expect(doubts).toEqual(['Tag, Navy instead of White', undefined, undefined, 'Tag, White instead of Green']);
});

test('an order of 60 names keeps its codes and its print file, even if their offer is missing', async () => {
  const codeOf = offerTags();
  const codes = Array.from({ length: 60 }, (_, i) => codeOf(`Ava Rose ${i}`));
  const row = `1,Tag,1,1/2/26,60,"Personalization:${codes.join(' ').replace('_', ' ')}"`;
  await shop.bringIn(`Order ID,Item Name,Listing ID,Date Paid,Quantity,Variations\n${row}`);
  const [order] = good(await shop.calls.orders()).orders as [OrderView];
  expect(order.codes).toEqual(codes);
  const { pieces } = good(await shop.calls.order_pieces(order.id));
  expect(pieces.map(({ code, count }) => count > 0 && code)).toEqual(codes);

  const file = { madeFor: madeForPieces(order, pieces, []), plates: [] };
  offerCodes(() => Promise.resolve([]));
  const saved = good(await shop.calls.order_save({ id: order.id, offsite: true, tracking: '1Z' })).order;
  expect(saved.codes).toEqual(codes);
  expect(good(await shop.calls.order_save({ id: order.id, note: 'Gift' })).order.codes).toEqual(codes);
  expect(isOutdated({ ...saved, file }, { products: [], spools: [] })).toBe(false);
});

test('a personalized piece takes the filament of its corrected product', async () => {
  const red = good(await shop.calls.stock_save('spools', { material: 'PLA', color: 'Red', grams: 1000 })).item
    .id;
  const recipe = { colors: [{ spool: red, grams: 60 }] };
  const sign = good(await shop.calls.product_save({ name: 'Sign', recipe })).product.id;
  const sold = { items: [{ name: 'Vase' }], note: offerTags()('Ava') };
  const { order } = good(await shop.calls.order_save(sold));
  const { pieces } = good(await shop.calls.order_pieces(order.id));
  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  const { file } = good(
    await shop.calls.order_file(order.id, [{ stl }], madeForPieces(order, pieces, [])),
  ).order;
  good(await shop.calls.order_link(order.id, 0, sign));
  good(await shop.calls.plate_is(order.id, file!.plates[0]!.id, 'printed'));
  expect(good(await shop.calls.state()).spools.map(({ grams }) => grams)).toEqual([1000, 940]);
});

test('fields that the order form leaves out stay, and typed fees can be reset to the tables', async () => {
  const { id } = await order();
  const typed = { id, feesOverride: 1.5, note: 'code QX1-TYE5-0-Ava_Rose-CE', date: 'soon' };
  const changed = good(await shop.calls.order_save(typed)).order;
  expect(changed).toMatchObject({ codes: ['QX1-TYE5-0-Ava_Rose-CE'], money: { fees: 1.5, revenue: 25 } });
  expect(changed.date).toBe(good(await shop.calls.state()).today);
  expect(good(await shop.calls.order_save({ id, feesOverride: null })).order.money.fees).toBe(0);
  expect(await shop.calls.order_save({ id, items: [] })).toEqual({
    ok: false,
    error: 'Add at least one item.',
  });
});

test('"#8001" and "8001" are the same order', async () => {
  const sale = { source: 'etsy' as const, ref: '#8001', items: [{ name: 'Vase', total: 5 }] };
  const { ref } = good(await shop.calls.order_save(sale)).order;
  const file = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\n1/2/26,8001,1,Vase,1,5';
  expect(await shop.bringIn(file)).toMatchObject({ added: 0, updated: 1 });
  expect(await shop.calls.order_save(sale)).toEqual({
    ok: false,
    error: 'Order #8001 is in your shop book already.',
  });
  expect([ref, good(await shop.calls.orders('#800')).orders.length]).toEqual(['8001', 1]);
});

test('a removed order comes back if a file still has it, and takes its stock again', async () => {
  const file = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\n1/2/26,8001,1,Vase,1,5';
  await shop.bringIn(file);
  const { id } = good(await shop.calls.orders()).orders[0]!;
  good(await shop.calls.order_save({ id, note: 'Gift' }));
  await move(id, 'done');
  good(await shop.calls.order_remove(id));
  expect([await stock(), good(await shop.calls.orders()).orders]).toEqual([{ grams: 1000, magnets: 10 }, []]);
  expect(await shop.bringIn(file)).toMatchObject({ added: 1 });
  expect(good(await shop.calls.orders()).orders).toMatchObject([{ id, note: 'Gift', status: 'done' }]);
  expect(await stock()).toEqual({ grams: 969.75, magnets: 9.5 });
});

test('a removed duplicate of a typed sale doesn’t come back once the sale has its number', async () => {
  const file = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\n1/2/26,8001,1,Vase,1,5';
  good(await shop.calls.order_save({ ref: '8001', items: [{ name: 'Vase', total: 5 }] }));
  await shop.bringIn(file);
  const double = good(await shop.calls.orders()).orders.find(({ source }) => source === 'etsy')!;
  good(await shop.calls.order_remove(double.id));
  expect(await shop.bringIn(file, {}, true)).toMatchObject({ added: 0, updated: 1 });
  expect(await shop.bringIn(file)).toMatchObject({ added: 0 });
});

test('a new product takes filament for orders that the seller has sent, but not for those that a file brought in as sent', async () => {
  const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Date Shipped';
  await shop.bringIn(`${head}\n1/2/26,8001,1,Gift,1,5,1/3/26\n1/4/26,8002,2,Gift,1,5,`);
  await move(good(await shop.calls.orders('8002')).orders[0]!.id, 'shipped');
  good(await shop.calls.product_save({ name: 'Gift', recipe: { colors: [{ spool, grams: 10 }] } }));
  expect((await stock()).grams).toBe(990);
});

test('an order that an earlier version had from a file as shipped takes filament only once it is moved', async () => {
  const gift = { id: 'pd00000001', name: 'Gift', recipe: { colors: [{ spool: 'sp00000001', grams: 10 }] } };
  const sold = { source: 'etsy', status: 'shipped', taken: [] };
  const step = { s: 'shipped', at: 1 };
  const orders = [
    {
      ...sold,
      id: 'or00000001',
      items: [{ name: 'Gift', productId: gift.id }],
      cameIn: 1,
      history: [{ ...step, file: true }],
    },
    // The first versions didn't mark that a step came from a file.
    { ...sold, id: 'or00000002', items: [{ name: 'Card' }], history: [step] },
  ];
  shop = openShop();
  const book = { v: 4, spools: [{ id: 'sp00000001', grams: 1000 }], parts: [{}], products: [gift], orders };
  writeFileSync(join(shop.dir, 'money.json'), JSON.stringify(book));
  good(await shop.calls.product_save({ name: 'Card', recipe: gift.recipe }));
  expect((await stock()).grams).toBe(1000);
  for (const { id } of orders) await move(id, 'packed');
  expect((await stock()).grams).toBe(980);
});

test('an order that was sent in an earlier version keeps its stock if it is moved after its recipe changed', async () => {
  const colors = [{ spool: 'sp00000001', grams: 30 }];
  const order = {
    id: 'or00000001',
    source: 'etsy',
    status: 'shipped',
    items: [{ name: 'Gift', productId: 'pd00000001' }],
    history: [{ s: 'shipped', at: 1 }],
    taken: [{ kind: 'spools', id: 'sp00000001', amount: 10 }],
  };
  const products = [{ id: 'pd00000001', name: 'Gift', recipe: { colors } }];
  shop = openShop();
  const book = { v: 4, spools: [{ id: 'sp00000001', grams: 990 }], parts: [{}], products, orders: [order] };
  writeFileSync(join(shop.dir, 'money.json'), JSON.stringify(book));
  await move(order.id, 'packed');
  expect((await stock()).grams).toBe(990);
});

test('orders are sorted by date, wherever they were in their file', async () => {
  const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price';
  const rows = Array.from(
    { length: 320 },
    (_, i) => `1/${30 - Math.floor(i / 16)}/26,${9000 - i},${i},Cup,1,5`,
  );
  good(await shop.calls.order_save({ ref: '1', date: '2026-01-02', items: [{ name: 'Cup' }] }));
  await shop.bringIn([head, ...rows].join('\n'));
  const { orders } = good(await shop.calls.orders('Cup'));
  expect([orders.length, orders[0]!.ref, orders.at(-1)!.ref]).toEqual([300, '8701', '9000']);
  expect(myShop().summary()!.unmatchedOrders[0]).toBe(orders.at(-1)!.id);
  expect(myShop().orders.one(good(await shop.calls.orders('1')).orders[0]!.id)).toBeDefined();
});

test('a typed sale and a file’s order with the same number become one order if the seller confirms it', async () => {
  const file = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\n1/2/26,8001,1,Vase,1,5';
  for (const [typedToo, kept] of [
    [true, [['etsy', 'Ada', 7]]],
    [
      false,
      [
        ['etsy', '', 5],
        ['manual', 'Ada', 7],
      ],
    ],
  ] as const) {
    shop = openShop();
    good(await shop.calls.order_save({ ref: '#8001', buyer: 'Ada', items: [{ name: 'Vase', total: 7 }] }));
    const { preview } = await shop.bringIn(file, {}, typedToo);
    expect(preview).toMatchObject({ typedToo: ['8001'], fresh: 0, same: 0, update: 0 });
    const { orders } = good(await shop.calls.orders());
    expect(orders.map(({ source, buyer, money }) => [source, buyer, money.revenue])).toEqual(kept);
    expect((await shop.bringIn(file, {}, true)).added).toBe(0);
    expect(good(await shop.calls.orders()).orders).toHaveLength(kept.length);
  }
});

test('the seller is warned if a file has an order of the same day and price as a sale typed without a number', async () => {
  const typed = { date: '2026-01-02', items: [{ name: 'Gift', total: 5 }] };
  const { id } = good(await shop.calls.order_save({ ...typed, source: 'etsy' })).order;
  good(await shop.calls.order_save({ date: '2026-01-02', items: [{ name: 'At the market', total: 6 }] }));
  const file =
    'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\n1/2/26,8001,1,Vase,1,5\n1/2/26,8002,2,Vase,1,6';
  shop.pick(join(shop.dir, 'orders.csv'));
  writeFileSync(join(shop.dir, 'orders.csv'), file);
  const { warnings } = good(await shop.calls.import_pick());
  expect(warnings).toContainEqual(expect.stringContaining('compare them with #8001.'));
  good(await shop.calls.order_save({ id, ref: '8001' }));
  await shop.bringIn(file, {}, true);
  expect(good(await shop.calls.report(null, null)).report).toMatchObject({ sales: 3, revenue: 17 });
});

test('the seller is warned if a file has a typed sale as shipped, but its stock was never taken', async () => {
  good(await shop.calls.order_save({ ref: '8002', items: [{ name: 'Vase', total: 7 }] }));
  const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Date Shipped';
  const { preview } = await shop.bringIn(`${head}\n1/2/26,8002,1,Vase,1,5,1/3/26`, {}, true);
  expect(good(await shop.calls.orders()).orders[0]!.status).toBe('shipped');
  expect(preview.warnings).toContainEqual(expect.stringContaining(`never got to ${STEPS[PRINTED].word}`));
});

test('an order that is printed once more stays on the board when a file has its first parcel as shipped', async () => {
  const bringIn = async (sent: string) => {
    const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Date Shipped';
    const { preview } = await shop.bringIn(`${head}\n1/2/26,8001,1,Vase,1,5,${sent}`);
    return [good(await shop.calls.orders()).orders[0]!.status, preview.warnings.join()];
  };
  await bringIn('');
  const { id } = good(await shop.calls.orders()).orders[0]!;
  const make = async () =>
    good(await shop.calls.order_file(id, [{ stl: join(shop.dir, 'Models', 'vase', 'plate_1.stl') }])).order;
  good(await shop.calls.plate_is(id, (await make()).file!.plates[0]!.id, 'printed'));
  expect((await make()).status).toBe('file');
  expect((await bringIn('1/3/26'))[0]).toBe('file');
  const next = new Date(Date.now() + 2 * 86_400_000).toISOString().slice(0, 10);
  expect(await bringIn(next)).toEqual(['shipped', expect.stringContaining('still unprinted: #8001')]);
  // Only the label was bought. The parcel may leave tomorrow.
  await move(id, 'printing');
  expect((await bringIn('1/3/26'))[0]).toBe('printing');
  expect((await bringIn(next))[0]).toBe('printing');
});

test('an order that was printed while another print file was being made for it keeps its file', async () => {
  const { id } = await order();
  const make = (from?: OrderStatus) =>
    shop.calls.order_file(id, [{ stl: join(shop.dir, 'Models', 'vase', 'plate_1.stl') }], undefined, from);
  const { file } = good(await make('new')).order;
  good(await shop.calls.plate_is(id, file!.plates[0]!.id, 'printed'));
  expect(await make('new')).toMatchObject({
    ok: false,
    error: expect.stringContaining(`went on to "${STEPS[PRINTED].word}"`),
  });
  expect(good(await make(PRINTED)).order.status).toBe('file');
});

test('the seller is warned if a file moves an unprinted order to Shipped, because its label was bought early', async () => {
  const day = (ago: number) => dayKey(Date.now() - ago * 86_400_000);
  const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Date Shipped';
  const bringIn = async (...sent: string[]) => {
    const rows = sent.map((date, i) => `${day(9)},${8001 + i},${i},Vase,1,5,${date}`);
    return (await shop.bringIn([head, ...rows].join('\n'))).preview.warnings.join();
  };
  // A seller who never moves orders on the board gets no warning.
  expect(await bringIn('', '', day(1))).not.toContain('label');
  await move(good(await shop.calls.orders('8002')).orders[0]!.id, 'done');
  expect(await bringIn(day(0), day(0), day(1), day(1), day(8))).toContain('not printed here: #8001, #8004.');
  // A seller who imports a file once a week has sent most orders before that, and gets no warning either.
  const rows = Array.from({ length: 5 }, (_, i) => `${day(0)},${8101 + i},${i},Vase,1,5,${day(0)}`);
  await shop.bringIn([head, ...rows].join('\n'));
  expect(await bringIn(day(0), day(0), day(1), day(1), day(8), day(0))).not.toContain('label');
});

test('shipped orders leave the board after two weeks, but never an order with open work', async () => {
  const old = await order();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 14 * 86_400_000 });
  const sent = await order();
  await move(sent.id, 'shipped');
  vi.useRealTimers();
  const { board, orderCount, reports } = good(await shop.calls.state());
  expect([board.map(({ id }) => id), orderCount, reports.all.sales]).toEqual([[old.id], 2, 2]);
  // The parcel got lost, so the order is printed once more.
  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  const { file } = good(await shop.calls.order_file(sent.id, [{ stl }])).order;
  const onBoard = async () =>
    good(await shop.calls.state()).board.find(({ id }) => id === sent.id)?.statusWord;
  expect(await onBoard()).toBe('Shipped');
  // The pieces are printed and have to be sent.
  good(await shop.calls.plate_is(sent.id, file!.plates[0]!.id, 'printed'));
  expect(await onBoard()).toBe(STEPS[PRINTED].word);
});

test.each([
  ['999000000000000101', '"999000000000000101\t"'],
  ['900000001', '900000001'],
  ['0034043', '"0034043\t"'],
  ['Ring;=1+1', '"Ring;=1+1"'],
  ['Ring\t=1+1', '"Ring\t=1+1"'],
])('the accountant’s file has %j as one cell in any spreadsheet', (value, written) => {
  expect(cell(value)).toBe(written);
});

test('amounts can also be added up in a German spreadsheet', () => {
  expect(toCSV([['Vase, blue', 1234.5, -3]], 'de-DE')).toBe('\ufeff"Vase, blue";"1234,5";-3\r\n');
});

test('the accountant’s file has every order of the range, and no text runs as a formula', async () => {
  const { id } = await order();
  // A date field returns this if the seller types 3/7/26.
  good(await shop.calls.order_save({ id, date: '0026-03-07', tracking: '+49 "1"', ref: '=SUM(A1)' }));
  good(await shop.calls.order_save({ date: '2026-04-01', items: [{ name: 'x', total: 5 }] }));
  await move(id, 'cancelled');
  shop.pick(join(shop.dir, 'sales.csv'));
  expect(await shop.calls.export('2026-03-01', '2026-03-31')).toEqual({
    ok: true,
    rows: 1,
    name: 'sales.csv',
  });
  const [header, row, end] = readFileSync(join(shop.dir, 'sales.csv'), 'utf8').split('\r\n');
  expect(header!.startsWith('\ufeffDate,Platform,Order number,')).toBe(true);
  expect(row).toBe(
    `2026-03-07,Other / by hand,'=SUM(A1),Canceled,1 x vase!,1,25,0,0,0,0,0,0.61,0.05,0.05,0,0,0.03,0,0,USD,,"'+49 ""1"""`,
  );
  expect(end).toBe('');
});

test.each([
  [['stock_add', 'spools', 'sp000000000000', 1], "That item isn't in your stock anymore."],
  [['stock_save', 'constructor', {}], 'Unknown kind of stock.'],
  [['fees_reset', '__proto__'], 'Unknown fee table.'],
  [['order_status', 'or000000000000', 'done'], "That order isn't in your list anymore."],
  [['import_commit', 'constructor', {}], 'Pick the file again (the preview is too old).'],
])('the call %j fails with a text for the seller', async ([name, ...args], error) => {
  const call = (shop.calls as unknown as Record<string, (...args: unknown[]) => unknown>)[String(name)]!;
  expect(await call(...args)).toEqual({ ok: false, error });
});

test('the profits of all products add up to the cent', async () => {
  const recipe = { colors: [{ spool, grams: 7.77 }], hours: 1.3 };
  for (const name of ['Ring', 'Bowl']) good(await shop.calls.product_save({ name, recipe }));
  const items = [
    { name: 'Vase', qty: 1, total: 3.35 },
    { name: 'Ring', qty: 2, total: 3.35 },
    { name: 'Bowl', qty: 3, total: 3.33 },
  ];
  for (const shipping of [1.01, 2.02, 3.03, 4.04, 5.05])
    good(await shop.calls.order_save({ source: 'etsy', shipping, items }));
  const { revenue, profit, perProduct } = good(await shop.calls.report(null, null)).report;
  const sum = (key: 'revenue' | 'profit') => r2(perProduct.reduce((all, line) => all + line[key], 0));
  expect([sum('revenue'), sum('profit')]).toEqual([revenue, profit]);
});

test('a set takes stock and has costs for all its pieces, but only one box', async () => {
  const box = good(await shop.calls.stock_save('packaging', { name: 'Box', qty: 9, unitCost: 0.5 })).item.id;
  good(await shop.calls.product_save({ id: vase, recipe: { packaging: [{ id: box, qty: 1 }] } }));
  const items = [{ name: 'vase!', qty: 2, total: 90, variations: 'Size:10 cm,Quantity:Set of 3' }];
  const { id, money } = good(await shop.calls.order_save({ items })).order;
  const stl = join(shop.dir, 'Models', 'vases.stl');
  mkdirSync(join(shop.dir, 'Models'), { recursive: true });
  writeFileSync(stl, Buffer.alloc(100));
  const piece = { code: null, name: 'vase!', productId: vase, count: 6, design: null };
  good(await shop.calls.order_file(id, [{ stl }], { note: '', items: [], pieces: [piece] }));
  const { order } = await move(id, 'done');
  expect(await stock()).toEqual({ grams: 1000 - 6 * 30.25, magnets: 7 });
  expect(good(await shop.calls.state()).packaging[0]!.qty).toBe(7);
  expect(order.money.costs).toBe(r2(3 * (money.costs - 1) + 1));
  expect(good(await shop.calls.report(null, null)).report.topProducts[0]!.profit).toBe(order.money.profit);
});

/**
 * Each piece has a ring for $1, and a box costs $2. `events`: how many pieces each print file makes, and the steps of
 * the order. A negative number: the file is replaced before it's printed.
 */
test.each([
  ['one of two broke before it was sent', '', 2, [2, 'done', 1, 'done'], { pieces: 3, rings: 2, boxes: 2 }],
  ['one of two got lost on its way', '', 2, [2, 'shipped', 1], { pieces: 3, rings: 3, boxes: 3 }],
  [
    'one of a set broke before it was sent',
    'Set of 4',
    1,
    [4, 'done', 1, 'done'],
    { pieces: 5, rings: 4, boxes: 1 },
  ],
  ['one of a set got lost on its way', 'Set of 4', 1, [4, 'shipped', 1], { pieces: 5, rings: 5, boxes: 2 }],
  [
    'two of a set got lost, one after the other',
    'Set of 4',
    1,
    [4, 'shipped', 1, 'shipped', 1],
    { pieces: 6, rings: 6, boxes: 3 },
  ],
  [
    'one of two broke, then the parcel got lost',
    '',
    2,
    [2, 'done', 1, 'shipped', 2],
    { pieces: 5, rings: 4, boxes: 4 },
  ],
  [
    'one of a set broke, and later one got lost',
    'Set of 4',
    1,
    [4, 'done', 1, 'shipped', 1],
    { pieces: 6, rings: 5, boxes: 2 },
  ],
  ['both broke, one after the other', '', 2, [2, 'done', 1, 1, 'done'], { pieces: 4, rings: 2, boxes: 2 }],
  [
    'a set got another name when it was done',
    'Set of 4',
    1,
    [4, 'done', 4, 'done'],
    { pieces: 8, rings: 4, boxes: 1 },
  ],
  [
    'a set got another name before it was printed',
    'Set of 4',
    1,
    [-4, 4, 'done'],
    { pieces: 4, rings: 4, boxes: 1 },
  ],
] as const)(
  '%s: stock and costs include everything that was made',
  async (_, variations, qty, events, used) => {
    const save = async (kind: 'parts' | 'packaging', unitCost: number) =>
      good(await shop.calls.stock_save(kind, { name: kind, qty: 90, unitCost })).item.id;
    const [ring, box] = [await save('parts', 1), await save('packaging', 2)];
    const recipe = { parts: [{ id: ring, qty: 1 }], packaging: [{ id: box, qty: 1 }] };
    good(await shop.calls.product_save({ id: vase, recipe }));
    const sold = { name: 'vase!', qty, total: 90, variations };
    const { id } = good(await shop.calls.order_save({ items: [sold] })).order;
    const stl = join(shop.dir, 'Models', 'vases.stl');
    mkdirSync(join(shop.dir, 'Models'), { recursive: true });
    writeFileSync(stl, Buffer.alloc(100));
    for (const event of events) {
      if (typeof event === 'string') await move(id, event);
      else {
        const piece = { code: null, name: 'vase!', productId: vase, count: Math.abs(event), design: null };
        const madeFor = { note: '', items: [{ count: qty, names: '', file: '' }], pieces: [piece] };
        const { order } = good(await shop.calls.order_file(id, [{ stl }], madeFor));
        if (event > 0) good(await shop.calls.plate_is(id, order.file!.plates[0]!.id, 'printed'));
      }
    }
    const { spools, parts, packaging } = good(await shop.calls.state());
    expect({
      pieces: (1000 - spools[0]!.grams) / 30.25,
      rings: 90 - parts[1]!.qty,
      boxes: 90 - packaging[0]!.qty,
    }).toEqual(used);
    const { costParts } = good(await shop.calls.orders(id)).orders[0]!.money;
    expect([costParts.parts, costParts.packaging / 2]).toEqual([used.rings, used.boxes]);
    expect(costParts.material).toBeCloseTo(used.pieces * 0.605, 1);
  },
);

test.each([
  ['one piece is printed, and four are wanted', [1, 'file', 4, 'printed', 'file'], 5],
  [
    'one of three printed pieces is sent, gets lost and is made again',
    [3, 'file', 'printed', 1, 'shipped', 'file'],
    2,
  ],
] as const)('%s: the order’s costs count the right pieces', async (_, events, pieces) => {
  const { id, items } = await order();
  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  const seen = async () => good(await shop.calls.orders(id)).orders[0]!;
  for (const event of events)
    if (typeof event === 'number')
      good(await shop.calls.order_save({ id, items: [{ ...items[0]!, qty: event }] }));
    else if (event === 'shipped') await move(id, event);
    else if (event === 'printed')
      good(await shop.calls.plate_is(id, (await seen()).file!.plates[0]!.id, event));
    else {
      const made = madeForPieces(await seen(), good(await shop.calls.order_pieces(id)).pieces, []);
      good(await shop.calls.order_file(id, [{ stl }], made));
    }
  expect((await seen()).money.costParts.material).toBeCloseTo(pieces * 0.605, 1);
});

test('canceled pieces earn their product nothing', async () => {
  good(await shop.calls.product_save({ name: 'Ring' }));
  const items = [
    { name: 'Vase', total: 25 },
    { name: 'Ring', total: 10, canceled: 1 },
  ];
  good(await shop.calls.order_save({ shipping: 5, discount: 10, items }));
  const { perProduct } = good(await shop.calls.report(null, null)).report;
  expect(perProduct).toMatchObject([
    { name: 'Vase', qty: 1, revenue: 30 },
    { name: 'Ring', qty: 0, revenue: 0 },
  ]);
});

test.each([
  [24, 6],
  [27, 3],
  [30, 0],
])('of $30 paid, a typed refund of $%i lowers the totals until it is corrected', async (discount, left) => {
  const { id } = await order();
  good(await shop.calls.order_save({ id, shipping: 5 }));
  const revenue = async (typed: number) =>
    good(await shop.calls.order_save({ id, discount: typed })).order.money.revenue;
  expect([await revenue(discount), await revenue(3)]).toEqual([left, 27]);
});

test('totals that mix currencies say so, until the shop uses the orders’ currency', async () => {
  const head = 'Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Currency';
  await shop.bringIn(`${head}\n1/2/26,8001,1,Vase,1,5,GBP\n1/2/26,8002,2,Vase,1,5,USD`);
  const mixed = async () => good(await shop.calls.report(null, null)).report.foreign;
  expect(await mixed()).toEqual({ GBP: 1 });
  good(await shop.calls.settings({ currency: 'GBP' }));
  expect(await mixed()).toEqual({ USD: 1 });
});

test('other features can read the shop while it is open', async () => {
  const { id } = await order(2);
  expect(myShop().orders.setStatus(id, 'packed')).toMatchObject({
    ok: true,
    order: { statusWord: 'Packed' },
  });
  expect(myShop().orders.setStatus('gone', 'packed')).toMatchObject({ ok: false });
  expect(myShop().orders.list({ status: ['packed', 'new'] })).toHaveLength(1);
  expect(myShop().orders.list({ status: 'new' })).toEqual([]);
  expect(myShop().summary()).toMatchObject({
    sales: 1,
    revenue: 50,
    topProducts: [{ name: 'Vase', qty: 2 }],
  });
});

test.each(['a piece that is its own plate', 'one of several on a plate'])(
  "an order's file is outdated once %s was changed in the 3D Workshop",
  async (where) => {
    const place = (...names: string[]) => join(shop.dir, 'Models', ...names);
    const shape = Buffer.alloc(134);
    shape.writeUInt32LE(1, 80);
    const save = (folder: string, name: string) => {
      mkdirSync(place(folder), { recursive: true });
      for (const ending of ['blend', 'glb', 'stl']) writeFileSync(place(folder, `${name}.${ending}`), shape);
      return place(folder, `${name}.stl`);
    };
    const piece = save('tag', 'model');
    const plate = where.includes('several') ? save('order', 'plate_1') : piece;
    if (plate !== piece) await notePieces(place('order'), [save('vase', 'model'), piece]);
    shop.pick(save('vase', 'model'));
    good(await shop.calls.product_model(vase));
    const one = good(
      await shop.calls.order_save({ items: [{ name: 'Tag' }], note: 'QX1-TYE5-0-Eva-CE' }),
    ).order;
    const pieces = [{ code: one.codes[0]!, design: 'Tag', productId: null, name: 'Tag', count: 1 }];
    const make = async (stl: string) => {
      const { order } = good(await shop.calls.order_file(one.id, [{ stl }], madeForPieces(one, pieces, [])));
      return [order, await shop.calls.plate_job(one.id, order.file!.plates[0]!.id)] as const;
    };
    const isTold = async () => isOutdated((await make(plate))[0], good(await shop.calls.state()));

    // Changing the product's own model doesn't count, because the seller chooses its version under Products.
    save('vase', 'model_v2');
    expect(await isTold()).toBe(false);
    const mended = save('tag', 'model_v2');
    expect(await isTold()).toBe(true);
    expect((await make(plate))[1]).toMatchObject({
      ok: false,
      error: expect.stringContaining('Make the file'),
    });
    expect((await make(mended))[1]).toMatchObject({ ok: true });
  },
);

test('an order prints its plate as its seller changed it in the 3D Workshop', async () => {
  const dir = join(shop.dir, 'Models', 'order');
  const save = (...names: string[]) => {
    mkdirSync(join(dir, ...names.slice(0, -1)), { recursive: true });
    writeFileSync(join(dir, ...names), '');
    return join(dir, ...names);
  };
  const version = (name: string) =>
    ['blend', 'glb', 'stl'].map((ending) => save(`${name}.${ending}`)).at(-1)!;
  version('model');
  const first = [save('plate_1.stl'), save('plate_2.stl')];
  await notePieces(dir, [join(shop.dir, 'Models', 'tag', 'model.stl')]);
  const { id } = await order();
  const stls = first.map((stl) => ({ stl }));
  const made = good(await shop.calls.order_file(id, stls)).order.file!.plates;
  good(await shop.calls.plate_is(id, made[0]!.id, 'printed'));
  const plates = async () => good(await shop.calls.state()).board[0]!.file!.plates.map(({ stl }) => stl);
  expect(await plates()).toEqual(first);

  version('model_v2');
  const second = ['plate_1.stl', 'plate_2.stl'].map((name) => save('model_v2_plates', name));
  // A page that still shows the plate's first version gets an error.
  expect(await shop.calls.plate_job(id, made[1]!.id)).toMatchObject({ ok: false });
  expect(await plates()).toEqual([first[0], second[1]]);

  good(await shop.calls.order_file(id, [{ stl: first[0]! }]));
  rmSync(first[1]!);
  rmSync(join(dir, 'model_v2_plates'), { recursive: true });
  expect(await plates()).toEqual([join(dir, 'model_v2.stl')]);
  // The new version's STL is still being saved or synced.
  save('model_v3.blend');
  save('model_v3.glb');
  expect(await plates()).toEqual([join(dir, 'model_v2.stl')]);
  save('model_v3.stl');
  expect(await plates()).toEqual([join(dir, 'model_v3.stl')]);
});

test('the seller is told if a product has a newer version than the one that is printed', async () => {
  const stl = join(shop.dir, 'Models', 'vase', 'model.stl');
  mkdirSync(join(shop.dir, 'Models', 'vase'), { recursive: true });
  const shape = Buffer.alloc(134);
  shape.writeUInt32LE(1, 80);
  writeFileSync(stl, shape);
  const noteFor = async (file: string) => {
    shop.pick(file);
    good(await shop.calls.product_model(vase));
    return good(await shop.calls.state()).products[0]!.newer;
  };
  expect(await noteFor(stl)).toBe('');
  for (const name of ['model_v2.stl', 'model_v10.stl', 'model_v11_mini.stl'])
    writeFileSync(join(shop.dir, 'Models', 'vase', name), shape);
  for (const version of ['model', 'model_v2', 'model_v10'])
    for (const ending of ['blend', 'glb'])
      writeFileSync(join(shop.dir, 'Models', 'vase', `${version}.${ending}`), '');
  expect(await noteFor(stl)).toMatch(
    /^"Vase" is in this file as it was .* pick model_v10\.stl in the folder "vase"/,
  );
  expect(await noteFor(join(shop.dir, 'Models', 'vase', 'model_v10.stl'))).toBe('');

  const page = join(shop.dir, 'sign-in.stl');
  writeFileSync(page, '<html>'.repeat(40));
  shop.pick(page);
  expect(await shop.calls.product_model(vase)).toMatchObject({
    error: expect.stringMatching(/^sign-in\.stl looks damaged/),
  });

  // 3D programs that use meters write 8 cm as 0.08.
  const inMeters = join(shop.dir, 'meters.stl');
  const corners = ['0 0 0', '0.08 0 0', '0 0.05 0'].map((at) => `vertex ${at}\n`).join('');
  const wall = `facet normal 0 0 1\nouter loop\n${corners}endloop\nendfacet\n`;
  for (const [size, answer] of [
    [wall, { error: expect.stringMatching(/^meters\.stl is smaller than 1 mm/) }],
    [wall.replaceAll('0.0', '0'), { ok: true, size: [8, 5, 0] }],
    [wall.replaceAll('0.0', '8,'), { error: expect.stringMatching(/^meters\.stl is written so/) }],
    [wall.toUpperCase(), { error: expect.stringMatching(/^meters\.stl is written so/) }],
  ] as const) {
    writeFileSync(inMeters, `solid\n${size}endsolid\n`);
    shop.pick(inMeters);
    expect(await shop.calls.product_model(vase)).toMatchObject(answer);
  }
  // An interrupted download.
  writeFileSync(inMeters, `solid\n${wall.repeat(20)}`);
  expect(await shop.calls.product_model(vase)).toMatchObject({
    error: expect.stringMatching(/looks damaged/),
  });
});

test('working out what many orders earn doesn’t block the rest of Pelmora', async () => {
  const row = (i: number) => `01/02/26,${5000 + i},${7000 + i},Vase,1,25,25`;
  const rows = Array.from({ length: 400 }, (_, i) => row(i));
  await shop.bringIn(
    `Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price,Item Total\n${rows.join('\n')}\n`,
  );
  // This changes the costs of all orders.
  good(await shop.calls.settings({ kwh: 0.5 }));
  let [ms, turns] = [0, 0];
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (ms += 20));
  onTestFinished(() => clock.mockRestore());
  const others = setInterval(() => turns++, 0);
  good(await shop.calls.state());
  clearInterval(others);
  expect(turns).toBeGreaterThan(0);
});
