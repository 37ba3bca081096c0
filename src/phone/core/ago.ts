/*
 * Turns a time in milliseconds into an age label: 100 seconds gives "2 min ago", a full day a
 * date.
 */
import { shortDay } from '../../base/core/dates.js';

const MINUTE = 60_000;

export function ago(then: number, now = Date.now()): string {
  if (!then) return 'never';
  const minutes = (now - then) / MINUTE;
  if (minutes < 1.5) return 'just now';
  if (minutes < 60) return `${Math.round(minutes)} min ago`;
  if (minutes < 24 * 60) return `${Math.round(minutes / 60)} h ago`;
  return shortDay(then);
}
