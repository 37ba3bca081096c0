import { parentPort, workerData } from 'node:worker_threads';
import { packError } from '../../base/core/thread_error.js';
import { convert, type HandoffJob } from './handoff.js';

try {
  parentPort!.postMessage({ plates: convert(workerData as HandoffJob) });
} catch (error) {
  parentPort!.postMessage({ error: packError(error) });
}
