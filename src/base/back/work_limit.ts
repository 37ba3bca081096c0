const STEP = 5000;

/**
 * A time limit for work. It stands still while the computer sleeps: a timeout would be over on waking, though the work
 * goes on unharmed, or its answer has just come in.
 */
export function workLimit(over: () => void, ms: number, step = STEP): NodeJS.Timeout {
  let left = Math.max(1, Math.ceil(ms / step));
  const timer = setInterval(() => {
    // However late one comes, it is one.
    if (--left > 0) return;
    clearInterval(timer);
    over();
  }, ms / left);
  return timer;
}

/** The same as a signal, for a request: what is paid for may have been answered meanwhile. */
export function workSignal(ms: number): AbortSignal {
  const limit = new AbortController();
  workLimit(() => limit.abort(), ms).unref();
  return limit.signal;
}
