import { readdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { AS_THEY_ARE } from '../../base/core/data_file.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { pathsOf } from '../../sync/core/portable.js';
import { BOOK_VERSION } from '../core/book_version.js';
import { stockUsedBy } from '../core/stock_entries.js';
import { IO_MSG, MoneyStore, NEWER_MSG } from './store.js';

const MINUTE = 60_000;
let dir: string;
let now: number;
const log = vi.fn();

beforeEach(() => {
  dir = tempDir();
  now = new Date(2026, 4, 1, 12).getTime();
});

const store = () =>
  new MoneyStore(
    { DATA: () => dir, paths: AS_THEY_ARE },
    log,
    () => now,
    () => {},
  );
const put = (name: string, content: unknown) =>
  writeFileSync(join(dir, name), typeof content === 'string' ? content : JSON.stringify(content));
const get = (name: string) => JSON.parse(readFileSync(join(dir, name), 'utf8')) as Record<string, unknown>;
const names = () => readdirSync(dir).sort();
const parts = (name: string) => ({ v: BOOK_VERSION, parts: [{ id: 'pa00000000', name }] });
/** Makes a file that exists but can't be opened, not even by root: a link to itself. */
const lock = (name: string) => {
  rmSync(join(dir, name), { force: true });
  symlinkSync(name, join(dir, name));
};

test('the files of products and orders are found after Documents was moved', () => {
  const at = (docs: string) => {
    const paths = pathsOf(() => ({ places: [{ name: 'docs', path: `${docs}/Pelmora` }], platform: 'linux' }));
    return new MoneyStore({ DATA: () => dir, paths }, log, () => now);
  };
  const product = {
    id: 'pr00000000',
    name: 'Lamp',
    model: '/home/ann/Documents/Pelmora/Models/lamp/model.stl',
  };
  put('money.json', { v: 3, products: [product] });
  const moved = at('/home/ann/OneDrive/Dokumente');
  expect(moved.open().products[0]!.model).toBe('/home/ann/OneDrive/Dokumente/Pelmora/Models/lamp/model.stl');
  moved.save({ ...moved.open() });
  expect(at('/home/bo').open().products[0]!.model).toBe('/home/bo/Pelmora/Models/lamp/model.stl');
});

test('a new book starts today, and nothing is written before the first change', () => {
  const book = store().open();
  expect([book.settings.started, book.orders, names()]).toEqual(['2026-05-01', [], []]);
});

test.each([
  ['the newest backup', { 'money.json': '{"v":2,', 'money.json.bak1': parts('one') }, 'bak1', ['one']],
  [
    'the newest that can be read',
    { 'money.json': '[]', 'money.json.bak1': '5', 'money.json.bak3': parts('three') },
    'bak3',
    ['three'],
  ],
  ['an empty book', { 'money.json': 'x' }, 'none', []],
  [
    'a backup, when Pelmora ended before the damaged book was replaced',
    { 'money.json.bak1': parts('one') },
    'bak1',
    ['one'],
  ],
])('a damaged book is kept and replaced by %s', (_, files, recovered, found) => {
  for (const [name, content] of Object.entries(files)) put(name, content);
  const opened = store();
  expect(opened.open().parts.map(({ name }) => name)).toEqual(found);
  expect(opened.recovered).toBe(recovered);
  opened.save(opened.open());
  const aside = names().filter((name) => name.includes('damaged-'));
  const damaged = 'money.json' in files ? [files['money.json']] : [];
  expect(aside.map((name) => readFileSync(join(dir, name), 'utf8'))).toEqual(damaged);
});

test('a book that cannot be opened now is shown from its backup, left alone, and opened later', () => {
  put('money.json.bak1', parts('old'));
  lock('money.json');
  const opened = store();
  expect(opened.open().parts).toMatchObject([{ name: 'old' }]);
  expect(() => opened.save(opened.open())).toThrow(IO_MSG);
  expect([opened.recovered, names()]).toEqual([null, ['money.json', 'money.json.bak1']]);
  rmSync(join(dir, 'money.json'));
  put('money.json', parts('new'));
  expect(opened.retry().parts).toMatchObject([{ name: 'new' }]);
  opened.save(opened.open());
});

test('a book of a newer version is shown and never written', () => {
  put('money.json', { ...parts('future'), v: BOOK_VERSION + 1 });
  const opened = store();
  expect(opened.open().parts).toMatchObject([{ name: 'future' }]);
  expect(() => opened.save(opened.open())).toThrow(NEWER_MSG);
  expect(get('money.json')).toMatchObject({ v: BOOK_VERSION + 1 });
});

test('the oldest books are brought up to date, and kept as they were', () => {
  const old = {
    v: 1.5,
    stock: [{ color: 'Red', left: 12.345, price: 18 }],
    sales: [{ name: 'Vase', date: '2025-02-03', amount: 20 }],
    fees: { tiktok: { referralPct: 6 }, etsy: { note: 'x', listing: 99 } },
  };
  put('money.json', old);
  const { spools, orders, fees } = store().open();
  expect(spools).toMatchObject([{ color: 'Red', grams: 12.345, costPerKg: 18 }]);
  expect(orders).toMatchObject([{ status: 'shipped', date: '2025-02-03', items: [{ qty: 1, total: 20 }] }]);
  expect([fees.tiktok.referralPct, fees.etsy.listing, fees.etsy.note]).toEqual([
    8,
    10,
    expect.stringMatching(/^Based/),
  ]);
  expect(get(`money.json.before-v${BOOK_VERSION}`)).toEqual(old);
  expect(get('money.json')).toMatchObject({ v: BOOK_VERSION, spools });
});

test.each([
  [{ status: 'file', sent: false }, 'todo'],
  [{ status: 'printing', sent: true }, 'printing'],
  [{ status: 'done', sent: true }, 'printed'],
])('in a book without plates, the print file of an order with %j becomes one plate: %s', (order, state) => {
  const file = { stl: '/a.stl', sliced: null, name: 'a', grams: 5, seconds: 60, kind: 'gcode' };
  put('money.json', { v: 2, orders: [{ ...order, id: 'or00000001', file }] });
  const plate = () => store().open().orders[0]!.file!.plates;
  expect(plate()).toMatchObject([{ id: 'pl00000001', stl: '/a.stl', grams: 5, state }]);
  expect(plate()).toEqual(plate());
});

test('an order keeps the `printState` that it was stored with', () => {
  const printState = { state: 'printing', progress: 40, at: 1, problem: false };
  put('money.json', { v: 4, orders: [{ id: 'or00000001', printState }] });
  expect(store().open().orders).toMatchObject([{ printState }]);
  expect(get('money.json').orders).toMatchObject([{ printState }]);
});

test('a book of version 4 is brought up to date, and kept as it was', () => {
  const line = (id: string, amount: number, kind = 'spools') => ({ kind, id, amount });
  const [teal, vase] = ['sp00000001', 'pd00000001'];
  // Two vases were sent, and one of them is printed once more. Another print of it had failed.
  const order = {
    id: 'or00000001',
    status: 'done',
    items: [{ name: 'Vase', qty: 2, productId: vase }],
    file: {
      madeFor: null,
      plates: [{ id: 'pl000000000002', state: 'printed', print: 'b' }],
      instead: ['pl1'],
    },
    taken: [line(teal, 100), line('pk00000001', 1, 'packaging')],
    prints: {
      a: [line(teal, 40)],
      b: [line(teal, 102)],
      'sent pl1': [line(teal, 200), line('pk00000001', 2, 'packaging'), line(vase, 2, 'packaging')],
      // The seller had said that this plate was printed, and took it back.
      pl000000000002: [line(teal, 0)],
    },
    history: [{ s: 'done', at: 1 }],
  };
  const old = { v: 4, spools: [{ id: teal, grams: 658 }], orders: [{ ...order }] };
  put('money.json', old);
  const { orders, spools } = store().open();
  expect(spools[0]!.grams).toBe(658);
  expect(orders[0]!.file!.earlier).toEqual([{ id: 'pl1', pieces: { [vase]: { made: 2, sent: 2 } } }]);
  const used = stockUsedBy(orders[0]!);
  const sumOf = (id: string) => used.reduce((sum, one) => sum + (one.id === id ? one.amount : 0), 0);
  expect([sumOf(teal), sumOf('pk00000001'), sumOf(vase)]).toEqual([340, 3, 0]);
  expect(get(`money.json.before-v${BOOK_VERSION}`)).toEqual(old);
  expect(get('money.json')).toMatchObject({ v: BOOK_VERSION, spools });
});

test('there is one backup every ten minutes, and five in all', () => {
  const opened = store();
  const labels = () =>
    names()
      .filter((name) => name.includes('.bak'))
      .map((name) => (get(name).settings as { kwh: number }).kwh);
  for (const [i, wait] of [0, 0, 5, 5, 10, 10, 10, 10, 10].entries()) {
    now += wait * MINUTE;
    opened.save({ ...opened.open(), settings: { ...opened.open().settings, kwh: i } });
  }
  expect(labels()).toEqual([7, 6, 5, 4, 3]);
});

test('a failed save changes nothing, keeps all backups and leaves no temporary file', () => {
  for (let i = 1; i <= 5; i++) put(`money.json.bak${i}`, parts(`${i}`));
  utimesSync(join(dir, 'money.json.bak1'), 0, 0);
  put('money.json', parts('now'));
  const opened = store();
  const before = opened.open();
  const huge = {
    ...before,
    settings: {
      ...before.settings,
      toJSON: () => {
        throw new Error('disk full');
      },
    },
  };
  for (let i = 0; i < 3; i++) expect(() => opened.save(huge)).toThrow('disk full');
  expect(opened.open()).toBe(before);
  expect(get('money.json')).toEqual(parts('now'));
  expect(names().filter((name) => name.endsWith('.tmp'))).toEqual([]);
  expect(get('money.json.bak5')).toEqual(parts('4'));
});

test('saving fewer orders keeps the right ones', () => {
  const orders = Array.from({ length: 600 }, (_, i) => ({
    id: `or${String(i).padStart(8, '0')}`,
    ref: `${i}`,
  }));
  put('money.json', { v: 2, orders });
  const full = store();
  const refs = () => (get('money.json').orders as { ref: string }[]).map(({ ref }) => ref);
  for (const keep of [600, 350, 100]) {
    full.save({ ...full.open(), orders: full.open().orders.slice(-keep) });
    expect(refs()).toEqual(orders.slice(-keep).map(({ ref }) => ref));
  }
});
