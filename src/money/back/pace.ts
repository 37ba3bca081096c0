import { setImmediate as nextTurn } from 'node:timers/promises';

/**
 * Called every few milliseconds during long work, so that the rest of the application isn't blocked. `share`: how
 * much is done, from 0 to 1.
 */
export type Pace = (share: number) => Promise<void>;

const LONGEST = 15;

/** Returns a pace that lets other work run every 15 ms. `tell` is called with the progress in percent. */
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

/**
 * Returns the pace for a part of the work. For the second half, from 0.5 to 1, a share of 0.5 counts as 0.75 of the
 * whole.
 */
export function part(pace: Pace, from: number, to: number): Pace {
  return (share) => pace(from + share * (to - from));
}
