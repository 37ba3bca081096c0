import type { AgentRuntime } from '../../core/job.js';

/** Whether any agent works on this conversation or has its next message in the queue. */
export function isBusy(uid: string, agents: AgentRuntime[]): boolean {
  return agents.some(
    ({ state, job, queue }) =>
      (state === 'working' && job?.threadOf === uid) || queue.some((waiting) => waiting.threadOf === uid),
  );
}
