import { expect, test } from 'vitest';
import { defaults } from './defaults.js';
import { startOf, whyNot, workerFor, type Deed } from './deeds.js';
import type { JobKind } from './job.js';
import type { InboxItem } from './state.js';

const DEEDS: Deed[] = ['change', 'retry', 'approve', 'report', 'make3d', 'phone'];
const model = { dir: '', blend: 'a.blend', glb: '', stl: null, preview: null };

test.each<[string, Partial<InboxItem>, string]>([
  ['a text', {}, 'change approve report'],
  ['a picture', { kind: 'img', pics: [{ path: 'a', mime: '' }] }, 'change approve report make3d phone'],
  ['a model', { kind: '3d', model }, 'change approve report phone'],
  ['a model of the Studio', { kind: '3d', model, studio: {} }, 'approve report phone'],
  ["the Business Manager's plan", { kind: 'biz' }, 'approve'],
  ['a failure', { error: true }, 'retry'],
  ['a failure of the Studio', { error: true, studio: {} }, 'retry'],
])('%s allows %j: %s', (_name, item, allowed) => {
  const entry = { uid: '', id: '01', task: '', files: [], text: '', at: 0, ...item };
  expect(DEEDS.filter((deed) => !whyNot(deed, entry)).join(' ')).toBe(allowed);
});

test('work stays with its agent, unless their role has changed', () => {
  const { team } = defaults(0);
  const ids = ['01', '04', '08', '13'];
  const worker = (id: string, kind: JobKind) => workerFor(id, kind, { team, ids });
  expect([worker('04', 'model'), worker('04', 'text'), worker('18', 'text')]).toEqual([
    '04',
    '04',
    undefined,
  ]);
  team['08']!.t3d = true;
  expect([worker('04', 'model'), worker('04', 'text'), worker('08', 'text')]).toEqual(['08', '04', '13']);
});

test('a change starts from the result of earlier changes that the owner had not seen yet', () => {
  const item = (uid: string, at: number, changeOf?: string): InboxItem => ({
    uid,
    id: '17',
    task: '',
    files: [],
    text: '',
    at,
    changeOf,
  });
  const otherClock = item('green', Date.now() + 1e9, 'hat');
  const inbox = [otherClock, item('hat', 40, 'blue'), item('blue', 30, 'mug'), item('mug', 10)];
  const start = (changes: string, asked: number) => startOf(inbox, { changes, asked })?.uid;
  expect([start('mug', 20), start('mug', 35), start('blue', 35), start('hat', 50)]).toEqual([
    'hat',
    'mug',
    'hat',
    'hat',
  ]);
  expect([start('gone', 0), startOf(inbox, {})]).toEqual([undefined, undefined]);
  inbox.at(-1)!.changeOf = 'hat';
  expect(start('mug', 0)).toBe('mug');
});
