const STEP = 5000;

/**
 * Calls `over` after this time, not counting the time in which the computer sleeps. With setTimeout, the limit would be
 * over on waking, although the work is unharmed or its response has just arrived.
 */
export function workLimit(over: () => void, ms: number, step = STEP): NodeJS.Timeout {
  let left = Math.max(1, Math.ceil(ms / step));
  const timer = setInterval(() => {
    // However late an interval fires, it counts as one step.
    if (--left > 0) return;
    clearInterval(timer);
    over();
  }, ms / left);
  return timer;
}

/** The same limit as an abort signal, for requests. A paid response may have arrived while the computer slept. */
export function workSignal(ms: number): AbortSignal {
  const limit = new AbortController();
  workLimit(() => limit.abort(), ms).unref();
  return limit.signal;
}
