import type { PostJson } from './feedback.js';

const PROVIDER = 'anthropic|openai|gemini|grok|deepseek';
const FAILURE = 'rejected|limit|busy|slow|offline|model|region|other';
const ACCEPTED = new RegExp(
  `^(?:${[
    'open|result|starter|about|chat|library|knowledge|backup|photos|spin|gemini:switch',
    'export:(?:docx|pdf)',
    'setup:(?:demo|done|later)',
    'setup:biz:(?:contractor|printing3d|realestate|ecommerce|agency)',
    `setup:key-(?:ok|fail):(?:${PROVIDER})(?::(?:${FAILURE}|switched|keyonly))?`,
    `fail:(?:${FAILURE})`,
    'task:(?:0[1-9]|1[0-7])',
    'studio:[a-z0-9_]{2,30}',
  ].join('|')})$`,
);
const MOST_A_DAY = 300;

/** Counts what the owner agreed to have counted: fixed names only, never a word of the work. */
export function usageCounts(post: PostJson, now: () => number = Date.now): (event: unknown) => boolean {
  let day = '';
  let count = 0;
  return (event) => {
    if (typeof event !== 'string' || !ACCEPTED.test(event)) return false;
    const today = new Date(now()).toISOString().slice(0, 10);
    if (today !== day) count = 0;
    day = today;
    if (++count > MOST_A_DAY) return false;
    void post('/hit', { e: `app:p:${event}` }, 10_000);
    return true;
  };
}
