/*
 * Gives the hidden page one object through which it receives AI jobs and reports progress, results
 * and readiness.
 */
import type { BridgePort } from '../../../base/core/port.js';
import { AI_DONE, AI_JOB, AI_PROGRESS, AI_READY, type AiJob, type PlmAi } from '../../core/jobs.js';

declare const host: BridgePort;

const plmAi: PlmAi = {
  onJob: (callback) => host.on(AI_JOB, (job) => callback(job as AiJob)),
  done: (message) => host.send(AI_DONE, message),
  // Progress text is cut to 200 characters.
  progress: (id, text) => host.send(AI_PROGRESS, { id, text: String(text).slice(0, 200) }),
  ready: () => host.send(AI_READY),
};
host.expose('plmAi', plmAi);
