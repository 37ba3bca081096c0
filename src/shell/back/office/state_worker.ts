import { parentPort } from 'node:worker_threads';
import { packError } from '../../../base/core/thread_error.js';
import type { FromWorker, ToWorker } from './state_thread.js';
import { writeState } from './state_write.js';

const port = parentPort!;
let pieces: Uint8Array[] = [];

port.on('message', (message: ToWorker) => {
  if ('piece' in message) {
    pieces.push(message.piece);
    return;
  }
  const text = [Buffer.concat(pieces).toString()];
  pieces = [];
  port.postMessage(write(text, message.job));
});

function write(text: string[], job: Extract<ToWorker, { job: object }>['job']): FromWorker {
  try {
    return { refreshed: writeState({ ...job, text }) };
  } catch (error) {
    return { error: packError(error) };
  }
}
