import { copyFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import { syncBackup } from '../../../e2e/services/sync.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { OrderForm } from '../../money/core/channels.js';
import { BOOK_VERSION } from '../../money/core/book_version.js';
import { SHOP_BOOK } from '../../money/core/data.js';
import { doubtsOf } from '../../money/core/merge_orders.js';
import { good, openShop } from '../../money/fixtures/open_shop.js';
import { item, type Rec } from '../core/records.js';
import { openComputer, pair, type Computer } from '../fixtures/open_computer.js';
import { replaceOffice } from './replacing.js';
import { openRoom } from './room.js';
import { digest, secretsOf } from './secrets.js';
import { openService } from './service.js';

let services: Services;
beforeAll(async () => {
  services = await startServices();
});
afterAll(() => services.close());

type Shop = ReturnType<typeof openShop>;
const state = async (shop: Shop) => good(await shop.calls.state());

/** Two computers with one shop: 1000 g of filament, 50 boxes, and a vase that takes 100 g and a box. */
async function twoShops() {
  const [a, b] = [openComputer(services, 'aaaa'), openComputer(services, 'bbbb', { settings: {} })];
  const { calls } = openShop(a.dir);
  const spool = good(await calls.stock_save('spools', { material: 'PLA', color: 'Teal', grams: 1000 })).item
    .id;
  const box = good(await calls.stock_save('packaging', { name: 'Box', qty: 50 })).item.id;
  const recipe = { colors: [{ spool, grams: 100 }], packaging: [{ id: box, qty: 1 }] };
  const vase = good(await calls.product_save({ name: 'Vase', price: 25, recipe })).product.id;
  const order = good(await calls.order_save({ items: [{ name: 'Vase', qty: 1 }] }));
  await pair(a, b);
  return { a, b, spool, box, vase, order: order.order.id };
}

/** Syncs until both computers have everything, checks that they agree, and returns what they have. */
async function syncBoth(a: Computer, b: Computer) {
  for (const computer of [a, b, a, b, a]) await computer.restart();
  const [mine, theirs] = [await state(openShop(a.dir)), await state(openShop(b.dir))];
  // `cameIn` may differ: it's when this computer brought in the orders file.
  const withoutCameIn = ({ board }: typeof mine) => board.map((order) => ({ ...order, cameIn: 0 }));
  expect(withoutCameIn(theirs)).toEqual(withoutCameIn(mine));
  expect(theirs.spools).toEqual(mine.spools);
  expect(theirs.packaging).toEqual(mine.packaging);
  expect(a.sync.status().question ?? b.sync.status().question).toBeNull();
  return { ...mine, left: { grams: mine.spools[0]?.grams, boxes: mine.packaging[0]?.qty } };
}

test.each<
  [
    string,
    (shop: Shop, ids: { order: string; spool: string; box: string }, isFirst: boolean) => unknown,
    { grams: number; boxes: number },
  ]
>([
  [
    'finish the same order',
    ({ calls }, { order }) => calls.order_status(order, 'done'),
    { grams: 900, boxes: 49 },
  ],
  [
    'type the same count',
    ({ calls }, { box }) => calls.stock_save('packaging', { id: box, qty: 20 }),
    { grams: 1000, boxes: 20 },
  ],
  [
    'add a refill each',
    ({ calls }, { spool }) => calls.stock_add('spools', spool, 500),
    { grams: 2000, boxes: 50 },
  ],
  [
    'cancel and ship the same order',
    ({ calls }, { order }, isFirst) => calls.order_status(order, isFirst ? 'cancelled' : 'shipped'),
    { grams: 900, boxes: 49 },
  ],
  [
    'finish an order of their own each',
    async ({ calls }) => {
      const { order } = good(await calls.order_save({ items: [{ name: 'Vase', qty: 2 }] }));
      return calls.order_status(order.id, 'done');
    },
    { grams: 600, boxes: 46 },
  ],
  [
    'buy wax by the kilo, and use an eighth',
    async ({ calls }, { box }, isFirst) => {
      const name = isFirst ? 'Candle' : 'Soap';
      good(await calls.stock_add('packaging', box, 2.5));
      good(await calls.product_save({ name, recipe: { packaging: [{ id: box, qty: 0.125 }] } }));
      const { order } = good(await calls.order_save({ items: [{ name, qty: 3 }] }));
      return calls.order_status(order.id, 'done');
    },
    { grams: 1000, boxes: 54.25 },
  ],
])('both computers %s', async (_, work, left) => {
  const { a, b, ...ids } = await twoShops();
  await b.restart();
  good((await work(openShop(a.dir), ids, true)) as { ok: boolean });
  good((await work(openShop(b.dir), ids, false)) as { ok: boolean });
  expect((await syncBoth(a, b)).left).toEqual(left);
});

test.each([4, 13])(
  'no refill of three computers is lost or counted twice when the server goes back to old backups (seed %i)',
  async (seed) => {
    let dice = seed * 7919;
    const roll = (sides: number) => (dice = (dice * 48_271) % 2_147_483_647) % sides;
    const { a, b, spool } = await twoShops();
    const c = openComputer(services, 'cccc', { settings: {} });
    expect(await c.sync.join(a.syncCode)).toEqual({ ok: true });
    const computers = [a, b, c];
    for (const computer of computers) await computer.restart();
    let grams = 1000;
    let restore = () => {};
    for (let step = 0; step < 30; step++) {
      const computer = computers[roll(3)]!;
      const what = roll(10);
      if (what < 4) {
        const more = (1 + roll(9)) * 10;
        good(await openShop(computer.dir).calls.stock_add('spools', spool, more));
        grams += more;
      } else if (what < 8) await computer.restart();
      else if (what === 8) restore = syncBackup();
      else {
        restore();
        restore = () => {};
      }
    }
    for (const computer of [...computers, ...computers]) await computer.restart();
    for (const computer of computers)
      expect((await state(openShop(computer.dir))).spools[0]!.grams).toBe(grams);
  },
);

test('an order takes its stock once, even if both computers cancel or remove it and one finishes it after all', async () => {
  const { a, b, order } = await twoShops();
  const { calls } = openShop(a.dir);
  const files = [1, 2].map((n) => ({ stl: join(a.dir, 'Models', `plate_${n}.stl`) }));
  const { file } = good(await calls.order_file(order, files)).order;
  good(await calls.plate_is(order, file!.plates[0]!.id, 'printed'));
  await syncBoth(a, b);
  for (const { dir } of [a, b]) good(await openShop(dir).calls.order_status(order, 'cancelled'));
  expect((await syncBoth(a, b)).left).toEqual({ grams: 950, boxes: 50 });
  good(await openShop(b.dir).calls.order_status(order, 'done'));
  expect((await syncBoth(a, b)).left).toEqual({ grams: 900, boxes: 49 });
  for (const { dir } of [a, b]) good(await openShop(dir).calls.order_remove(order));
  expect((await syncBoth(a, b)).left).toEqual({ grams: 950, boxes: 50 });
});

test.each([
  ['removed', 1, { grams: 900, boxes: 49 }, { grams: 900, boxes: 50 }],
  ['changed', 1, { grams: 900, boxes: 49 }, { grams: 900, boxes: 50 }],
  ['removed', 2, { grams: 950, boxes: 50 }, { grams: 950, boxes: 50 }],
])(
  'an order that is removed on one computer and changed on the other takes its filament once: %s first, 1 of %i printed',
  async (first, plates, back, gone) => {
    const { a, b, order: id } = await twoShops();
    const { calls } = openShop(a.dir);
    const files = Array.from({ length: plates }, (_, i) => ({ stl: join(a.dir, 'Models', `${i}.stl`) }));
    const { file } = good(await calls.order_file(id, files)).order;
    good(await calls.plate_is(id, file!.plates[0]!.id, 'printed'));
    await syncBoth(a, b);
    good(await openShop(a.dir).calls.order_remove(id));
    good(await openShop(b.dir).calls.order_save({ id, note: 'For Ann' }));
    const { board, left } = await (first === 'removed' ? syncBoth(a, b) : syncBoth(b, a));
    expect(board[0]?.note).toBe('For Ann');
    expect(left).toEqual(back);
    good(await openShop(b.dir).calls.order_remove(id));
    expect((await syncBoth(a, b)).left).toEqual(gone);
  },
);

test('an order that was removed on both computers stays removed, whatever each had changed before', async () => {
  const { a, b, order: id } = await twoShops();
  await b.restart();
  good(await openShop(b.dir).calls.order_save({ id, note: 'For Ann' }));
  await b.restart();
  good(await openShop(b.dir).calls.order_remove(id));
  good(await openShop(a.dir).calls.order_status(id, 'done'));
  good(await openShop(a.dir).calls.order_remove(id));
  expect(await syncBoth(a, b)).toMatchObject({ board: [], left: { grams: 1000, boxes: 50 } });
});

test('the amount typed last wins even if it is the old one, and the order shows what the other computer had', async () => {
  const { a, b, order: id } = await twoShops();
  await b.restart();
  good(await openShop(b.dir).calls.order_save({ id, shipping: 7 }));
  good(await openShop(a.dir).calls.order_save({ id, shipping: 0 }));
  const { board } = await syncBoth(a, b);
  expect(board[0]).toMatchObject({ shipping: 0 });
  expect(doubtsOf(board[0]!)).toEqual(['Another computer had the shipping "7.00".']);
});

test("a correction wins over the other computer's text, even if that computer's clock is an hour ahead", async () => {
  const { a, b, order: id } = await twoShops();
  const { now } = Date;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000);
  good(await openShop(b.dir).calls.order_save({ id, note: 'For Ann' }));
  clock.mockRestore();
  await syncBoth(a, b);
  good(await openShop(a.dir).calls.order_save({ id, note: 'For Anna' }));
  good(await openShop(b.dir).calls.order_save({ id, tracking: '9400' }));
  const { board } = await syncBoth(a, b);
  expect(board[0]).toMatchObject({ note: 'For Anna', tracking: '9400' });
  expect(board[0]!.doubts).toBeUndefined();
});

