import { expect, test, vi } from 'vitest';
import { fullDay, shortDate, shortDay } from './dates.js';

test('a date shows its year, unless it is the current one', () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 3) });
  const [then, now] = [new Date(2025, 11, 31, 9, 5).getTime(), Date.now()];
  for (const written of [shortDay, shortDate])
    expect([then, now].map((when) => /202\d/.exec(written(when))?.[0])).toEqual(['2025', undefined]);
  expect(shortDate(NaN)).toBe('');
});

test('a day stays the same after the owner has traveled east', () => {
  for (const zone of ['America/Los_Angeles', 'America/New_York']) {
    vi.stubEnv('TZ', zone);
    expect(fullDay(new Date(2026, 11, 25).getTime())).toContain('25');
  }
});
