import { copyFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import { syncBackup } from '../../../e2e/services/sync.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { OrderForm } from '../../money/core/channels.js';
import { BOOK_VERSION } from '../../money/core/book_version.js';
import { SHOP_BOOK } from '../../money/core/data.js';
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

/** What both hold once they have exchanged everything: it must be the same. */
async function settled(a: Computer, b: Computer) {
  for (const one of [a, b, a, b, a]) await one.restart();
  const [mine, theirs] = [await state(openShop(a.dir)), await state(openShop(b.dir))];
  // When an orders file was brought in is each computer's own.
  const alike = ({ board }: typeof mine) => board.map((order) => ({ ...order, cameIn: 0 }));
  expect(alike(theirs)).toEqual(alike(mine));
  expect(theirs.spools).toEqual(mine.spools);
  expect(theirs.packaging).toEqual(mine.packaging);
  expect(a.sync.status().question ?? b.sync.status().question).toBeNull();
  return { ...mine, left: [mine.spools[0]?.grams, mine.packaging[0]?.qty] };
}

test.each<
  [
    string,
    (shop: Shop, ids: { order: string; spool: string; box: string }, first: boolean) => unknown,
    number[],
  ]
>([
  ['finish the same order', ({ calls }, { order }) => calls.order_status(order, 'done'), [900, 49]],
  [
    'type the same count',
    ({ calls }, { box }) => calls.stock_save('packaging', { id: box, qty: 20 }),
    [1000, 20],
  ],
  ['add a refill each', ({ calls }, { spool }) => calls.stock_add('spools', spool, 500), [2000, 50]],
  [
    'cancel and ship the same order',
    ({ calls }, { order }, first) => calls.order_status(order, first ? 'cancelled' : 'shipped'),
    [900, 49],
  ],
  [
    'finish an order of their own each',
    async ({ calls }) => {
      const { order } = good(await calls.order_save({ items: [{ name: 'Vase', qty: 2 }] }));
      return calls.order_status(order.id, 'done');
    },
    [600, 46],
  ],
  [
    'buy wax by the kilo, and use an eighth',
    async ({ calls }, { box }, first) => {
      const name = first ? 'Candle' : 'Soap';
      good(await calls.stock_add('packaging', box, 2.5));
      good(await calls.product_save({ name, recipe: { packaging: [{ id: box, qty: 0.125 }] } }));
      const { order } = good(await calls.order_save({ items: [{ name, qty: 3 }] }));
      return calls.order_status(order.id, 'done');
    },
    [1000, 54.25],
  ],
])('both computers %s', async (_, work, left) => {
  const { a, b, ...ids } = await twoShops();
  await b.restart();
  good((await work(openShop(a.dir), ids, true)) as { ok: boolean });
  good((await work(openShop(b.dir), ids, false)) as { ok: boolean });
  expect((await settled(a, b)).left).toEqual(left);
});

test.each([4, 13])(
  'the server goes back to old backups while three computers refill a spool (%i)',
  async (seed) => {
    let dice = seed * 7919;
    const roll = (sides: number) => (dice = (dice * 48_271) % 2_147_483_647) % sides;
    const { a, b, spool } = await twoShops();
    const c = openComputer(services, 'cccc', { settings: {} });
    expect(await c.sync.join(a.vault)).toEqual({ ok: true });
    const computers = [a, b, c];
    for (const one of computers) await one.restart();
    let grams = 1000;
    let restore = () => {};
    for (let step = 0; step < 30; step++) {
      const one = computers[roll(3)]!;
      const what = roll(10);
      if (what < 4) {
        const more = (1 + roll(9)) * 10;
        good(await openShop(one.dir).calls.stock_add('spools', spool, more));
        grams += more;
      } else if (what < 8) await one.restart();
      else if (what === 8) restore = syncBackup();
      else {
        restore();
        restore = () => {};
      }
    }
    for (const one of [...computers, ...computers]) await one.restart();
    for (const one of computers) expect((await state(openShop(one.dir))).spools[0]!.grams).toBe(grams);
  },
);

test('what was printed of an order is gone once, on whichever computers it is canceled and done after all', async () => {
  const { a, b, order } = await twoShops();
  const { calls } = openShop(a.dir);
  const files = [1, 2].map((n) => ({ stl: join(a.dir, 'Models', `plate_${n}.stl`) }));
  const { file } = good(await calls.order_file(order, files)).order;
  good(await calls.plate_is(order, file!.plates[0]!.id, 'printed'));
  await settled(a, b);
  for (const { dir } of [a, b]) good(await openShop(dir).calls.order_status(order, 'cancelled'));
  expect((await settled(a, b)).left).toEqual([950, 50]);
  good(await openShop(b.dir).calls.order_status(order, 'done'));
  expect((await settled(a, b)).left).toEqual([900, 49]);
  for (const { dir } of [a, b]) good(await openShop(dir).calls.order_remove(order));
  expect((await settled(a, b)).left).toEqual([950, 50]);
});

test.each([
  ['removed', 1, [900, 49], [900, 50]],
  ['changed', 1, [900, 49], [900, 50]],
  ['removed', 2, [950, 50], [950, 50]],
])(
  'an order that is removed on one computer and changed on the other takes its filament once: %s first, 1 of %i printed',
  async (first, plates, back, gone) => {
    const { a, b, order: id } = await twoShops();
    const { calls } = openShop(a.dir);
    const files = Array.from({ length: plates }, (_, i) => ({ stl: join(a.dir, 'Models', `${i}.stl`) }));
    const { file } = good(await calls.order_file(id, files)).order;
    good(await calls.plate_is(id, file!.plates[0]!.id, 'printed'));
    await settled(a, b);
    good(await openShop(a.dir).calls.order_remove(id));
    good(await openShop(b.dir).calls.order_save({ id, note: 'For Ann' }));
    const { board, left } = await (first === 'removed' ? settled(a, b) : settled(b, a));
    expect([board[0]?.note, left]).toEqual(['For Ann', back]);
    good(await openShop(b.dir).calls.order_remove(id));
    expect((await settled(a, b)).left).toEqual(gone);
  },
);

test('an order that was removed on both computers is gone, whatever each had done to it before', async () => {
  const { a, b, order: id } = await twoShops();
  await b.restart();
  good(await openShop(b.dir).calls.order_save({ id, note: 'For Ann' }));
  await b.restart();
  good(await openShop(b.dir).calls.order_remove(id));
  good(await openShop(a.dir).calls.order_status(id, 'done'));
  good(await openShop(a.dir).calls.order_remove(id));
  expect(await settled(a, b)).toMatchObject({ board: [], left: [1000, 50] });
});

test('an amount that is typed as it was stands, and the earlier one of the other computer is told', async () => {
  const { a, b, order: id } = await twoShops();
  await b.restart();
  good(await openShop(b.dir).calls.order_save({ id, shipping: 7 }));
  good(await openShop(a.dir).calls.order_save({ id, shipping: 0 }));
  const { board } = await settled(a, b);
  expect(board[0]).toMatchObject({ shipping: 0 });
  expect(Object.values(board[0]!.doubts ?? {}).join()).toContain('"7.00"');
});

test('who corrects what the other computer wrote is right, also when its clock is an hour ahead', async () => {
  const { a, b, order: id } = await twoShops();
  const { now } = Date;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000);
  good(await openShop(b.dir).calls.order_save({ id, note: 'For Ann' }));
  clock.mockRestore();
  await settled(a, b);
  good(await openShop(a.dir).calls.order_save({ id, note: 'For Anna' }));
  good(await openShop(b.dir).calls.order_save({ id, tracking: '9400' }));
  const { board } = await settled(a, b);
  expect(board[0]).toMatchObject({ note: 'For Anna', tracking: '9400' });
  expect(board[0]!.doubts).toBeUndefined();
});

