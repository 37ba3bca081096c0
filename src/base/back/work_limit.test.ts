import { expect, test } from 'vitest';
import { workLimit } from './work_limit.js';

test('time in which the computer slept does not count towards the limit', async () => {
  let over = false;
  workLimit(() => (over = true), 300, 30);
  // Blocks the process while the clock goes on, as if the computer slept.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 400);
  await new Promise((done) => setTimeout(done, 50));
  expect(over).toBe(false);
  await expect.poll(() => over).toBe(true);
});
