import { attempt } from '../../base/page/attempt.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import type { Limit } from '../core/channels.js';
import { PAUSE_WORDS } from '../core/spend.js';
import { tellPhones } from './alerts.js';
import { back, redraw, ST } from './state.js';

/** Notes that a limit has stopped the AI checks, and tells the owner once for its month or day. */
export function pause(why: Limit): void {
  const key = `${why}:${why === 'day' ? dayKey() : monthKey()}`;
  if (ST.paused?.key === key) return;
  ST.paused = { key, why, hidden: false };
  void notify(why);
  redraw();
}

async function notify(why: Limit): Promise<void> {
  const answer = await attempt(back.paused(why));
  if (answer.ok && !answer.news) return;
  const words = PAUSE_WORDS[why];
  const { cap, perDay } = ST.settings!;
  // At night, nobody sees the notice on the desktop.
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