test('an order that another computer is printing or has canceled is not printed here', async () => {
  const { a, b, order } = await twoShops();
  const { calls } = openShop(a.dir);
  const stl = join(a.dir, 'Models', 'vase.stl');
  const { file } = good(await calls.order_file(order, [{ stl }])).order;
  const job = () => calls.plate_job(order, file!.plates[0]!.id);
  await syncBoth(a, b);
  a.sync.start();
  // The 3D file isn't here. It may still arrive from the computer that made it.
  rmSync(stl);
  expect(await job()).toMatchObject({ ok: false, error: expect.stringContaining('comes within a few') });
  writeFileSync(stl, 'solid');
  expect(await job()).toMatchObject({ ok: true });
  for (const [step, said] of [
    ['printing', 'is being printed'],
    ['cancelled', 'was canceled'],
  ] as const) {
    good(await openShop(b.dir).calls.order_status(order, step));
    await b.restart();
    expect(await job()).toMatchObject({ ok: false, error: expect.stringContaining(`${said} on another`) });
  }
  a.sync.stop();
});

test('a shop that was changed by a newer Pelmora is left alone, and its owner is told to update here', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  a.edit('money.json', (book) => Object.assign(book, { v: BOOK_VERSION + 1, orders: [] }));
  await a.restart();
  await b.restart();
  expect(b.json('money.json').orders).toHaveLength(1);
  expect(b.sync.status()).toMatchObject({ stuck: true, trouble: expect.stringContaining('Update Pelmora') });
});

