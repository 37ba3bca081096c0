import { plainly } from '../../base/page/attempt.js';
import { uid } from '../../base/core/uid.js';
import type { StudioRequest, StudioResult } from '../core/channels.js';

const MOST_LETTERS = 160;
const BUSY_WAIT = 4000;

/** Callbacks for the progress of each run, by job id. */
const progressCallbacks = new Map<string, (line: string) => void>();
let listening = false;

/** Runs a maker for another feature, without opening the Studio's window. Waits if too many 3D jobs are running. */
export async function runMaker(
  request: StudioRequest,
  tell: (line: string) => void,
  signal?: AbortSignal,
): Promise<StudioResult> {
  if (!listening)
    plm.studio.onProgress(({ jobId, text }) => progressCallbacks.get(jobId)?.(text.slice(0, MOST_LETTERS)));
  listening = true;
  const jobId = `mk${uid()}`;
  const stop = () => void plm.studio.stop(jobId);
  progressCallbacks.set(jobId, tell);
  signal?.addEventListener('abort', stop);
  try {
    for (;;) {
      if (signal?.aborted) return { ok: false, stopped: true };
      const answer = await plm.studio.run({ ...request, jobId });
      if (answer.ok || !answer.busy) return answer;
      tell('Waiting for another 3D job to end…');
      await new Promise((done) => setTimeout(done, BUSY_WAIT));
    }
  } catch (error) {
    return { ok: false, error: plainly(error) };
  } finally {
    progressCallbacks.delete(jobId);
    signal?.removeEventListener('abort', stop);
  }
}
