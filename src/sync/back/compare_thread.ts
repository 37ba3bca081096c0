import { Worker } from 'node:worker_threads';
import { compareNow } from './compare.js';
import type { Compare, Compared } from './data_files.js';

/** Files up to this size are read sooner than a thread starts. */
const SMALL = 300_000;

/** Reads and fingerprints large offices on a thread, so that the back end goes on answering meanwhile. */
export const compareOnThread: Compare = async (source, there, size) => {
  if (size <= SMALL) return compareNow(source, there);
  return new Promise<Compared | null>((done, failed) => {
    const thread = new Worker(new URL('./compare_worker.js', import.meta.url), {
      workerData: { source, there },
    });
    thread.once('message', done);
    thread.once('error', failed);
    thread.once('exit', () => failed(new Error('The comparing thread ended.')));
  });
};