test('an order that another computer prints or has canceled is not printed here too', async () => {
  const { a, b, order } = await twoShops();
  const { calls } = openShop(a.dir);
  const stl = join(a.dir, 'Models', 'vase.stl');
  const { file } = good(await calls.order_file(order, [{ stl }])).order;
  const job = () => calls.plate_job(order, file!.plates[0]!.id);
  await settled(a, b);
  a.sync.start();
  // Made on another computer, its file may still be on the way.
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

test('a damaged book that My shop opened from its backup takes no order from the other computer', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  const book = join(a.dir, 'money.json');
  copyFileSync(book, `${book}.bak1`);
  const sell = async () => {
    const { order } = good(await openShop(a.dir).calls.order_save({ items: [{ name: 'Vase' }] }));
    good(await openShop(a.dir).calls.order_status(order.id, 'done'));
  };
  for (let i = 0; i < 3; i++) await sell();
  await settled(a, b);
  writeFileSync(book, '{"v":2,"orders":[');
  // Looked at, and closed again without a change.
  await state(openShop(a.dir));
  expect((await settled(a, b)).orderCount).toBe(4);
  writeFileSync(book, '{"v":2,"orders":[');
  await sell();
  const { orderCount, left } = await settled(a, b);
  expect([orderCount, ...left]).toEqual([5, 600, 46]);
});

test('a backup that the owner restores brings removed orders back, and undoes nothing that was sent or filled up', async () => {
  const { a, b, order: sent, spool } = await twoShops();
  const { calls } = openShop(a.dir);
  const removed = good(await calls.order_save({ buyer: 'Ann', items: [{ name: 'Vase' }] })).order.id;
  await settled(a, b);
  const backup = a.json('money.json');
  const there = openShop(b.dir).calls;
  good(await there.order_status(sent, 'shipped'));
  good(await there.order_remove(removed));
  good(await there.stock_add('spools', spool, 500));
  await settled(a, b);
  replaceOffice(a.dir, new Map([[SHOP_BOOK, JSON.stringify(backup)]]), 'backup');
  const { board, left } = await settled(a, b);
  expect(board.map(({ id, status }) => [id, status])).toEqual([
    [sent, 'shipped'],
    [removed, 'new'],
  ]);
  expect(left).toEqual([1400, 49]);
});

test('a computer that joins while Pelmora runs has the shop at once', async () => {
  const { a } = await twoShops();
  const joining = openComputer(services, 'cccc', { settings: {} });
  const open = openShop(joining.dir);
  expect((await state(open)).spools).toEqual([]);
  await pair(a, joining);
  expect((await state(open)).spools).toHaveLength(1);
  good(await open.calls.stock_save('parts', { name: 'Magnet', qty: 1 }));
  expect(await state(openShop(joining.dir))).toMatchObject({ spools: [{}], parts: [{}] });
});

test('an orders file brought in on both computers is there once, a typed order of it too', async () => {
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
  const { orderCount, board } = await settled(a, b);
  expect(orderCount).toBe(31);
  expect(board.filter(({ buyer }) => buyer === 'Ann')).toHaveLength(1);
  // One of the files had lost its column.
  expect(board.filter(({ shipping }) => shipping === 4.5)).toHaveLength(29);
});

test.each([
  ['EtsySoldOrderItems2025-9.csv', 'EtsySoldOrders2025-9.csv'],
  ['EtsySoldOrders2025-9.csv', 'EtsySoldOrderItems2025-9.csv'],
])('%s on one computer and %s on the other make the orders that both make on one', async (first, second) => {
  const { a, b } = await twoShops();
  await b.restart();
  await openShop(a.dir).bringIn(first);
  await openShop(b.dir).bringIn(second);
  const alone = openShop();
  for (const file of [first, second]) await alone.bringIn(file);
  const known = ({ board }: Pick<Awaited<ReturnType<typeof state>>, 'board'>) =>
    board
      .filter(({ source }) => source === 'etsy')
      .map(({ ref, status, items, codes, money }) => ({ ref, status, items, codes, money }))
      .sort((x, y) => Number(x.ref) - Number(y.ref));
  const both = known(await settled(a, b));
  expect(both).toHaveLength(6);
  expect(both).toEqual(known(await state(alone)));
  // Nobody wrote anything that the owner would have to look at.
  expect(readdirSync(b.docs)).toEqual([]);
});

test('a sale typed on one computer and brought in on the other is told as counted twice', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  const typed = { ref: '#9000000106', items: [{ name: 'Tidy' }] };
  const { order } = good(await openShop(a.dir).calls.order_save(typed));
  await openShop(b.dir).bringIn('EtsySoldOrderItems2025-9.csv');
  const { reports } = await settled(a, b);
  expect(reports.all.twice).toEqual([{ id: order.id, ref: '9000000106' }]);
  good(await openShop(b.dir).calls.order_remove(order.id));
  expect((await settled(a, b)).reports.all.twice).toEqual([]);
});

