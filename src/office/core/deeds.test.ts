import { expect, test } from 'vitest';
import { defaults } from './defaults.js';
import { whyNot, workerFor, type Deed } from './deeds.js';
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

test('a model is worked on by whoever builds models, else by its agent; others by theirs alone', () => {
  const { team } = defaults(0);
  const ids = ['01', '04', '08'];
  const worker = (id: string, kind?: '3d') => workerFor({ id, kind }, { team, ids });
  expect([worker('04', '3d'), worker('04'), worker('18')]).toEqual(['04', '04', undefined]);
  team['08']!.t3d = true;
  expect([worker('04', '3d'), worker('04')]).toEqual(['08', '04']);
});
