import { expect, test } from 'vitest';
import { extraOfTried, triedAgain } from './tried_again.js';

test('a task that is tried again keeps its options, until the owner writes a different one', () => {
  const extra = { kind: 'model', from: 'wings.blend' } as const;
  triedAgain('04', 'Make the wings bigger, like on this photo', extra);
  expect(extraOfTried('04', 'Make the wings much bigger, like on the photo')).toEqual(extra);
  expect(extraOfTried('04', 'A vase for the kitchen')).toEqual({});
  expect(extraOfTried('01', 'Make the wings bigger, like on this photo')).toEqual({});
  triedAgain('04', 'A vase');
  expect(extraOfTried('04', 'Make the wings bigger, like on this photo')).toEqual({});
});
