import { setImmediate as nextTurn } from 'node:timers/promises';

/** Called every few milliseconds of long work with the share that is done, so that it holds nothing else up. */
export type Pace = (share: number) => Promise<void>;

const LONGEST = 15;

/** Lets everything else have its turn when the work has gone on for long enough. `tell` hears of whole percents. */
export function pacer(tell: (pct: number) => void = () => {}): Pace {
  let since = performance.now();
  let last = 0;
  return async (share) => {
    if (performance.now() - since < LONGEST) return;
    const pct = Math.floor(share * 100);
    if (pct > last) tell((last = pct));
    await nextTurn();
    since = performance.now();
  };
}

/** The pace of one part of the work, which goes from one share of the whole to another. */
export function part(pace: Pace, from: number, to: number): Pace {
  return (share) => pace(from + share * (to - from));
}
