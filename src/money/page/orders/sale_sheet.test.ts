import { expect, test, vi } from 'vitest';
import type { OrderView } from '../../core/channels.js';
import { ST } from '../state.js';
import { openSale } from './sale_sheet.js';

// Some modules listen as soon as they are loaded.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));
vi.useFakeTimers();

test('an item whose product was removed is still told by its name', () => {
  document.body.innerHTML = '<div id="app"></div>';
  Object.assign(ST, { d: { products: [], settings: { currency: 'USD' }, board: [] } });
  const item = { name: 'Vase', qty: 1, total: 20, productId: 'pd1' };
  openSale({ id: 'or1', items: [item], money: {} } as unknown as OrderView);
  expect(document.querySelector<HTMLInputElement>('[aria-label="Item name"]')?.value).toBe('Vase');
});
