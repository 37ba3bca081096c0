import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { unpackError, type ThreadError } from '../../../base/core/thread_error.js';
import type { StateWrite } from './state_write.js';

/** Characters per message. Sending a large text at once would block the back end. */
const PIECE = 128 * 1024;
const utf8 = new TextEncoder();

/** A piece is UTF-8, because its bytes can be passed to another thread without being copied. */
export type ToWorker = { piece: Uint8Array } | { job: Omit<StateWrite, 'text'> };
export type FromWorker = { refreshed: boolean } | { error: ThreadError };

/** Saves offices in a separate thread, one save at a time. */
export function stateThread(): (job: StateWrite) => Promise<boolean> {
  let thread: Worker | null = null;
  let settle: { resolve: (answer: FromWorker) => void; reject: (error: Error) => void } | null = null;

  function start(): Worker {
    const fresh = new Worker(new URL('./state_worker.js', import.meta.url));
    fresh.on('message', (answer: FromWorker) => settle?.resolve(answer));
    fresh.on('error', (error: Error) => settle?.reject(error));
    fresh.on('exit', () => {
      thread = null;
      settle?.reject(new Error('The saving thread ended.'));
    });
    return fresh;
  }

  return async ({ text, ...job }) => {
    const to = (thread ??= start());
    to.ref();
    const answer = new Promise<FromWorker>((resolve, reject) => (settle = { resolve, reject }));
    // The thread may fail while the pieces are still being sent. Without this, that would be an unhandled rejection.
    answer.catch(() => {});
    for (const long of text)
      for (let at = 0, end; at < long.length; at = end) {
        end = at + PIECE;
        // Half of a surrogate pair would be lost, so the whole character goes into the next piece.
        if (/[\uD800-\uDBFF]/.test(long[end - 1] ?? '')) end--;
        const piece = utf8.encode(long.slice(at, end));
        to.postMessage({ piece } satisfies ToWorker, [piece.buffer]);
        await nextTurn();
      }
    to.postMessage({ job } satisfies ToWorker);
    const done = await answer;
    // An idle thread must not keep the process from ending.
    to.unref();
    if ('error' in done) throw unpackError(done.error);
    return done.refreshed;
  };
}
