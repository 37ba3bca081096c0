import { workLimit } from '../../base/back/work_limit.js';
import { STOPPED } from './errors.js';
import { send, Unanswered, type Send } from './http.js';

/** The network and the clock. Passed in, so that tests can replace them. */
export interface Outside {
  send: Send;
  now: () => number;
  /** Throws "Stopped." as soon as the signal is aborted. */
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
 * Runs one request with a timeout and the job's stop signal. If it fails, `ended` creates the error. `sent` tells it
 * whether the service had received the whole request.
 */
export async function limited<T>(
  { wait }: Pick<Outside, 'wait'>,
  ms: number,
  stop: AbortSignal | undefined,
  request: (signal: AbortSignal) => Promise<T>,
  ended: (how: Ended, sent: boolean) => Error,
): Promise<T> {
  if (stop?.aborted) throw ended('stopped', false);
  const timeout = new AbortController();
  const finished = new AbortController();
  wait(ms, finished.signal).then(
    () => timeout.abort(),
    () => {},
  );
  try {
    return await request(stop ? AbortSignal.any([timeout.signal, stop]) : timeout.signal);
  } catch (error) {
    const how = stop?.aborted ? 'stopped' : timeout.signal.aborted ? 'slow' : 'lost';
    throw ended(how, error instanceof Unanswered);
  } finally {
    finished.abort();
  }
}
