import { expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../../office/core/context.js';
import { checkPreset } from '../../../printer/core/tables.js';
import { own, ST } from '../state.js';
import { sendLabel, sendOrder } from './send_file.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

const ADVICE = 'PLA prints better.';
const GAP = 'Between 3 and 5 mm up there is nothing to print.';
const TRIAL = { material: 'petg', quality: 'draft', brim: true };

interface Slice {
  ok: boolean;
  note?: string;
  gap?: string;
  unsupported?: boolean;
  error?: string;
  last?: object;
}

/**
 * Sends a plate that isn't sliced, such as after a restart. Each pattern is the message after one click on "Send".
 * "Hidden": the message on the order's card is replaced by another one. "Deleted": the sliced file is deleted, because
 * others were sliced since. "Sliced": the plate was sliced before, such as when the order's file was made. "Printed":
 * the seller says that the plate is printed, so the order's second one is next.
 */
test.each<[string, Slice, (RegExp | 'hidden' | 'deleted' | 'sliced' | 'printed')[]]>([
  ['advice', { ok: true, note: ADVICE }, [/^done: Sent to Ruby.* PLA prints better\.$/]],
  [
    'a part in the air',
    { ok: true, unsupported: true },
    [
      /^failed: Part of it has nothing below it, .* To print it as it is, send it again\.$/,
      'hidden',
      /^failed: Part of it has nothing below it, .* To print it as it is, send it again\.$/,
      'deleted',
      /^done: Sent to Ruby/,
      /^done: Sent to Ruby/,
    ],
  ],
  [
    'a part in the air of a file that was sliced before',
    { ok: true, unsupported: true, note: ADVICE },
    [
      'sliced',
      /^failed: Part of it has nothing below it, .* send it again\.$/,
      'deleted',
      /^done: Sent to Ruby/,
    ],
  ],
  [
    'unusual settings from the 3D Workshop',
    { ok: true, last: TRIAL },
    [/^done: Sent to Ruby.* 3D Workshop: fast \(0\.28 mm\) and brim\.$/],
  ],
  [
    'a gap',
    { ok: true, gap: GAP },
    [
      /^failed: .* nothing to print\. To print it as it is, send it again\.$/,
      'hidden',
      /^failed: .* nothing to print\. To print it as it is, send it again\.$/,
      /^done: Sent to Ruby.* everything is printed\.$/,
    ],
  ],
  [
    'the same gap on another plate',
    { ok: true, gap: GAP },
    [/send it again\.$/, 'printed', /send it again\.$/, /^done: Sent to Ruby/],
  ],
  ['a failure', { ok: false, error: 'No.' }, Array<RegExp>(2).fill(/^failed: Slicing didn't work: No\./)],
])('sending a plate slices it first, and the message mentions %s', async (_what, slice, clicks) => {
  const plates = ['pl1', 'pl2'].map((id) => ({ id, stl: 'a.stl', state: 'todo', material: 'ABS' }));
  const order = { id: 'or1', ref: '1', status: 'file', items: [], file: { plates, madeFor: null } };
  const alike = { printer: 'bambu_a1m', bed: null };
  const state = {
    board: [order],
    printers: [{ id: 'pr1', name: 'Ruby', kind: 'bambu', preset: alike }],
    products: [],
    spools: [],
    low: [],
    settings: {},
  };
  let job: string | null = null;
  const answers: Record<string, () => object> = {
    'money:state': () => state,
    'money:plate_job': () => ({
      job,
      ...alike,
      ...(job && { gap: slice.gap, unsupported: slice.unsupported }),
    }),
    'money:plate_sliced': () => ((job = 'sliced'), {}),
    'printer:presets': () => ({ materials: [{ id: 'abs', name: 'ABS' }], last: checkPreset(slice.last) }),
    'printer:about': () => ({ over: '' }),
    'printer:slice': () => slice,
    'printer:send': () => ({ started: true }),
  };
  const call = async (channel: string) => ({ ok: true, ...answers[channel.slice(4)]!() });
  vi.stubGlobal('plm', { z48: { on() {}, call } });
  const note = vi.fn();
  Object.assign(own, {
    office: { atWork: () => () => {}, note } as unknown as OfficeApi,
    redraw() {},
    showLow() {},
  });
  Object.assign(ST, { d: state, work: new Map() });
  for (const message of clicks) {
    if (message === 'hidden') ST.work.clear();
    if (message === 'deleted') job = null;
    if (message === 'sliced') job = 'sliced before';
    if (message === 'printed') [job, plates[0]!.state] = [null, 'printed'];
    if (typeof message === 'string') continue;
    await sendOrder('or1');
    const { is, ...what } = ST.work.get('or1')!;
    const words = Object.values(what).join();
    expect(`${is}: ${words}`).toMatch(message);
    // My shop is closed, so the office shows the message as well.
    expect(note).toHaveBeenLastCalledWith(`Order #1: ${words}`, is === 'failed');
  }
});

test.each([
  [[], 'Send plate 1 to Ruby'],
  [['Teal + White', 'Red'], 'Send plate 1 (Teal PLA) to Ruby'],
])('for two plates in the colors %j, the button says which roll to load', (colors, label) => {
  const plates = [0, 1].map((i) => ({ state: 'todo', material: 'PLA', color: colors[i] }));
  expect(sendLabel({ file: { plates } } as never, { name: 'Ruby' } as never)).toBe(label);
});
