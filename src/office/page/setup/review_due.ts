import type { OfficeState } from '../../core/state.js';

const WEEK_MS = 604_800_000;

/**
 * Whether to ask the owner for a review: after a week and at least five results, at most twice, and at least a
 * week apart.
 */
export function reviewDue({ stats, review }: Pick<OfficeState, 'stats' | 'review'>, now: number): boolean {
  return (
    !review.done &&
    review.asked < 2 &&
    now - stats.first >= WEEK_MS &&
    stats.delivered >= 5 &&
    now - review.at >= WEEK_MS
  );
}
