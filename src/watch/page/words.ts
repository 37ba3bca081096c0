import { namesOf, PROV, whoCan } from '../../ai/core/providers.js';
import { kindName } from '../../printer/core/words.js';
import type { VisionAi, WatchEntry } from '../core/channels.js';
import { perHour, ratesFor } from '../core/spend.js';
import type { Verdict } from '../core/verdict.js';
import { ST, usesWebcam, type TargetView } from './state.js';

export const pct = ({ confidence }: Verdict): string => `${Math.round(confidence * 100)}% sure`;
export const aiName = (id: VisionAi): string => PROV[id].label;
export const BLIND = `${namesOf(
  whoCan(({ img }) => !img),
  'and',
)} can't look at pictures.`;

export const kindWord = (target: TargetView): string =>
  (target.kind === 'usb' ? 'Not connected to Pelmora' : kindName(target.kind)) +
  (target.connected && usesWebcam(target) ? ' · USB webcam' : '');

export const ROW_WORDS: Record<WatchEntry['kind'], string> = {
  check: 'AI check',
  alert: 'Alert sent',
  stopped: 'Print stopped',
  stop_failed: "Couldn't stop the print",
};

export const clock = (at: number): string =>
  new Date(at).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' });

export function ago(at: number): string {
  const seconds = Math.max(0, Math.round((Date.now() - at) / 1000));
  if (seconds < 60) return `${seconds} s ago`;
  return seconds < 3600 ? `${Math.round(seconds / 60)} min ago` : clock(at);
}

export function inMin(ms: number): string {
  return ms < 60_000 ? 'in under a minute' : `in about ${Math.round(ms / 60_000)} min`;
}

/** What the owner's checks have used so far, once there are enough to tell. */
export function measured() {
  const { checks, inTok, outTok } = ST.spend;
  return checks >= 3 ? { n: checks, inTok, outTok } : null;
}
/** What an hour of watching one printer costs, in dollars. */
export const hourCost = (id: VisionAi) => perHour(id, ratesFor(id, PLM_AI.rates(id)), measured());
