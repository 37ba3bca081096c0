import { Worker } from 'node:worker_threads';
import { unpackError, type ThreadError } from '../../base/core/thread_error.js';
import { prepare, type CheckedCopy } from './copy_in.js';

type Answer = { ok: true; info: CheckedCopy } | { ok: false; error: ThreadError };

/**
 * Calls `prepare` on a worker thread, because it may have to read 300 MB. If no worker can run, calls it in this
 * thread.
 */
export function prepareAsync(
  src: string,
  dir: string,
  thread = new URL('./copy_in_worker.js', import.meta.url),
): Promise<CheckedCopy> {
  return new Promise((resolve, reject) => {
    const here = () => {
      try {
        resolve(prepare(src, dir));
      } catch (error) {
        reject(error as Error);
      }
    };
    let worker: Worker;
    try {
      worker = new Worker(thread, { workerData: { src, dir } });
    } catch {
      here();
      return;
    }
    let answered = false;
    worker.on('message', (answer: Answer) => {
      answered = true;
      if (answer.ok) resolve(answer.info);
      else reject(unpackError(answer.error));
    });
    worker.on('error', () => {
      if (!answered) here();
      answered = true;
    });
    worker.on('exit', (code) => {
      if (!answered) reject(new Error(`check exited ${code}`));
    });
  });
}
