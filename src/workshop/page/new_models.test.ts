import { expect, test, vi } from 'vitest';
import { wait } from './new_models.js';
import { workshop } from './state.js';

test('of two things that take a while the last one asked for stays, and the first one ends without a word', async () => {
  let late: (answer: { ok: boolean; stopped?: boolean }) => void = () => {};
  const stop = vi.fn(() => late({ ok: false, stopped: true }));
  const first = wait('Opening the model…', new Promise<{ ok: boolean }>((done) => (late = done)), stop);
  const second = wait('Opening another…', new Promise<{ ok: boolean }>(() => {}));
  expect(stop).toHaveBeenCalledOnce();
  expect((await first).ok).toBe(false);
  expect(workshop.waiting?.text).toBe('Opening another…');
  expect(workshop.news).toBeNull();

  // What can't be stopped isn't waited for.
  void workshop.waiting!.stop!();
  expect(await second).toMatchObject({ ok: false, stopped: true });
  expect(workshop.waiting).toBeNull();
});
