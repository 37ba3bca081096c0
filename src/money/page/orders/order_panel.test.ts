import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { OfficeApi } from '../../../office/core/context.js';
import { own, ST } from '../state.js';
import { orderPanel } from './order_panel.js';

// Some modules listen as soon as they are loaded.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {}, call: async () => ({ ok: false }) } }));

test('who removes an order reads that printed filament stays used, also after its file was made anew', () => {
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
