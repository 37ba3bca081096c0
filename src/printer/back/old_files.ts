import { isComing, type Print } from '../core/prints.js';
import type { NeedOf } from './api.js';

const DAY = 24 * 60 * 60_000;
/** After so long nobody starts it on the printer any more: what was printed, and what only lies there. */
const OVER = 7 * DAY;
const UNUSED = 30 * DAY;
/** Files that stay on each printer, and how many go at once. */
const NEWEST = 20;
const AT_ONCE = 20;

/**
 * Of the prints on one printer, the files that nobody will print again: of prints that are long over, and what came only
 * in part. The newest stay, but for those that must not be printed anymore.
 */
export function oldFiles(prints: readonly Print[], needOf: NeedOf, now = Date.now()): string[] {
  const there = prints.filter((print) => !print.removed);
  const files = [...new Set(there.map(({ file }) => file))];
  const newest = files.slice(-NEWEST);
  const isRecent = ({ ended, sent }: Print) => (ended ? now - ended.at < OVER : now - sent < UNUSED);
  const needed = there.filter((print) => {
    if (print.partial || isComing(print)) return !print.partial;
    const need = print.for && needOf(print.for);
    return need !== 'dropped' && (need === 'awaited' || isRecent(print) || newest.includes(print.file));
  });
  return files.filter((file) => !needed.some((print) => print.file === file)).slice(0, AT_ONCE);
}
