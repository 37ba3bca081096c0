import { expect, test } from 'vitest';
import { officeAsk } from './sync_calls.js';

test('each question to the page gets one answer, and only the first one counts', async () => {
  const sent: unknown[] = [];
  const timers: (() => void)[] = [];
  const logged: unknown[] = [];
  let isOpen = false;
  let applied = 0;
  const ask = officeAsk(
    { isOpen: () => isOpen, toWin: (_event, ...data) => sent.push(...data) },
    (...parts) => logged.push(parts[0]),
    (f) => {
      timers.push(f);
      return () => timers.splice(timers.indexOf(f), 1);
    },
  );
  const apply = () => {
    applied++;
    return 'applied' as const;
  };
  const fail = () => {
    throw new Error('disk');
  };

  expect(await ask.askPage(apply)).toBe('no-window');
  expect(ask.ready(1, true)).toBe('gone');
  isOpen = true;
  const [done, refused, broken, late] = [apply, apply, fail, apply].map(ask.askPage);
  expect(sent).toEqual([{ id: 1 }, { id: 2 }, { id: 3 }, { id: 4 }]);
  expect([ask.ready(2, false), ask.ready(1, true), ask.ready(3, true)]).toEqual(['busy', 'applied', 'stale']);
  expect(timers).toHaveLength(1);
  timers[0]!();
  expect([ask.ready(1, true), ask.ready(4, true)]).toEqual(['gone', 'gone']);
  expect(await Promise.all([done, refused, broken, late])).toEqual(['applied', 'busy', 'stale', 'busy']);
  expect([applied, logged]).toEqual([1, ['sync apply']]);
});
