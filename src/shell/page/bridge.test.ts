import { beforeAll, expect, it, vi } from 'vitest';
import type { BridgePort } from '../../base/core/port.js';
import type { Plm } from '../core/plm.js';

const sent: unknown[][] = [];
const heard: string[] = [];
const events = new Map<string, (data: unknown) => void>();
let plm: Plm;

beforeAll(async () => {
  const host: BridgePort = {
    platform: 'win32',
    invoke: (...call) => Promise.resolve(sent.push(call)),
    sync: (...call) => sent.push(call),
    send: () => {},
    on: (channel, f) => {
      heard.push(channel);
      events.set(channel, f);
    },
    expose: (_name, api) => (plm = api as Plm),
  };
  vi.stubGlobal('host', host);
  vi.stubGlobal('navigation', new EventTarget());
  await import('./bridge.js');
});

const untyped = (f: unknown) => f as (...args: unknown[]) => Promise<unknown>;

it.each<[string, () => unknown, unknown[]]>([
  ['everything as it is', () => untyped(plm.keys.set)('grok', 'k', 3), ['keys:set', 'grok', 'k', 3]],
  ['a short label', () => plm.parts.newEmpty('x'.repeat(100)), ['parts:new-empty', 'x'.repeat(60)]],
  ['no label', () => untyped(plm.parts.newEmpty)(7), ['parts:new-empty']],
  [
    'the folder',
    () => untyped(plm.models.importFile)({ from: 'downloads', a: 1 }),
    ['models:import', { from: 'downloads' }],
  ],
  ['no folder', () => untyped(plm.models.importFile)({ from: '/etc' }), ['models:import']],
  ['only true', () => untyped(plm.sync.set)(1), ['sync:set', false]],
  ['texts', () => untyped(plm.sync.join)(), ['sync:join', '']],
  ['numbers', () => untyped(plm.sync.officeReady)('7', 'yes'), ['sync:office-ready', 7, false]],
  ['known ways', () => untyped(plm.app.reportAi)({}, 'fax'), ['app:report-ai', {}]],
  ['module calls', () => plm.z48.call('z48:ab:c_9', 1, 2), ['z48:ab:c_9', 1, 2]],
])('sends %s', async (_what, call, expected) => {
  sent.length = 0;
  await call();
  expect(sent).toEqual([expected]);
});

it.each([
  'z48:Ab:go',
  'z48:a:go',
  `z48:${'a'.repeat(17)}:go`,
  'z48:ab:g-o',
  `z48:ab:${'a'.repeat(41)}`,
  'keys:status',
  'z48:ab:go\n',
])('refuses the invalid module channel %j', async (channel) => {
  sent.length = heard.length = 0;
  await expect(plm.z48.call(channel)).rejects.toThrow(/^Unknown call\.$/);
  plm.z48.on(channel, () => {});
  expect([...sent, ...heard]).toEqual([]);
});

it('cleans the data of events, and does not pass on the event itself', () => {
  const got: unknown[][] = [];
  const note = (...data: unknown[]) => void got.push(data);
  plm.sync.onOffice(note);
  plm.store.onImportProgress(note);
  plm.app.onOpenInbox(note);
  plm.z48.on('z48:money:change', note);
  events.get('sync:office')!({ id: '12', more: 1 });
  events.get('sync:office')!(null);
  events.get('store:import-progress')!({ done: 3, total: 'x' });
  events.get('store:import-progress')!([1]);
  events.get('open-inbox')!('data');
  events.get('z48:money:change')!({ any: 1 });
  expect(got).toEqual([
    [{ id: 12 }],
    [{ id: 0 }],
    [{ done: 3, total: 0, bytes: 0, totalBytes: 0 }],
    [{}],
    [],
    [{ any: 1 }],
  ]);
  expect(() => untyped(plm.z48.on)('z48:money:change', 'no function')).not.toThrow();
});
