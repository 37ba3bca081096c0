import { expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../../office/core/context.js';
import type { OrderView } from '../../core/channels.js';
import { own, ST } from '../state.js';
import { openSale } from './sale_sheet.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));
vi.useFakeTimers();

test('an item whose product was removed still shows its name', () => {
  document.body.innerHTML = '<div id="app"></div>';
  Object.assign(ST, { d: { products: [], settings: { currency: 'USD' }, board: [] } });
  const item = { name: 'Vase', qty: 1, total: 20, productId: 'pd1' };
  openSale({ id: 'or1', items: [item], money: {} } as unknown as OrderView);
  expect(document.querySelector<HTMLInputElement>('[aria-label="Item name"]')?.value).toBe('Vase');
});

test.each([
  '2027-12-30',
  // The browser's value for "12/30/27".
  '0027-12-30',
])('in January, a sale with the date %s is saved only after a question', async (typed) => {
  vi.setSystemTime(new Date(2027, 0, 2));
  document.body.innerHTML = '<div id="app"></div>';
  const order = { id: 'or1', date: '2027-01-02', items: [{ name: 'Vase', qty: 1, total: 20 }], money: {} };
  Object.assign(ST, { d: { products: [], settings: { currency: 'USD' }, board: [order] } });
  own.office = { confirm: async () => false } as unknown as OfficeApi;
  openSale(order as unknown as OrderView);
  const date = document.querySelector<HTMLInputElement>('[type="date"]')!;
  date.value = typed;
  date.dispatchEvent(new Event('input'));
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }));
  await vi.waitFor(() => expect(document.body.textContent).toContain('Correct the date'));
});

test.each([
  ['manual', 25, '75.00'],
  ['manual', 20, '20.00'],
  ['etsy', 25, '25.00'],
])('a sale from "%s" has one piece for $%i; with three pieces, its price is %s', (source, total, price) => {
  document.body.innerHTML = '<div id="app"></div>';
  const products = [{ id: 'pd1', name: 'Vase', price: 25 }];
  Object.assign(ST, { d: { products, settings: { currency: 'USD' }, board: [] } });
  const items = [{ name: 'Vase', qty: 1, total, productId: 'pd1' }];
  openSale({ id: 'or1', source, items, money: {} } as unknown as OrderView);
  const [count, paid] = document.querySelectorAll<HTMLInputElement>('.sale-items input');
  count!.value = '3';
  count!.dispatchEvent(new Event('change', { bubbles: true }));
  expect(paid!.value).toBe(price);
});

test('a discount of "10%" takes a tenth off, not 10 dollars', () => {
  document.body.innerHTML = '<div id="app"></div>';
  Object.assign(ST, { d: { products: [], settings: { currency: 'USD' }, board: [] } });
  const items = ['Vase', 'Bowl'].map((name) => ({ name, qty: 1, total: 37.35 }));
  openSale({ id: 'or1', items, money: {} } as unknown as OrderView);
  const discount = [...document.querySelectorAll('label')].find((one) =>
    one.textContent.startsWith('Discount'),
  );
  const field = discount!.querySelector('input')!;
  field.value = '10%';
  field.dispatchEvent(new Event('change', { bubbles: true }));
  expect(field.value).toBe('7.47');
});
