import { parentPort, workerData } from 'node:worker_threads';
import { packError } from '../../base/core/thread_error.js';
import { prepare } from './copy_in.js';

const { src, dir } = workerData as { src: string; dir: string };
try {
  parentPort!.postMessage({ ok: true, info: prepare(src, dir) });
} catch (error) {
  parentPort!.postMessage({ ok: false, error: packError(error) });
}
