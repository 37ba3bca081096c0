import { parentPort, workerData } from 'node:worker_threads';
import { prepare } from './copy_in.js';
import { ImportError } from './import_error.js';

const { src, dir } = workerData as { src: string; dir: string };
try {
  parentPort!.postMessage({ ok: true, info: prepare(src, dir) });
} catch (error) {
  const message = error instanceof Error ? error.message : String(error);
  parentPort!.postMessage({ ok: false, plain: error instanceof ImportError, error: message });
}