test('a product made on one computer is found by the orders that came in on the other', async () => {
  const { a, b } = await twoShops();
  await b.restart();
  good(await openShop(a.dir).calls.product_save({ name: 'Lamp' }));
  const { order } = good(
    await openShop(b.dir).calls.order_save({ items: [{ name: 'Vase' }, { name: 'Lamp' }] }),
  );
  good(await openShop(b.dir).calls.order_link(order.id, 0, null));
  await b.restart();
  // What its owner took off a product stays so.
  const { board, products } = await settled(a, b);
  expect(board.find(({ id }) => id === order.id)!.items.map(({ productId }) => productId)).toEqual([
    null,
    products[1]!.id,
  ]);
});

test.each([true, false])(
  'stock that one computer removes gives way to what the other one entered meanwhile (the first removes it: %s)',
  async (isFirst) => {
    const { a, b, spool, box, order } = await twoShops();
    await b.restart();
    const [one, other] = (isFirst ? [a, b] : [b, a]).map(({ dir }) => openShop(dir).calls) as [
      Shop['calls'],
      Shop['calls'],
    ];
    good(await one.order_status(order, 'done'));
    good(await one.stock_remove('spools', spool));
    good(await one.stock_remove('packaging', box));
    const roll = { material: 'PLA', color: 'Teal', grams: 1000, costPerKg: 40 } as const;
    const next = good(await other.stock_save('spools', roll)).item.id;
    const boxes = good(await other.stock_save('packaging', { name: 'Box', qty: 50, unitCost: 1 })).item.id;
    const { products, board } = await settled(a, b);
    expect(products[0]!.recipe).toMatchObject({
      colors: [{ spool: next, grams: 100 }],
      packaging: [{ id: boxes, qty: 1 }],
    });
    expect(products).toEqual((await state(openShop(b.dir))).products);
    // It was made of the first roll, of $20 a kilo.
    expect(board[0]!.money.costParts).toMatchObject({ material: 2, packaging: 0 });
  },
);

