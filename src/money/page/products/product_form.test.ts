import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { ShopState } from '../../core/channels.js';
import { FEE_DEFAULTS } from '../../core/fees.js';
import { own, ST } from '../state.js';
import { productForm } from './product_form.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

test('after the numbers are read from a sliced file, a warning says that its plate may hold several pieces', async () => {
  const plate = { ok: true, grams: 44, hours: 3, colors: [] };
  vi.stubGlobal('plm', { z48: { on() {}, call: async () => plate } });
  own.redraw = () => {};
  const lists = { spools: [], parts: [], packaging: [], products: [], board: [] };
  ST.d = { ...lists, settings: { currency: 'USD' }, fees: FEE_DEFAULTS } as unknown as ShopState;
  const place = document.createElement('div');
  draw(place, productForm({ id: null, typed: {}, error: '' }));
  const buttons = [...place.querySelectorAll('button')];
  buttons.find(({ textContent }) => textContent.includes('from a sliced file'))!.click();
  await vi.waitFor(() => expect(document.body.textContent).toContain('several pieces'));
});

test.each([
  ['/Models/2026-12-31 0900 hook a1b2c/model.stl', 'hook.stl', true],
  ['/Models/2026-12-31 0900 hook a1b2c/model_v2.stl', 'model_v2.stl', false],
])('the 3D file %s, picked as %s, is described as a copy: %s', (model, modelName, isCopy) => {
  const recipe = { colors: [], parts: [], packaging: [], hours: 1, labourMin: 0 };
  const hook = { id: 'pd1', name: 'Hook', model, modelName, match: [], price: 9, recipe };
  ST.d = { ...ST.d, products: [hook] } as unknown as ShopState;
  const place = document.createElement('div');
  draw(place, productForm({ id: 'pd1', typed: {}, error: '' }));
  expect(place.textContent.includes('prints its copy')).toBe(isCopy);
});
