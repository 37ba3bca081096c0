import { uid } from '../../../base/core/uid.js';
import type { AgentJob, AgentRuntime } from '../../core/job.js';
import { neighbours } from '../neighbours.js';
import { deliverItem } from './deliver.js';
import { begin, fail, stopped, walkOver } from './ends.js';

/** Runs a Business Manager job. The manager does the work; this function handles the agent and the Inbox. */
export async function runManaged(agent: AgentRuntime, job: AgentJob): Promise<void> {
  const { manager } = neighbours;
  if (!manager) return fail(agent, job, "The Business Manager couldn't be started. Restart Pelmora.");
  const running = begin(agent, job, manager.usesAi(job) ? { aiId: uid(16) } : {});
  const end = await manager.run(agent.id, running);
  if ('stopped' in end && end.stopped) return stopped(agent);
  if ('error' in end) return fail(agent, job, end.error, end.cost);
  for (const item of end.items.toReversed()) deliverItem(item);
  end.after?.();
  walkOver(agent.id);
}
