import { attempt } from '../../base/page/attempt.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import type { Limit } from '../core/channels.js';
import { back, redraw, ST } from './state.js';

/** A limit has stopped the AI checks: the owner is told once for its month or day. */
export function pause(why: Limit): void {
  const key = `${why}:${why === 'day' ? dayKey() : monthKey()}`;
  if (ST.paused?.key === key) return;
  ST.paused = { key, why, hidden: false };
  void attempt(back.paused(why));
  redraw();
}

export function unpause(): void {
  if (!ST.paused) return;
  ST.paused = null;
  redraw();
}
