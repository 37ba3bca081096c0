import { expect, test } from 'vitest';
import { workLimit } from './work_limit.js';

test('work that slept with its computer has its time left on waking, and no more', async () => {
  let over = false;
  workLimit(() => (over = true), 300, 30);
  // Nothing runs, and the clock goes on.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 400);
  await new Promise((done) => setTimeout(done, 50));
  expect(over).toBe(false);
  await expect.poll(() => over).toBe(true);
});