test('when My shop replaces a damaged book by its backup, no order is lost on either computer', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  const book = join(a.dir, 'money.json');
  copyFileSync(book, `${book}.bak1`);
  const sell = async () => {
    const { order } = good(await openShop(a.dir).calls.order_save({ items: [{ name: 'Vase' }] }));
    good(await openShop(a.dir).calls.order_status(order.id, 'done'));
  };
  for (let i = 0; i < 3; i++) await sell();
  await syncBoth(a, b);
  writeFileSync(book, '{"v":2,"orders":[');
  // My shop is opened, but nothing is changed.
  await state(openShop(a.dir));
  expect((await syncBoth(a, b)).orderCount).toBe(4);
  writeFileSync(book, '{"v":2,"orders":[');
  await sell();
  const { orderCount, left } = await syncBoth(a, b);
  expect({ orderCount, ...left }).toEqual({ orderCount: 5, grams: 600, boxes: 46 });
});

test('a backup that the owner restores brings removed orders back, but undoes no shipping and no refill', async () => {
  const { a, b, order: sent, spool } = await twoShops();
  const { calls } = openShop(a.dir);
  const removed = good(await calls.order_save({ buyer: 'Ann', items: [{ name: 'Vase' }] })).order.id;
  await syncBoth(a, b);
  const backup = a.json('money.json');
  const there = openShop(b.dir).calls;
  good(await there.order_status(sent, 'shipped'));
  good(await there.order_remove(removed));
  good(await there.stock_add('spools', spool, 500));
  await syncBoth(a, b);
  replaceOffice(a.dir, new Map([[SHOP_BOOK, JSON.stringify(backup)]]), 'backup');
  const { board, left } = await syncBoth(a, b);
  expect(board.map(({ id, status }) => [id, status])).toEqual([
    [sent, 'shipped'],
    [removed, 'new'],
  ]);
  expect(left).toEqual({ grams: 1400, boxes: 49 });
});

