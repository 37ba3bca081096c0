import { expect, test, vi } from 'vitest';
import { AS_THEY_ARE } from '../../../base/core/data_file.js';
import { defaults } from '../../core/defaults.js';
import type { InboxItem } from '../../core/state.js';
import { officeText } from './office_text.js';

const office = defaults(0);
const item = (uid: string): InboxItem => ({
  uid,
  id: '01',
  task: 'Quote "A"',
  files: ['a.pdf'],
  text: 'Done',
  at: 1,
  turns: [{ ask: 'Shorter', answer: 'Ok', at: 2, cost: 0 }],
  thumb: undefined,
});
office.inbox = [item('a'), item('b')];

test.each<[string, (it: InboxItem) => void]>([
  ['nothing', () => {}],
  ['a text', (it) => (it.text = 'Changed')],
  ['a part of a part', (it) => (it.turns![0]!.answer = 'Changed')],
  ['a field that came', (it) => (it.status = 'approved')],
  ['a field that went', (it) => delete it.status],
  ['a list', (it) => it.files.push('b.pdf')],
  ['the order', () => office.inbox.reverse()],
  ['a removed result', () => office.inbox.pop()],
  ['the last one', () => office.inbox.pop()],
])('the office is written as it is after a change of %s', (_what, change) => {
  change(office.inbox[0]!);
  expect(JSON.parse(officeText(office, AS_THEY_ARE).join(''))).toEqual(JSON.parse(JSON.stringify(office)));
});

test('the JSON of an unchanged result is reused', () => {
  office.inbox = [item('a'), item('b')];
  officeText(office, AS_THEY_ARE);
  office.inbox[1]!.text = 'Changed';
  const stringify = vi.spyOn(JSON, 'stringify');
  officeText(office, AS_THEY_ARE);
  expect(stringify.mock.calls.map(([value]) => (value as InboxItem).uid)).toEqual(['b', undefined]);
});
