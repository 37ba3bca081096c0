import { parentPort, workerData } from 'node:worker_threads';
import { PlainError } from '../../base/core/plain_error.js';
import { prepare } from './copy_in.js';

const { src, dir } = workerData as { src: string; dir: string };
try {
  parentPort!.postMessage({ ok: true, info: prepare(src, dir) });
} catch (error) {
  const message = error instanceof Error ? error.message : String(error);
  parentPort!.postMessage({ ok: false, plain: error instanceof PlainError, error: message });
}
