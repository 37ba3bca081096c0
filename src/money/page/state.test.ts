import { expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../office/core/context.js';
import { own, reload, ST } from './state.js';

const ORDER = { id: 'or1', ref: '1', status: 'new', codes: [], items: [{ productId: 'cup' }], file: null };

test.each<[string, boolean, object, string?]>([
  ["its product's 3D file was picked", false, {}, 'cup.stl'],
  ['its item was linked', false, { items: [{ productId: 'vase' }] }],
  ["its buyer's code came into its note", false, { codes: ['QX1-TYE5-0-Leo-CE'] }],
  ['its buyer asked for gift wrap', true, { note: 'Gift wrap, please' }],
  ['its printer was picked', true, { printer: 'pr1' }],
])('after %s, the card still shows why its order could not be made: %s', async (_, isTold, change, model) => {
  const state = (order: object, products: object[] = []) => ({
    board: [order],
    products,
    low: [],
    settings: {},
  });
  const call = () => Promise.resolve({ ok: true, ...state({ ...ORDER, ...change }, [{ id: 'cup', model }]) });
  vi.stubGlobal('plm', { z48: { on() {}, call } });
  Object.assign(own, { office: {} as OfficeApi, redraw() {}, showLow() {} });
  Object.assign(ST, { d: state(ORDER), work: new Map([['or1', { is: 'failed', error: 'No.' }]]) });
  await reload();
  expect(ST.work.has('or1')).toBe(isTold);
});
