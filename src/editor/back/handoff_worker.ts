import { parentPort, workerData } from 'node:worker_threads';
import { packError } from '../../base/core/thread_error.js';
import { convert, type HandoffJob } from './handoff.js';

try {
  convert(workerData as HandoffJob);
  parentPort!.postMessage({});
} catch (error) {
  parentPort!.postMessage({ error: packError(error) });
}