test('a computer that joins while My shop is open shows the shared shop at once', async () => {
  const { a } = await twoShops();
  const joining = openComputer(services, 'cccc', { settings: {} });
  const open = openShop(joining.dir);
  expect((await state(open)).spools).toEqual([]);
  await pair(a, joining);
  expect((await state(open)).spools).toHaveLength(1);
  good(await open.calls.stock_save('parts', { name: 'Magnet', qty: 1 }));
  expect(await state(openShop(joining.dir))).toMatchObject({ spools: [{}], parts: [{}] });
});

test('orders from a file brought in on both computers appear once, even if one of them was typed before', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  const file = (from: number, to: number, shipping: string) => {
    const line = (ref: number) => `09/01/26,Vase,1,25.00,T${ref},${ref},${shipping}`;
    const rows = Array.from({ length: to - from + 1 }, (_, i) => line(to - i));
    return ['Sale Date,Item Name,Quantity,Price,Transaction ID,Order ID,Order Shipping', ...rows].join('\n');
  };
  const typed: OrderForm = { source: 'etsy', ref: '#8001', buyer: 'Ann', items: [{ name: 'Vase' }] };
  good(await openShop(a.dir).calls.order_save(typed));
  await openShop(a.dir).bringIn(file(8002, 8030, '4.50'));
  await openShop(b.dir).bringIn(file(8001, 8030, ''));
  const { orderCount, board } = await syncBoth(a, b);
  expect(orderCount).toBe(31);
  expect(board.filter(({ buyer }) => buyer === 'Ann')).toHaveLength(1);
  // In the other computer's file, the shipping column was empty.
  expect(board.filter(({ shipping }) => shipping === 4.5)).toHaveLength(29);
});

test.each([
  ['EtsySoldOrderItems2025-9.csv', 'EtsySoldOrders2025-9.csv'],
  ['EtsySoldOrders2025-9.csv', 'EtsySoldOrderItems2025-9.csv'],
])(
  '%s on one computer and %s on the other give the same orders as both files on one computer',
  async (first, second) => {
    const { a, b } = await twoShops();
    await b.restart();
    await openShop(a.dir).bringIn(first);
    await openShop(b.dir).bringIn(second);
    const singleShop = openShop();
    for (const file of [first, second]) await singleShop.bringIn(file);
    const etsyOrders = ({ board }: Pick<Awaited<ReturnType<typeof state>>, 'board'>) =>
      board
        .filter(({ source }) => source === 'etsy')
        .map(({ ref, status, items, codes, money }) => ({ ref, status, items, codes, money }))
        .sort((x, y) => Number(x.ref) - Number(y.ref));
    const both = etsyOrders(await syncBoth(a, b));
    expect(both).toHaveLength(6);
    expect(both).toEqual(etsyOrders(await state(singleShop)));
    // There is no file about replaced values.
    expect(readdirSync(b.docs)).toEqual([]);
  },
);

test('a sale typed on one computer and brought in on the other is reported as counted twice', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  const typed = { ref: '#9000000106', items: [{ name: 'Tidy' }] };
  const { order } = good(await openShop(a.dir).calls.order_save(typed));
  await openShop(b.dir).bringIn('EtsySoldOrderItems2025-9.csv');
  const { reports } = await syncBoth(a, b);
  expect(reports.all.twice).toEqual([{ id: order.id, ref: '9000000106' }]);
  good(await openShop(b.dir).calls.order_remove(order.id));
  expect((await syncBoth(a, b)).reports.all.twice).toEqual([]);
});

