import type { Seen } from './judge.js';
import type { PrecheckResult } from './precheck.js';
import type { Verdict } from './verdict.js';

/** Times in milliseconds, except `perHour`. */
export const TIMING = Object.freeze({
  /** How often a picture is taken while the printer prints. */
  frame: 20_000,
  /** How often the printer is asked for its status. */
  status: 60_000,
  /** How often the AI checks a picture. */
  ai: 180_000,
  /** The shortest time between two checks, after a sudden change. */
  minGap: 45_000,
  /** How soon after a bad check another one has to confirm it. */
  confirm: 60_000,
  /** For how long a picture that stays the same isn't checked again. */
  maxSkip: 900_000,
  /** The most checks of a printer in an hour. */
  perHour: 30,
});

const HOUR = 3_600_000;

export interface CheckSchedule {
  lastAi: number;
  aiTimes: number[];
}

export type CheckPlan =
  { ai: true; why: 'confirm' | 'flag' | 'due' } | { ai: false; skip: 'idle' | 'hour' | 'unchanged' | 'wait' };

/** The checks of the last hour. Those in the future don't count: the clock was set back since. */
export const lastHour = (times: readonly number[], now: number): number[] =>
  times.filter((at) => at <= now && now - at < HOUR);

export function plan(
  st: Partial<CheckSchedule> | null | undefined,
  now: number,
  o: {
    printing: boolean;
    /** The print looked bad, and another check has to confirm that. */
    confirm?: boolean;
    pre?: PrecheckResult | null;
    timing?: Partial<Record<keyof typeof TIMING, number>>;
  },
): CheckPlan {
  const t = { ...TIMING, ...o.timing };
  if (!o.printing) return { ai: false, skip: 'idle' };
  if (lastHour(st?.aiTimes ?? [], now).length >= t.perHour) return { ai: false, skip: 'hour' };
  // The camera hangs if it sends the very same picture again. That says nothing about the print.
  if (o.pre?.diffAi === 0) return { ai: false, skip: 'unchanged' };
  const since = st?.lastAi ? now - st.lastAi : Infinity;
  if (o.confirm && since >= t.confirm) return { ai: true, why: 'confirm' };
  if (o.pre?.flag && since >= t.minGap) return { ai: true, why: 'flag' };
  if (since < t.ai) return { ai: false, skip: 'wait' };
  if (o.pre?.sameAsAi && since < t.maxSkip && !o.confirm) return { ai: false, skip: 'unchanged' };
  return { ai: true, why: 'due' };
}

const ownerKnows = ({ looks }: Seen): boolean => looks === 'failed' || looks === 'dismissed';

/** What the AI last said about a print. Null before the first check, "nothing" if no readable answer came. */
export type LastAnswer = Verdict | 'nothing' | null;

/**
 * How long after a check the next one is due. Once the owner knows of a failure, the only news is that the print looks
 * fine again. And after a false alarm, the same alarm must not come back a minute later.
 */
export const interval = (answer: LastAnswer, seen: Seen): number =>
  answer !== 'nothing' && (ownerKnows(seen) || seen.vouched) ? TIMING.maxSkip : TIMING.ai;

/** For how long a picture that stays the same isn't sent to the AI again. */
export function longestSkip(answer: LastAnswer, seen: Seen, isReachable: boolean): number {
  if (!answer) return 0;
  // Ask again soon, or a single lost answer looks as if the AI were down. But a paused print can't fail meanwhile.
  if (answer === 'nothing') return seen.paused && isReachable ? Infinity : 0;
  // The print is paused, or its printer may be off. Nothing may move there for days.
  if (seen.paused || !isReachable) return Infinity;
  const isClear = answer.status === 'ok' || answer.reason === 'camera_blocked';
  return isClear || ownerKnows(seen) ? TIMING.maxSkip : 0;
}

/** How soon after a check a sudden change may cause the next one. Frequent changes wait longer, to save checks. */
export function flagGap({ aiTimes }: CheckSchedule): number {
  const early = aiTimes.filter((at, i) => at - aiTimes[i - 1]! < TIMING.ai).length;
  return early < TIMING.perHour - HOUR / TIMING.ai ? TIMING.minGap : TIMING.ai;
}

export function noteAi(st: Partial<CheckSchedule> | null | undefined, now: number): CheckSchedule {
  return { lastAi: now, aiTimes: [...lastHour(st?.aiTimes ?? [], now), now] };
}
