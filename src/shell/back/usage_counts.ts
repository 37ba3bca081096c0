import { isUsageEvent } from '../../ai/core/usage_events.js';
import type { PostJson } from './feedback.js';

const MOST_A_DAY = 300;

/** Counts events that the owner agreed to have counted. Only fixed names are sent, never a word of the owner's work. */
export function usageCounts(post: PostJson, now: () => number = Date.now): (event: unknown) => boolean {
  let day = '';
  let count = 0;
  return (event) => {
    if (typeof event !== 'string' || !isUsageEvent(event)) return false;
    const today = new Date(now()).toISOString().slice(0, 10);
    if (today !== day) count = 0;
    day = today;
    if (++count > MOST_A_DAY) return false;
    void post('/hit', { e: `app:p:${event}` }, 10_000);
    return true;
  };
}
