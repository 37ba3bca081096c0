import { attempt } from '../../base/page/attempt.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import type { Limit } from '../core/channels.js';
import { PAUSE_WORDS } from '../core/spend.js';
import { tellPhones } from './alerts.js';
import { back, redraw, ST } from './state.js';

/** A limit has stopped the AI checks: the owner is told once for its month or day. */
export function pause(why: Limit): void {
  const key = `${why}:${why === 'day' ? dayKey() : monthKey()}`;
  if (ST.paused?.key === key) return;
  ST.paused = { key, why, hidden: false };
  void tell(why);
  redraw();
}

async function tell(why: Limit): Promise<void> {
  const answer = await attempt(back.paused(why));
  if (answer.ok && !answer.news) return;
  const words = PAUSE_WORDS[why];
  const { cap, perDay } = ST.settings!;
  // At night nobody sees the desktop.
  tellPhones(
    { title: words.title, body: 'Nobody would notice if a print fails now.' },
    { task: words.title, text: words.body(cap, perDay) },
  );
}

export function unpause(): void {
  if (!ST.paused) return;
  ST.paused = null;
  redraw();
}
