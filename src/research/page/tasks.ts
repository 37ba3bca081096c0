import type { AgentJob, LookupOutcome } from '../../office/core/job.js';
import { askedFor } from '../core/asked.js';
import { questionsOf } from '../core/wants.js';
import { backEnd, type Live } from './live.js';

/** Failures that are explained to the owner, because they can do something about them. */
const EXPLAINED = ['day', 'budget', 'credit', 'key', 'busy', 'empty'];

/**
 * Looks up facts for a task before its agent answers. If that fails, the agent still does the task, and its result
 * gets a note.
 */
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
  const answer = await live.pays(() => backEnd.lookup(asked), agentId, jobId);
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
  const why = EXPLAINED.includes(answer.reason) && answer.error ? ` ${answer.error}` : '';
  return {
    cost,
    note: `I couldn't look this up right now.${why} This answer is from what the agent already knows.`,
  };
}

/** Suggests turning on Live Research when a task would have needed it, but only once ever. */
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