test('orders that came in on one computer are linked to a product that was added on the other', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  good(await openShop(a.dir).calls.product_save({ name: 'Lamp' }));
  const { order } = good(
    await openShop(b.dir).calls.order_save({ items: [{ name: 'Vase' }, { name: 'Lamp' }] }),
  );
  good(await openShop(b.dir).calls.order_link(order.id, 0, null));
  await b.restart();
  // The item that the owner unlinked from its product stays unlinked.
  const { board, products } = await syncBoth(a, b);
  expect(board.find(({ id }) => id === order.id)!.items.map(({ productId }) => productId)).toEqual([
    null,
    products[1]!.id,
  ]);
});

test.each<[string, (shop: Shop, order: string, product: string) => unknown]>([
  ['adds a product for it', ({ calls }) => calls.product_save({ name: 'Gift' })],
  ['links another item of it', ({ calls }, order, product) => calls.order_link(order, 2, product)],
])('a sent order doesn’t use the new roll when another computer %s', async (_, change) => {
  const { a, b, spool, order } = await twoShops();
  const card = good(await openShop(a.dir).calls.product_save({ name: 'Postcard' })).product.id;
  const items = [{ name: 'Vase' }, { name: 'Gift' }, { name: 'Card' }, { name: 'Bag' }];
  good(await openShop(a.dir).calls.order_save({ id: order, items }));
  good(await openShop(a.dir).calls.order_status(order, 'shipped'));
  const { calls } = openShop(a.dir);
  good(await calls.stock_remove('spools', spool));
  good(await calls.stock_save('spools', { material: 'PLA', color: 'Teal', grams: 1000 }));
  await syncBoth(a, b);
  good(await openShop(a.dir).calls.order_link(order, 3, card));
  good((await change(openShop(b.dir), order, card)) as { ok: boolean });
  expect((await syncBoth(a, b)).left).toEqual({ grams: 1000, boxes: 49 });
});

test.each([true, false])(
  'when one computer removes stock and the other enters the same anew, products use the new stock (removed on the first: %s)',
  async (isFirst) => {
    const { a, b, spool, box, order } = await twoShops();
    await b.restart();
    const [remover, other] = (isFirst ? [a, b] : [b, a]).map(({ dir }) => openShop(dir).calls) as [
      Shop['calls'],
      Shop['calls'],
    ];
    good(await remover.order_status(order, 'done'));
    good(await remover.stock_remove('spools', spool));
    good(await remover.stock_remove('packaging', box));
    const roll = { material: 'PLA', color: 'Teal', grams: 1000, costPerKg: 40 } as const;
    const newSpool = good(await other.stock_save('spools', roll)).item.id;
    const newBoxes = good(await other.stock_save('packaging', { name: 'Box', qty: 50, unitCost: 1 })).item.id;
    const { products, board } = await syncBoth(a, b);
    expect(products[0]!.recipe).toMatchObject({
      colors: [{ spool: newSpool, grams: 100 }],
      packaging: [{ id: newBoxes, qty: 1 }],
    });
    expect(products).toEqual((await state(openShop(b.dir))).products);
    // The order was made from the first roll, which cost $20 a kilo.
    expect(board[0]!.money.costParts).toMatchObject({ material: 2, packaging: 0 });
  },
);

test('a name that is added to a product on one computer links the orders that came in on the other', async () => {
  const { a, b, vase } = await twoShops();
  await b.restart();
  good(await openShop(a.dir).calls.product_save({ id: vase, match: ['Tall vase'] }));
  const { order } = good(await openShop(b.dir).calls.order_save({ items: [{ name: 'Tall vase' }] }));
  const { board } = await syncBoth(a, b);
  expect(board.find(({ id }) => id === order.id)!.items[0]!.productId).toBe(vase);
});

