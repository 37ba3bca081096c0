import { Worker } from 'node:worker_threads';
import { unpackError, type ThreadError } from '../../base/core/thread_error.js';
import { prepare, type CheckedCopy } from './copy_in.js';

type Answer = { ok: true; info: CheckedCopy } | { ok: false; error: ThreadError };

/** Checks on a thread of its own, because it may read 300 MB; in place where no thread can run. */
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
