const STEP = 5000;

/**
 * A time limit for work on this computer. It stands still while the computer sleeps, as the work does. A timeout would
 * be over on waking, with the work unharmed.
 */
export function workLimit(over: () => void, ms: number, step = STEP): NodeJS.Timeout {
  let left = Math.ceil(ms / step);
  const timer = setInterval(
    () => {
      // However late one comes, it is one.
      if (--left > 0) return;
      clearInterval(timer);
      over();
    },
    Math.min(ms, step),
  );
  return timer;
}
