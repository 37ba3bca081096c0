import { isComing, type Print } from '../core/prints.js';
import type { NeedOf } from './api.js';

const DAY = 24 * 60 * 60_000;
/** How long a printer keeps a file after it was printed, and how long if it was never started. */
const KEEP_PRINTED = 7 * DAY;
const KEEP_UNUSED = 30 * DAY;
/** How many of the newest files stay on each printer, however old they are. */
const NEWEST = 20;
const MOST_AT_ONCE = 20;

/**
 * Which of the files on one printer can be removed: those of old prints, those that arrived only in part, and those that
 * their order no longer wants.
 */
export function oldFiles(prints: readonly Print[], needOf: NeedOf, now = Date.now()): string[] {
  const there = prints.filter((print) => !print.removed);
  const files = [...new Set(there.map(({ file }) => file))];
  const newest = files.slice(-NEWEST);
  const isRecent = ({ ended, sent }: Print) =>
    ended ? now - ended.at < KEEP_PRINTED : now - sent < KEEP_UNUSED;
  const needed = there.filter((print) => {
    if (print.partial) return false;
    if (isComing(print)) return true;
    const need = print.for && needOf(print.for);
    return need !== 'dropped' && (need === 'awaited' || isRecent(print) || newest.includes(print.file));
  });
  return files.filter((file) => !needed.some((print) => print.file === file)).slice(0, MOST_AT_ONCE);
}
