import type { PrecheckResult } from './precheck.js';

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

export function plan(
  st: Partial<CheckSchedule> | null | undefined,
  now: number,
  o: {
    printing: boolean;
    /** It looked bad, and a second look has to say whether it has failed. */
    confirm?: boolean;
    /** The AI hasn't looked since the print began or went on: that the picture is as before says nothing. */
    first?: boolean;
    /** Nothing may move there for days: it is paused, or its printer doesn't answer and may be off. */
    still?: boolean;
    pre?: PrecheckResult | null;
    timing?: Partial<typeof TIMING>;
  },
): CheckPlan {
  const t = { ...TIMING, ...o.timing };
  if (!o.printing) return { ai: false, skip: 'idle' };
  if ((st?.aiTimes ?? []).filter((at) => at <= now && now - at < HOUR).length >= t.perHour)
    return { ai: false, skip: 'hour' };
  // The very same picture tells nothing new, and least of all that a print has failed: the camera hangs.
  if (o.pre?.diffAi === 0) return { ai: false, skip: 'unchanged' };
  const since = st?.lastAi ? now - st.lastAi : Infinity;
  if (o.confirm && since >= t.confirm) return { ai: true, why: 'confirm' };
  if (o.pre?.flag && since >= t.minGap) return { ai: true, why: 'flag' };
  if (since < t.ai) return { ai: false, skip: 'wait' };
  if (o.pre?.sameAsAi && (o.still || since < t.maxSkip) && !o.confirm && !o.first)
    return { ai: false, skip: 'unchanged' };
  return { ai: true, why: 'due' };
}

export function noteAi(st: Partial<CheckSchedule> | null | undefined, now: number): CheckSchedule {
  const recent = (st?.aiTimes ?? []).filter((at) => now - at < HOUR);
  return { lastAi: now, aiTimes: [...recent, now].slice(-60) };
}
