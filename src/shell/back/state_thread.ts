import { Worker } from 'node:worker_threads';
import type { StateWrite } from './state_write.js';

type Answer = { refreshed: boolean } | { error: string; code?: string };

/** Writes offices on a thread of its own, one after the other. */
export function stateThread(): (job: StateWrite) => Promise<boolean> {
  let worker: Worker | null = null;

  function start(): Worker {
    const fresh = new Worker(new URL('./state_worker.js', import.meta.url));
    fresh.unref();
    return fresh;
  }

  return (job) =>
    new Promise((resolve, reject) => {
      const thread = (worker ??= start());
      const settle = () => {
        thread.off('message', answered);
        thread.off('error', failed);
        thread.off('exit', ended);
      };
      const answered = (answer: Answer) => {
        settle();
        if ('refreshed' in answer) resolve(answer.refreshed);
        else reject(Object.assign(new Error(answer.error), { code: answer.code }));
      };
      const failed = (error: Error) => {
        settle();
        worker = null;
        reject(error);
      };
      const ended = () => failed(new Error('The saving thread ended.'));
      thread.on('message', answered);
      thread.on('error', failed);
      thread.on('exit', ended);
      thread.postMessage(job);
    });
}
