import { fields, list, text } from '../../../base/core/read.js';
import { errorOf, retryAfter } from '../answer.js';
import type { GeminiLimit } from '../errors.js';
import type { HttpAnswer } from '../http.js';

/**
 * Finds out which limit a Gemini response with status 429 reports: from the names of the quotas and the message, or
 * else from the time that Google asks to wait.
 */
export function geminiLimit(answer: HttpAnswer): GeminiLimit {
  const error = fields(errorOf(answer));
  const violations = list(error.details).flatMap((detail) => list(fields(detail).violations).map(fields));
  const description = [
    ...violations.flatMap((v) => [text(v.quotaId), text(v.quotaMetric)]),
    text(error.message),
  ].join(' ');
  const wait = retryAfter(answer);
  const free = /free[ _-]?tier/i.test(description);
  if (/perday|per day/i.test(description)) return { kind: 'day', wait, free };
  if (/perminute|per minute/i.test(description)) return { kind: 'minute', wait, free };
  const spent = wait === undefined && /exceeded your current quota/i.test(description);
  return { kind: wait === undefined ? 'busy' : wait <= 90 ? 'minute' : 'day', wait, free, spent };
}

/**
 * Returns the milliseconds until midnight Pacific time, when Google's daily limits reset. Adds a minute in case the
 * computer's clock is fast.
 */
export function toPacificMidnight(now: number): number {
  try {
    const parts = new Intl.DateTimeFormat('en-US', {
      timeZone: 'America/Los_Angeles',
      hourCycle: 'h23',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    }).formatToParts(now);
    const part = (type: string) => Number(parts.find((p) => p.type === type)?.value);
    const seconds = 86_400 - (part('hour') * 3600 + part('minute') * 60 + part('second')) + 60;
    return Math.min(Math.max(seconds * 1000, 60_000), 86_400_000);
  } catch {
    return 6 * 3_600_000;
  }
}
