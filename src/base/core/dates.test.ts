import { expect, test, vi } from 'vitest';
import { shortDate, shortDay } from './dates.js';

test('dates say which year they are of, unless it goes on', () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 3) });
  const [then, now] = [new Date(2025, 11, 31, 9, 5).getTime(), Date.now()];
  for (const written of [shortDay, shortDate])
    expect([then, now].map((when) => /202\d/.exec(written(when))?.[0])).toEqual(['2025', undefined]);
  expect(shortDate(NaN)).toBe('');
});
