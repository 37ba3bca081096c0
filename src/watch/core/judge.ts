import { effective, type Verdict } from './verdict.js';

/** What was seen of the print that a camera is on, as far as it tells whether that print has to be stopped. */
export interface Seen {
  /**
   * "new": nobody could judge it yet. "once": it looked bad, and one more look has to agree. "doubt": it had failed, but
   * one look has to say whether it is still that print. "told": it had failed before a restart, and may have been mended
   * since; two looks have to agree anew. "left": its owner knows and decides.
   */
  looks: 'new' | 'fine' | 'once' | 'failed' | 'doubt' | 'told' | 'left';
  /** When it last looked bad. */
  badAt: number;
  /** Since when it is judged: a picture from before says nothing of it. */
  since: number;
  /** The print that the printer is at, and whether it is paused. Null on a webcam alone. */
  print: string | null;
  paused: boolean;
  /** When the printer last said so. */
  told: number;
  /** The owner has said "Stop", and the printer hasn't heard it yet. */
  asked: boolean;
  /** The owner has said that it is fine: until the AI sees that too, it is only told, not stopped. */
  vouched: boolean;
}

export const UNSEEN: Seen = Object.freeze({
  looks: 'new',
  badAt: 0,
  since: 0,
  print: null,
  paused: false,
  told: 0,
  asked: false,
  vouched: false,
});

/** Two looks farther apart don't confirm each other: nothing could be asked in between. */
const TOGETHER = 15 * 60_000;
/**
 * After so long without a word from the printer, the same file may have been started again. A slow camera and a slow AI
 * alone take up to three minutes.
 */
const GAP = 5 * 60_000;

/**
 * The one answer to what the watch does about a print: stop it, look again soon, or wait for the next look or for its
 * owner. "over": there is nothing to stop, as it looks fine or isn't there anymore.
 */
export function judge(
  { looks, paused, asked, vouched, print: now }: Seen,
  autoStop: boolean,
  print = now,
): 'stop' | 'look' | 'wait' | 'over' {
  if (print !== now || looks === 'fine') return 'over';
  if (looks === 'once' || looks === 'doubt') return 'look';
  // Paused, it wastes nothing and can still go on, as with a new spool.
  return looks === 'failed' && (asked || (autoStop && !paused && !vouched)) ? 'stop' : 'wait';
}

/** From now on it is judged as if nothing had been seen. */
export const afresh = (seen: Seen, now: number): Seen => ({
  ...seen,
  looks: 'new',
  since: now,
  asked: false,
});

/** The printer says what it is at. */
export function afterStatus(before: Seen, status: Pick<Seen, 'print' | 'paused'>, now: number): Seen {
  const { looks, told, print, paused } = before;
  const seen = { ...before, ...status, told: now };
  if (seen.print !== print) return { ...afresh(seen, now), vouched: false };
  if (paused && !seen.paused) return afresh(seen, now);
  if (Math.abs(now - told) <= GAP) return seen;
  return { ...seen, since: now, looks: looks === 'failed' ? 'doubt' : looks === 'once' ? 'new' : looks };
}

/** The AI has looked at it. `alert`: it has failed, and its owner doesn't know yet. */
export function afterLook(
  before: Seen,
  verdict: Verdict | null,
  now: number,
): { seen: Seen; alert: boolean } {
  const { looks, badAt } = before;
  const as = (next: Seen['looks'], more?: Partial<Seen>) => ({ ...before, looks: next, ...more });
  switch (effective(verdict)) {
    case 'ok':
      // Its owner knows better, as long as it is surely that print.
      if (before.asked && looks === 'failed') return { seen: before, alert: false };
      return { seen: as('fine', { asked: false, vouched: false }), alert: false };
    case 'warning':
      return { seen: looks === 'once' || looks === 'doubt' ? as('new') : before, alert: false };
    case 'failed': {
      const alert = looks === 'once' && now - badAt <= TOGETHER;
      const isKnown = looks === 'failed' || looks === 'doubt';
      const next = alert || isKnown ? 'failed' : looks === 'told' ? 'doubt' : 'once';
      return { seen: as(looks === 'left' ? 'left' : next, { badAt: now }), alert };
    }
    default:
      return { seen: before, alert: false };
  }
}

/**
 * What came of a stop. "done": the printer said yes, and only a look tells whether it did. "over": that print wasn't there
 * anymore. "unheard": nobody said no, so it is asked again.
 */
export type StopEnd = 'done' | 'over' | 'refused' | 'unheard';

export function afterStop(seen: Seen, came: StopEnd, byOwner: boolean, now: number): Seen {
  switch (came) {
    case 'done':
      return { ...seen, looks: 'doubt', asked: false };
    case 'over':
      return afterStatus(seen, { print: null, paused: false }, now);
    case 'refused':
      return leave(seen);
    case 'unheard':
      return byOwner ? { ...seen, looks: 'failed', asked: true } : seen;
  }
}

/** Its owner has looked at it: until it looks fine once more, it is theirs. */
export const leave = (seen: Seen): Seen =>
  ['failed', 'doubt', 'told'].includes(seen.looks) ? { ...seen, looks: 'left', asked: false } : seen;
