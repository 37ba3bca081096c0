import { Worker } from 'node:worker_threads';
import { compareNow } from './compare.js';
import type { Compare, Compared } from './data_files.js';

/** In bytes. Reading a file up to this size takes less time than starting a thread. */
const SMALL = 300_000;

/** Reads and compares a large office on a thread, so that the back end can answer meanwhile. */
export const compareOnThread: Compare = async (source, there, bytes) => {
  if (bytes <= SMALL) return compareNow(source, there);
  return new Promise<Compared | null>((done, failed) => {
    const thread = new Worker(new URL('./compare_worker.js', import.meta.url), {
      workerData: { source, there },
    });
    thread.once('message', done);
    thread.once('error', failed);
    thread.once('exit', () => failed(new Error('The comparing thread ended.')));
  });
};
