import { CHIEF } from '../../core/desks.js';
import { failedItem } from '../../core/deliver.js';
import type { AgentJob, AgentRuntime, RunningJob } from '../../core/job.js';
import { routeToMaster } from '../../core/routes.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { A, rest, startWalk } from '../room/agents.js';
import { S } from '../state/office.js';
import { arrive } from './deliver.js';
import { keepJob } from './job_memory.js';

/** How long the red "!" stands over an agent. */
const ERROR_MS = 8000;

/** The agent sets to work on its own copy of the job, which is returned. */
export function begin(agent: AgentRuntime, job: AgentJob, more: Partial<RunningJob>): RunningJob {
  const running = { ...job, started: Date.now(), ...more };
  agent.state = 'working';
  agent.job = running;
  changed('active');
  return running;
}

export function stopped(agent: AgentRuntime, more = ''): void {
  office.note(`${S.team[agent.id]!.name} stopped. ${more}`.trim());
  agent.job?.calledOff?.();
  rest(agent);
}

/** Ends a job as a failure in the Inbox, from where the owner can try it again. `cost`: what was spent on it. */
export function fail(agent: AgentRuntime, job: AgentJob, sentence: string, cost?: number): void {
  agent.errorUntil = performance.now() + ERROR_MS;
  neighbours.manager?.failed(job, sentence);
  const item = failedItem(agent.id, job, Date.now(), sentence, cost);
  keepJob(item.uid, job);
  arrive(item);
  // A job can fail before assign() returns, and whoever sent it then says that the agent is on it.
  queueMicrotask(() => office.note(`${S.team[agent.id]!.name}: ${sentence}`, true));
  rest(agent);
}

/** The work is in the Inbox: now the agent takes it to the Master Office, where 13 already sits. */
export function walkOver(id: string): void {
  const agent = A[id]!;
  agent.pendingWalk = id !== CHIEF && document.hidden;
  if (id === CHIEF || document.hidden) {
    rest(agent);
    return;
  }
  startWalk(agent, routeToMaster(id, agent.seat), 'delivering');
  changed('active');
}
