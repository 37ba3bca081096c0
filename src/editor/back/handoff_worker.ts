import { parentPort, workerData } from 'node:worker_threads';
import { PlainError } from '../../base/core/plain_error.js';
import { convert, type HandoffJob } from './handoff.js';

try {
  convert(workerData as HandoffJob);
  parentPort!.postMessage({});
} catch (error) {
  const message = error instanceof Error ? error.message : '';
  parentPort!.postMessage({ error: message, plain: error instanceof PlainError });
}
