import { expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../../office/core/context.js';
import { isOutdated } from '../../core/made_for.js';
import { own, ST } from '../state.js';
import { makeFile } from './make_file.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

/** Makes an order's print file. Meanwhile, the order's product gets another 3D file. */
async function make(piece: object, row?: object, orders: object[] = []) {
  const item = { name: 'Vase', qty: 2, total: 20, productId: 'pd1', variations: '', codes: [] };
  const order = { id: 'or1', ref: '1', status: 'new', items: [item], note: '', codes: [], file: null };
  const product = { id: 'pd1', name: 'Vase', model: '/Models/old/model.stl', recipe: { colors: [] } };
  const state = { board: [order], printers: [], products: [product], spools: [], low: [], settings: {} };
  const answers: Record<string, (...given: unknown[]) => object> = {
    'money:state': () => state,
    'money:order_pieces': () => ({
      pieces: [{ code: null, design: null, productId: 'pd1', name: 'Vase', count: 2, ...piece }],
    }),
    'money:order_filaments': () => ({ filaments: [{ piece: 0, material: 'PLA', color: '', count: 2 }] }),
    'money:orders': () => ({ orders }),
    'personalize:decode': () => ({ rows: [row] }),
    'money:order_file': (_id, _plates, madeFor) => {
      const plate = { id: 'pl1', stl: 'plate_1.stl', state: 'todo', material: '' };
      return Object.assign(order, { status: 'file', file: { plates: [plate], madeFor } });
    },
  };
  const call = async (channel: string, ...given: unknown[]) => ({
    ok: true,
    ...answers[channel.slice(4)]?.(...given),
  });
  const run = async () => {
    state.products = [{ ...product, model: '/Models/new/model.stl' }];
    ST.d = { ...ST.d!, products: state.products as never };
    return { ok: true, model: { plates: [{ stl: 'plate_1.stl' }] } };
  };
  vi.stubGlobal('plm', { z48: { on() {}, call }, studio: { run, onProgress() {} } });
  Object.assign(own, {
    office: { atWork: () => () => {}, note() {} } as unknown as OfficeApi,
    redraw() {},
    showLow() {},
  });
  Object.assign(ST, { d: state, work: new Map() });
  await makeFile('or1');
  return { work: ST.work.get('or1'), isOutdated: isOutdated(order as never, state as never) };
}

test('an order is outdated if its product gets another 3D file while the plates are laid out', async () => {
  expect(await make({})).toMatchObject({ work: { is: 'done' }, isOutdated: true });
});

test('if two orders have the same code, a note says that a piece changed by hand may be for the other buyer', async () => {
  const row = { ok: true, texts: ['Ava'], designName: 'Tag', made: { stl: 'ava.stl' }, changed: true };
  const noteWith = async (...orders: object[]) => (await make({ code: 'QX1' }, row, orders)).work;
  expect(await noteWith({ id: 'or1' }, { id: 'or0' })).toMatchObject({
    note: expect.stringMatching(/^"Ava": .* another buyer/),
  });
  expect(await noteWith({ id: 'or1' })).toMatchObject({ note: expect.not.stringContaining('buyer') });
});
