import { parentPort, workerData } from 'node:worker_threads';
import { convert, type HandoffJob } from './handoff.js';

try {
  convert(workerData as HandoffJob);
  parentPort!.postMessage({});
} catch (error) {
  parentPort!.postMessage({ error: error instanceof Error ? error.message : '' });
}