test.each([true, false])(
  'a name moved to another product stays there, even if the other computer adds a name to the first (first syncs first: %s)',
  async (isFirst) => {
    const { a, b, vase } = await twoShops();
    const [mine, theirs] = [() => openShop(a.dir).calls, () => openShop(b.dir).calls];
    const sell = async (calls: Shop['calls'], name: string) =>
      good(await calls.order_save({ items: [{ name }] })).order.id;
    const bowl = good(await mine().product_save({ name: 'Bowl' })).product.id;
    good(await mine().order_link(await sell(mine(), 'Gift'), 0, vase, true));
    await syncBoth(a, b);
    const [there, picked] = [await sell(theirs(), 'Gift'), await sell(theirs(), 'Gift')];
    good(await theirs().order_link(picked, 0, vase, true));
    good(await theirs().order_link(await sell(theirs(), 'Cup'), 0, vase, true));
    good(await mine().order_link(await sell(mine(), 'Gift'), 0, bowl, true));
    const { board, products } = await (isFirst ? syncBoth(a, b) : syncBoth(b, a));
    expect(products.map(({ match }) => match)).toEqual([['Cup'], ['Gift']]);
    const productOf = (order: string) => board.find(({ id }) => id === order)!.items[0]!.productId;
    expect([there, picked].map(productOf)).toEqual([bowl, vase]);
  },
);

test('an order whose items were changed on both computers asks about them', async () => {
  const { a, b, order } = await twoShops();
  await b.restart();
  for (const [computer, qty] of [
    [a, 2],
    [b, 3],
  ] as const)
    good(
      await openShop(computer.dir).calls.order_save({ id: order, items: [{ name: 'Vase', qty, total: 50 }] }),
    );
  const [vase] = (await syncBoth(a, b)).board;
  expect(vase!.items[0]!.qty).toBe(3);
  expect(doubtsOf(vase!)).toEqual(['Another computer had the items "2 x Vase".']);
  expect(readdirSync(b.docs)).toEqual([]);
});

test('a shop that was synced before orders held their own entries keeps every gram', async () => {
  const [a, b] = [openComputer(services, 'aaaa'), openComputer(services, 'bbbb', { settings: {} })];
  await pair(a, b);
  const secrets = secretsOf(a.syncCode);
  const room = openRoom(openService(`${services.url}/maker`, secrets), secrets, tempDir());
  const { signal } = new AbortController();
  await room.refresh(signal);
  const lines = (amount: number) => [{ kind: 'spools', id: 'sp00000001', amount }];
  const plates = [{ id: 'pl0000000001', state: 'printed' }];
  const order = { date: '2026-09-01', added: 1, status: 'done', file: { plates } };
  const took = { taken: lines(100), prints: { pl0000000001: lines(30) } };
  const old: Record<string, Rec> = {
    'book/version': { v: 34 },
    'spools/sp00000001': { id: 'sp00000001', counted: 1000, left: 900 },
    'orders/or00000001': { id: 'or00000001', ...order, ...took },
  };
  const items = new Map(Object.entries(old).map(([key, value]) => [key, item(value, digest)]));
  await room.send(new Map([['shop', items]]), 'cccc', '1', () => {}, signal);
  for (const computer of [a, b]) await computer.restart();
  expect((await syncBoth(a, b)).left).toEqual({ grams: 900 });
  good(await openShop(b.dir).calls.order_status('or00000001', 'cancelled'));
  expect((await syncBoth(a, b)).left).toEqual({ grams: 970 });
});

test('an order that an earlier book brought in as shipped takes no stock', async () => {
  const order = {
    id: 'or00008001',
    source: 'etsy',
    ref: '8001',
    date: '2026-09-01',
    status: 'shipped',
    items: [{ name: 'Vase', productId: 'pd00000001' }],
    history: [{ s: 'shipped', at: 1, file: true }],
    taken: [],
  };
  const a = openComputer(
    services,
    'aaaa',
    {},
    {
      v: 4,
      spools: [{ id: 'sp00000001', grams: 1000 }],
      products: [
        { id: 'pd00000001', name: 'Vase', recipe: { colors: [{ spool: 'sp00000001', grams: 100 }] } },
      ],
      orders: [order],
    },
  );
  const b = openComputer(services, 'bbbb');
  await openShop(b.dir).bringIn(
    'Sale Date,Item Name,Transaction ID,Order ID,Date Shipped\n09/01/26,Vase,1,8001,09/02/26',
  );
  await pair(a, b);
  const { orderCount, left } = await syncBoth(a, b);
  expect({ orderCount, grams: left.grams }).toEqual({ orderCount: 1, grams: 1000 });
});
