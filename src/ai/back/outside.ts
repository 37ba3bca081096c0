import { workLimit } from '../../base/back/work_limit.js';
import { STOPPED } from './errors.js';
import { send, Unanswered, type Send } from './http.js';

/** The network and the clock, handed in so that tests need neither. */
export interface Outside {
  send: Send;
  now: () => number;
  /** Fails at once with "Stopped." when the signal fires, or has fired already. */
  wait: (ms: number, signal?: AbortSignal) => Promise<void>;
}

export const OUTSIDE: Outside = { send, now: Date.now, wait };

export function wait(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(STOPPED());
    const stop = () => {
      clearTimeout(timer);
      reject(STOPPED());
    };
    const timer = workLimit(() => {
      signal?.removeEventListener('abort', stop);
      resolve();
    }, ms);
    signal?.addEventListener('abort', stop, { once: true });
  });
}

export type Ended = 'stopped' | 'slow' | 'lost';

/**
 * Runs one request under a time limit and the job's stop signal. `ended` turns what cut it short into the failure;
 * `sent`: the service had the whole request by then.
 */
export async function limited<T>(
  { wait }: Pick<Outside, 'wait'>,
  ms: number,
  stop: AbortSignal | undefined,
  request: (signal: AbortSignal) => Promise<T>,
  ended: (how: Ended, sent: boolean) => Error,
): Promise<T> {
  if (stop?.aborted) throw ended('stopped', false);
  const limit = new AbortController();
  const over = new AbortController();
  wait(ms, over.signal).then(
    () => limit.abort(),
    () => {},
  );
  try {
    return await request(stop ? AbortSignal.any([limit.signal, stop]) : limit.signal);
  } catch (error) {
    const how = stop?.aborted ? 'stopped' : limit.signal.aborted ? 'slow' : 'lost';
    throw ended(how, error instanceof Unanswered);
  } finally {
    over.abort();
  }
}
