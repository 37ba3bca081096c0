import { effective, type Verdict } from './verdict.js';

/** What is known about the print in front of a camera, as far as it decides whether that print has to be stopped. */
export interface Seen {
  /**
   * - "new": the AI hasn't judged it yet.
   * - "fine": it looks fine.
   * - "suspect": it looked bad once, and another check has to confirm that.
   * - "failed": two checks in a row looked bad.
   * - "recheck": it had failed, but may have been stopped or replaced since. The next check decides.
   * - "failed earlier": it had failed before a restart, and may be fixed by now. Two checks have to confirm it again.
   * - "dismissed": the owner knows that it failed, and decides what to do.
   */
  looks: 'new' | 'fine' | 'suspect' | 'failed' | 'recheck' | 'failed earlier' | 'dismissed';
  /** When the print last looked bad. */
  badAt: number;
  /** Pictures from before this time say nothing about the print. */
  since: number;
  /** The print that the printer is at, and whether it is paused. Null for a webcam on its own. */
  print: string | null;
  paused: boolean;
  /** When the printer last reported its status. */
  statusAt: number;
  /** The owner clicked "Stop the print", but that hasn't reached the printer yet. */
  stopWanted: boolean;
  /** The owner said that the print is fine. Until the AI agrees, a failure raises an alert but doesn't stop it. */
  vouched: boolean;
}

export const UNSEEN: Seen = Object.freeze({
  looks: 'new',
  badAt: 0,
  since: 0,
  print: null,
  paused: false,
  statusAt: 0,
  stopWanted: false,
  vouched: false,
});

/** Two checks confirm each other only if they are no farther apart: the computer may have slept in between. */
const CONFIRMS_WITHIN = 15 * 60_000;
/**
 * After this long without a status, the same file may have been started again. A slow camera and a slow AI alone take up
 * to three minutes.
 */
const LONG_SILENCE = 5 * 60_000;

/**
 * Decides what to do about a print: stop it, check it again soon, or wait for the next check or for the owner. "over":
 * there is nothing to stop, because the print looks fine or is over.
 */
export function judge(
  { looks, paused, stopWanted, vouched, print: now }: Seen,
  autoStop: boolean,
  print = now,
): 'stop' | 'check' | 'wait' | 'over' {
  if (print !== now || looks === 'fine') return 'over';
  if (looks === 'suspect' || looks === 'recheck') return 'check';
  // A paused print wastes nothing, and may go on, for example with a new spool.
  return looks === 'failed' && (stopWanted || (autoStop && !paused && !vouched)) ? 'stop' : 'wait';
}

/** Forgets what was seen, so that the print is judged anew. */
export const afresh = (seen: Seen, now: number): Seen => ({
  ...seen,
  looks: 'new',
  since: now,
  stopWanted: false,
});

/** Returns what is known about the print after the printer has reported its status. */
export function afterStatus(before: Seen, status: Pick<Seen, 'print' | 'paused'>, now: number): Seen {
  const { looks, statusAt, print, paused } = before;
  const seen = { ...before, ...status, statusAt: now };
  if (seen.print !== print) return { ...afresh(seen, now), vouched: false };
  if (paused && !seen.paused) return afresh(seen, now);
  if (Math.abs(now - statusAt) <= LONG_SILENCE) return seen;
  return { ...seen, since: now, looks: looks === 'failed' ? 'recheck' : looks === 'suspect' ? 'new' : looks };
}

/** Returns what is known after a check. `alert` is true if the print has failed and the owner doesn't know yet. */
export function afterCheck(
  before: Seen,
  verdict: Verdict | null,
  now: number,
): { seen: Seen; alert: boolean } {
  const { looks, badAt } = before;
  const as = (next: Seen['looks'], more?: Partial<Seen>) => ({ ...before, looks: next, ...more });
  switch (effective(verdict)) {
    case 'ok':
      // The owner wants it stopped, and knows better than the AI, as long as it is surely the same print.
      if (before.stopWanted && looks === 'failed') return { seen: before, alert: false };
      return { seen: as('fine', { stopWanted: false, vouched: false }), alert: false };
    case 'warning':
      return { seen: looks === 'suspect' || looks === 'recheck' ? as('new') : before, alert: false };
    case 'failed': {
      const alert = looks === 'suspect' && now - badAt <= CONFIRMS_WITHIN;
      const isKnown = looks === 'failed' || looks === 'recheck';
      const next = alert || isKnown ? 'failed' : looks === 'failed earlier' ? 'recheck' : 'suspect';
      return { seen: as(looks === 'dismissed' ? 'dismissed' : next, { badAt: now }), alert };
    }
    default:
      return { seen: before, alert: false };
  }
}

/**
 * How an attempt to stop a print ended:
 * - "done": the printer accepted the stop. Only a check shows whether it really stopped.
 * - "over": the printer was no longer at that print.
 * - "refused": the printer won't take a stop from Pelmora.
 * - "unheard": the printer didn't answer, so it is asked again.
 */
export type StopEnd = 'done' | 'over' | 'refused' | 'unheard';

export function afterStop(seen: Seen, end: StopEnd, byOwner: boolean, now: number): Seen {
  switch (end) {
    case 'done':
      return { ...seen, looks: 'recheck', stopWanted: false };
    case 'over':
      return afterStatus(seen, { print: null, paused: false }, now);
    case 'refused':
      return leave(seen);
    case 'unheard':
      return byOwner ? { ...seen, looks: 'failed', stopWanted: true } : seen;
  }
}

/** Leaves a failed print to the owner, who has seen the alert. It is watched again once it looks fine. */
export const leave = (seen: Seen): Seen =>
  ['failed', 'recheck', 'failed earlier'].includes(seen.looks)
    ? { ...seen, looks: 'dismissed', stopWanted: false }
    : seen;
