import { expect, test } from 'vitest';
import { OFFICE, UNDER_WAY } from './data.js';

test('bringing an office over keeps the open costs of both offices', () => {
  const note = (uid: string) => ({
    tasks: [{ uid, task: 'Write' }],
    bills: [{ uid, agent: '01', cost: 0.4 }],
  });
  expect(UNDER_WAY.merged!(note('theirs'), note('mine'), 'installation')).toEqual({
    tasks: [...note('mine').tasks, ...note('theirs').tasks],
    bills: [...note('mine').bills, ...note('theirs').bills],
  });
  // Settled costs are already counted, and must not be counted again.
  const next = OFFICE.merged!({ settled: ['a'] }, { settled: ['b'] }, 'installation');
  expect(next.settled).toEqual(['b', 'a']);
});
