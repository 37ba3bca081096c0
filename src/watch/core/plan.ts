import type { Seen } from './judge.js';
import type { PrecheckResult } from './precheck.js';
import type { Verdict } from './verdict.js';

/** When a picture goes to the AI. Milliseconds, but perHour. */
export const TIMING = Object.freeze({
  frame: 20_000,
  status: 60_000,
  ai: 180_000,
  minGap: 45_000,
  confirm: 60_000,
  maxSkip: 900_000,
  perHour: 30,
});

const HOUR = 3_600_000;

export interface CheckSchedule {
  lastAi: number;
  aiTimes: number[];
}

export type CheckPlan =
  { ai: true; why: 'confirm' | 'flag' | 'due' } | { ai: false; skip: 'idle' | 'hour' | 'unchanged' | 'wait' };

/** The looks of the last hour. Those of a clock that was set back since are none. */
export const lastHour = (times: readonly number[], now: number): number[] =>
  times.filter((at) => at <= now && now - at < HOUR);

export function plan(
  st: Partial<CheckSchedule> | null | undefined,
  now: number,
  o: {
    printing: boolean;
    /** It looked bad, and a second look has to say whether it has failed. */
    confirm?: boolean;
    pre?: PrecheckResult | null;
    timing?: Partial<Record<keyof typeof TIMING, number>>;
  },
): CheckPlan {
  const t = { ...TIMING, ...o.timing };
  if (!o.printing) return { ai: false, skip: 'idle' };
  if (lastHour(st?.aiTimes ?? [], now).length >= t.perHour) return { ai: false, skip: 'hour' };
  // The very same picture tells nothing new, and least of all that a print has failed: the camera hangs.
  if (o.pre?.diffAi === 0) return { ai: false, skip: 'unchanged' };
  const since = st?.lastAi ? now - st.lastAi : Infinity;
  if (o.confirm && since >= t.confirm) return { ai: true, why: 'confirm' };
  if (o.pre?.flag && since >= t.minGap) return { ai: true, why: 'flag' };
  if (since < t.ai) return { ai: false, skip: 'wait' };
  if (o.pre?.sameAsAi && since < t.maxSkip && !o.confirm) return { ai: false, skip: 'unchanged' };
  return { ai: true, why: 'due' };
}

const isKnown = ({ looks }: Seen): boolean => looks === 'failed' || looks === 'left';

/** What the AI's last look at a print told: null before the first, "nothing" where no answer came that can be read. */
export type Said = Verdict | 'nothing' | null;

/**
 * How long after a look the next one is due. Once the owner knows that it failed, only that it's fine again is news; and
 * who called it a false alarm isn't to have the same one again a minute later.
 */
export const interval = (said: Said, seen: Seen): number =>
  said !== 'nothing' && (isKnown(seen) || seen.vouched) ? TIMING.maxSkip : TIMING.ai;

/** How long a picture that stays the same isn't shown to the AI again. */
export function patience(said: Said, seen: Seen, answers: boolean): number {
  if (!said) return 0;
  // Who waited longer would take one lost answer for an AI that is gone. A paused print can't fail meanwhile.
  if (said === 'nothing') return seen.paused && answers ? Infinity : 0;
  // Nothing may move there for days: it is paused, or its printer may be off.
  if (seen.paused || !answers) return Infinity;
  const isClear = said.status === 'ok' || said.reason === 'camera_blocked';
  return isClear || isKnown(seen) ? TIMING.maxSkip : 0;
}

/** How long after a look a sudden change brings the next one. Too many of them would leave none of the hour's looks. */
export function flagGap({ aiTimes }: CheckSchedule): number {
  const early = aiTimes.filter((at, i) => at - aiTimes[i - 1]! < TIMING.ai).length;
  return early < TIMING.perHour - HOUR / TIMING.ai ? TIMING.minGap : TIMING.ai;
}

export function noteAi(st: Partial<CheckSchedule> | null | undefined, now: number): CheckSchedule {
  return { lastAi: now, aiTimes: [...lastHour(st?.aiTimes ?? [], now), now] };
}
