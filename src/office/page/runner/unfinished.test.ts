import { expect, test } from 'vitest';
import { provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';

fakeBack({ 'keys.status': () => ({ anthropic: true }), 'ai.call': () => new Promise(() => {}) });
provide({ note: () => {}, freshResult: () => {}, checkReview: () => {} });

test('tasks that a closed page took with it are in the Inbox at the next start', async () => {
  const { S } = await import('../state/office.js');
  const { refreshKeys } = await import('../state/keys.js');
  const { assign } = await import('./run.js');
  const { tellUnfinished } = await import('./unfinished.js');
  await refreshKeys();
  tellUnfinished();
  expect(S.inbox).toEqual([]);
  assign('01', 'Write to Ann');
  assign('01', 'Write to Ben');
  tellUnfinished();
  expect(S.inbox).toMatchObject([
    { id: '01', task: 'Write to Ann', error: true },
    { id: '01', task: 'Write to Ben', error: true },
  ]);
});
