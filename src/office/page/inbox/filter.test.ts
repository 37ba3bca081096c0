import { expect, test } from 'vitest';
import type { InboxItem } from '../../core/state.js';
import { countLine, inboxFilter, type Filter } from './filter.js';

const item = (more: Partial<InboxItem>): InboxItem => ({
  uid: 'a',
  id: '01',
  task: 'Write to Emma',
  files: [],
  text: 'Dear Emma',
  at: 0,
  status: 'new',
  ...more,
});
const names: Record<string, string> = { '01': 'Ada' };
const passes = (filter: Partial<Filter>, it: InboxItem) =>
  inboxFilter({ search: '', agent: '', status: '', ...filter }, (id) => names[id] ?? '')(it);

test('the search covers the task, the answers, the follow-ups and the agent', () => {
  const text = 'Dear Zoé, happy Mother’s Day from the T\u2011shirt shop';
  const turns = [{ ask: 'Add the Discount', answer: '', at: 0, cost: 0 }];
  const it = item({ text, first: 'Dear Ms Lee', turns });
  for (const search of [' emma ', 'DEAR', 'discount', 'ms lee', 'zoe ada', "mother's day", 't-shirt'])
    expect(passes({ search }, it)).toBe(true);
  expect(passes({ search: 'frank' }, it)).toBe(false);
  it.text = 'Dear Frank';
  expect(passes({ search: 'frank' }, it)).toBe(true);
});

test('each state shows only its own results', () => {
  const all = { new: item({}), approved: item({ status: 'approved' }), error: item({ error: true }) };
  for (const status of ['new', 'approved', 'error'] as const)
    expect(
      Object.entries(all)
        .filter(([, it]) => passes({ status }, it))
        .map(([name]) => name),
    ).toEqual([status]);
  expect(passes({ agent: '02' }, all.new)).toBe(false);
});

test.each([
  [420, 420, 'Showing the newest 150 of 420. Search to find older ones.'],
  [420, 200, '200 of 420 results match. Showing the newest 150.'],
  [420, 3, '3 of 420 results match.'],
  [150, 150, ''],
])('of %i results %i match', (all, matches, line) => {
  expect(countLine(all, matches)).toBe(line);
});
