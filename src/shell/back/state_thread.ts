import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import type { StateWrite } from './state_write.js';

/** An office goes to the thread in pieces: handing over a large text at once would itself block the back end. */
const PIECE = 512 * 1024;

export type ToWorker = { piece: string } | { job: Omit<StateWrite, 'text'> };
export type FromWorker = { refreshed: boolean } | { error: string; code?: unknown };

/** Writes offices on a thread of its own. One save at a time. */
export function stateThread(): (job: StateWrite) => Promise<boolean> {
  let worker: Worker | null = null;

  function start(): Worker {
    const fresh = new Worker(new URL('./state_worker.js', import.meta.url));
    fresh.unref();
    return fresh;
  }

  return async ({ text, ...job }) => {
    const thread = (worker ??= start());
    const send = (message: ToWorker) => thread.postMessage(message);
    const answer = nextAnswer(thread);
    try {
      for (let at = 0; at < text.length; at += PIECE) {
        send({ piece: text.slice(at, at + PIECE) });
        await nextTurn();
      }
      send({ job });
      const done = await answer;
      if ('refreshed' in done) return done.refreshed;
      throw Object.assign(new Error(done.error), { code: done.code });
    } catch (error) {
      // Pieces may be left behind in it.
      worker = null;
      void thread.terminate();
      throw error;
    }
  };
}

function nextAnswer(thread: Worker): Promise<FromWorker> {
  const answer = new Promise<FromWorker>((resolve, reject) => {
    thread.removeAllListeners();
    thread.once('message', resolve);
    thread.once('error', reject);
    thread.once('exit', () => reject(new Error('The saving thread ended.')));
  });
  // It may fail while the pieces are still on their way.
  answer.catch(() => {});
  return answer;
}
