import { expect, test, vi } from 'vitest';
import { wait } from './new_models.js';
import { workshop } from './state.js';

test('a second slow task replaces the first one, which ends without a message', async () => {
  let late: (answer: { ok: boolean; stopped?: boolean }) => void = () => {};
  const stop = vi.fn(() => late({ ok: false, stopped: true }));
  const first = wait('Opening the model…', new Promise<{ ok: boolean }>((done) => (late = done)), stop);
  const second = wait('Opening another…', new Promise<{ ok: boolean }>(() => {}));
  expect(stop).toHaveBeenCalledOnce();
  expect((await first).ok).toBe(false);
  expect(workshop.waiting?.text).toBe('Opening another…');
  expect(workshop.news).toBeNull();

  // Work that can't be stopped goes on, but the owner no longer waits for it.
  void workshop.waiting!.stop!();
  expect(await second).toMatchObject({ ok: false, stopped: true });
  expect(workshop.waiting).toBeNull();
});
