import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { OfficeApi } from '../../../office/core/context.js';
import type { OrderView } from '../../core/channels.js';
import { own, ST } from '../state.js';
import { orderPanel } from './order_panel.js';
import { printPart } from './order_print.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {}, call: async () => ({ ok: false }) } }));

test('removing an order says that printed filament stays used, even if its file was made again since', () => {
  const file = { plates: [{ id: 'pl1', state: 'todo' }], begun: 1 };
  const order = {
    id: 'or1',
    status: 'cancelled',
    date: '2026-01-02',
    items: [],
    codes: [],
    history: [],
    file,
  };
  Object.assign(ST, { d: { products: [], board: [order], settings: {} }, order: 'or1' });
  const confirm = vi.fn(async (_question: { text: string }) => false);
  own.office = { confirm } as unknown as OfficeApi;
  draw(document.body, orderPanel());
  [...document.querySelectorAll('button')].find((one) => one.textContent === 'Remove order')!.click();
  expect(confirm.mock.calls[0]![0].text).toContain('Filament that was printed stays used');
});

test('the print of a canceled order can be ended by hand only if its printer no longer reports it', () => {
  const plates = [{ id: 'pl1', state: 'printing' }];
  const order = { id: 'or1', status: 'cancelled', date: '2026-01-02', items: [], codes: [], history: [] };
  const overButton = (error: string | null) => {
    const live = { pl1: { printer: 'pr1', waits: false, error, state: 'Printing' } };
    const board = [{ ...order, live, file: { plates } }];
    Object.assign(ST, { d: { products: [], printers: [], board, settings: {} }, order: 'or1' });
    draw(document.body, orderPanel());
    return [...document.querySelectorAll('button')].some((one) => one.textContent === "It's over");
  };
  expect(overButton(null)).toBe(false);
  expect(overButton("That printer isn't in your list anymore.")).toBe(true);
});

test.each([
  [{ colored: null }, ['Gold', 'Pink'], 'Your buyer chose Gold and Pink. Its file has no colors'],
  [{ colored: 'plate_1.3mf' }, ['Teal'], 'Your buyer chose Teal. For all its colors'],
  [
    { colored: 'plate_1.3mf', color: 'Teal + White' },
    ['Teal + White', 'Red'],
    'This plate is Teal + White. For',
  ],
  [{ colored: null, color: 'Red' }, ['Teal + White', 'Red'], ''],
])('the seller reads about the colors of a plate with %j if the buyer chose %j', (more, colors, words) => {
  const file = { plates: [{ id: 'pl1', state: 'todo', stl: 'plate_1.stl', grams: null, ...more }] };
  const order = { id: 'or1', status: 'file', items: [], live: {}, file, colors };
  Object.assign(ST, { d: { products: [], printers: [], board: [order], settings: {} }, order: 'or1' });
  draw(document.body, printPart(order as unknown as OrderView));
  const found = document.querySelector('p.notice, p.hint')?.textContent ?? '';
  expect(found.slice(0, words.length || undefined)).toBe(words);
});

test('a plate of all colors has to be made again for a printer without a filament changer', () => {
  const file = {
    plates: [{ id: 'pl1', state: 'todo', stl: 'plate_1.stl', colored: 'plate_1.3mf', grams: null }],
  };
  const spools = [['gold'], ['white']];
  const order = { id: 'or1', status: 'file', printer: 'pr1', items: [], live: {}, file, colors: [], spools };
  const noticeFor = (model: string, other = 'bambu_a1') => {
    const printers = [
      { id: 'pr1', name: 'Ruby', model },
      { id: 'pr2', model: other },
    ];
    Object.assign(ST, { d: { products: [], printers, board: [order], settings: {} }, order: 'or1' });
    draw(document.body, printPart(order as unknown as OrderView));
    return document.querySelector('p.notice')?.textContent;
  };
  expect(noticeFor('ender3')).toContain('For a plate of each color, make the file again.');
  expect(noticeFor('bambu_a1')).toBeUndefined();
  expect(noticeFor('ender3', 'ender3')).toBeUndefined();
});
