import type { AgentJob, LookupOutcome } from '../../office/core/job.js';
import { askedFor } from '../core/asked.js';
import { questionsOf } from '../core/wants.js';
import { back, type Live } from './live.js';

/** Failures whose reason helps the owner. */
const SAID = ['day', 'budget', 'credit', 'key', 'busy', 'empty'];

/** Looks a task up before its agent answers. A failure is a note on the result, never the end of the task. */
export async function lookUp(
  live: Live,
  agentId: string,
  job: AgentJob,
  jobId: string,
): Promise<LookupOutcome | undefined> {
  if (!live.available) return offHint(live);
  const asked = {
    jobId,
    questions: questionsOf(job),
    ...askedFor(live.office, agentId),
  };
  const answer = await live.pays(() => back.lookup(asked), agentId, jobId);
  if (!answer.ok && answer.stopped) return { stopped: true };
  void live.refresh();
  const { cost } = answer;
  if (answer.ok) {
    const { brief, sources, lookups } = answer;
    const all = job.rsQuestions ? 0 : questionsOf(job, Infinity).length;
    const note = `Only ${lookups} of your ${all} questions ${lookups === 1 ? 'was' : 'were'} looked up. The rest is from what the agent already knows.`;
    return { brief, sources, cost, ...(lookups < all && { note }) };
  }
  if (answer.reason === 'off') return undefined;
  const why = SAID.includes(answer.reason) && answer.error ? ` ${answer.error}` : '';
  return {
    cost,
    note: `I couldn't look this up right now.${why} This answer is from what the agent already knows.`,
  };
}

/** Once ever: a task would have looked something up. */
export function offHint(live: Live): LookupOutcome | undefined {
  if (live.status.hinted) return undefined;
  void hinted(live);
  return { hint: true };
}

export async function hinted(live: Live): Promise<void> {
  if (live.status.hinted) return;
  live.status = { ...live.status, hinted: true };
  await live.change({ hinted: true });
}
