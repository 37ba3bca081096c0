import { plainly } from '../../base/page/attempt.js';
import { uid } from '../../base/core/uid.js';
import type { StudioRequest, StudioResult } from '../core/channels.js';

const MOST_LETTERS = 160;
const BUSY_WAIT = 4000;

/** Where the lines of each run go. */
const tellers = new Map<string, (line: string) => void>();
let listening = false;

/** Runs a maker for another feature, without the Studio's own window. It waits its turn while other 3D jobs run. */
export async function runMaker(
  request: StudioRequest,
  tell: (line: string) => void,
  signal?: AbortSignal,
): Promise<StudioResult> {
  if (!listening)
    plm.studio.onProgress(({ jobId, text }) => tellers.get(jobId)?.(text.slice(0, MOST_LETTERS)));
  listening = true;
  const jobId = `mk${uid()}`;
  const stop = () => void plm.studio.stop(jobId);
  tellers.set(jobId, tell);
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
    tellers.delete(jobId);
    signal?.removeEventListener('abort', stop);
  }
}