test('a name that a product goes by on one computer finds the orders that came in on the other', async () => {
  const { a, b, vase } = await twoShops();
  await b.restart();
  good(await openShop(a.dir).calls.product_save({ id: vase, match: ['Tall vase'] }));
  const { order } = good(await openShop(b.dir).calls.order_save({ items: [{ name: 'Tall vase' }] }));
  const { board } = await settled(a, b);
  expect(board.find(({ id }) => id === order.id)!.items[0]!.productId).toBe(vase);
});

test.each([true, false])(
  'a name given to another product stays there, though the other computer gave the first one a name, too (%s)',
  async (isFirst) => {
    const { a, b, vase } = await twoShops();
    const [mine, theirs] = [() => openShop(a.dir).calls, () => openShop(b.dir).calls];
    const sell = async (calls: Shop['calls'], name: string) =>
      good(await calls.order_save({ items: [{ name }] })).order.id;
    const bowl = good(await mine().product_save({ name: 'Bowl' })).product.id;
    good(await mine().order_link(await sell(mine(), 'Gift'), 0, vase, true));
    await settled(a, b);
    const [there, picked] = [await sell(theirs(), 'Gift'), await sell(theirs(), 'Gift')];
    good(await theirs().order_link(picked, 0, vase, true));
    good(await theirs().order_link(await sell(theirs(), 'Cup'), 0, vase, true));
    good(await mine().order_link(await sell(mine(), 'Gift'), 0, bowl, true));
    const { board, products } = await (isFirst ? settled(a, b) : settled(b, a));
    expect(products.map(({ match }) => match)).toEqual([['Cup'], ['Gift']]);
    const productOf = (order: string) => board.find(({ id }) => id === order)!.items[0]!.productId;
    expect([there, picked].map(productOf)).toEqual([bowl, vase]);
  },
);

test('items that were changed on both computers are asked about on their order', async () => {
  const { a, b, order } = await twoShops();
  await b.restart();
  for (const [computer, qty] of [
    [a, 2],
    [b, 3],
  ] as const)
    good(
      await openShop(computer.dir).calls.order_save({ id: order, items: [{ name: 'Vase', qty, total: 50 }] }),
    );
  const [vase] = (await settled(a, b)).board;
  expect(vase!.items[0]!.qty).toBe(3);
  expect(Object.values(vase!.doubts!)).toEqual(['Another computer had the items "2 x Vase".']);
  expect(readdirSync(b.docs)).toEqual([]);
});

test('a shop that was synced before orders held their own entries goes on with every gram', async () => {
  const [a, b] = [openComputer(services, 'aaaa'), openComputer(services, 'bbbb', { settings: {} })];
  await pair(a, b);
  const secrets = secretsOf(a.vault);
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
  for (const one of [a, b]) await one.restart();
  expect((await settled(a, b)).left).toEqual([900, undefined]);
  good(await openShop(b.dir).calls.order_status('or00000001', 'cancelled'));
  expect((await settled(a, b)).left).toEqual([970, undefined]);
});

test('what an earlier book brought in as shipped takes no stock', async () => {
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
  const { orderCount, left } = await settled(a, b);
  expect([orderCount, left[0]]).toEqual([1, 1000]);
});
