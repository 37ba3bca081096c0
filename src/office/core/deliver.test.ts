import { expect, test } from 'vitest';
import { archiveItem } from './archive.js';
import { addTurn, textItem } from './deliver.js';
import type { JobResult } from './job.js';

const answer = (text: string, more: Partial<JobResult> = {}): JobResult => ({
  text,
  inTok: 10,
  outTok: 5,
  searches: 0,
  cost: 0.01,
  ...more,
});

test('an answer that cites earlier sources by number keeps these sources', () => {
  const sources = [{ title: 'A', url: 'https://a.example' }];
  const item = textItem(
    '01',
    { task: 'Prices', files: [] },
    1,
    answer('$12 [1]', { sources, checked: true }),
  );
  addTurn(item, 'As a table', 2, answer('| Dragon | $12 [1] |'));
  expect(item).toMatchObject({ sources, checked: true });
  addTurn(item, 'And now?', 3, answer('$13 [1]', { sources: [], checked: true }));
  expect(item.sources).toEqual([]);
});

test('a conversation keeps its first answer, adds up its costs and shows the newest sources', () => {
  const sources = [{ title: 'A', url: 'https://a.example' }];
  const item = textItem('01', { task: 'Write', files: [] }, 1, answer('one', { sources, checked: true }));
  Object.assign(item, { status: 'approved', edited: true });
  addTurn(item, 'Shorter', 2, answer('two'));
  item.text = 'two, edited';
  addTurn(item, 'Longer', 3, answer('three', { rsNote: 'offline' }));

  expect(item).toMatchObject({
    first: 'one',
    text: 'three',
    at: 3,
    status: 'new',
    edited: false,
    rsNote: 'offline',
  });
  expect(item.sources).toBeUndefined();
  expect(item.cost).toBeCloseTo(0.03);
  expect(item.turns).toMatchObject([
    { ask: 'Shorter', answer: 'two, edited' },
    { ask: 'Longer', answer: 'three' },
  ]);

  item.text = 'three, edited';
  expect(archiveItem(item, 'Ann')).toEqual({
    at: 3,
    agent: 'Ann',
    task: 'Write',
    text: 'one\n\n**Follow-up:** Shorter\n\ntwo, edited\n\n**Follow-up:** Longer\n\nthree, edited',
  });
});
