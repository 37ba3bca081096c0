import { parentPort } from 'node:worker_threads';
import { isRecord } from '../../base/core/result.js';
import { writeState, type StateWrite } from './state_write.js';

parentPort!.on('message', (job: StateWrite) => {
  try {
    parentPort!.postMessage({ refreshed: writeState(job) });
  } catch (error) {
    // An error's code does not survive the way between threads.
    const { message, code } = isRecord(error) ? error : { message: error, code: undefined };
    parentPort!.postMessage({ error: String(message), code });
  }
});
