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

/** How long the red "!" shows above an agent. */
const ERROR_MS = 8000;

/** Marks the agent as working. Returns the running job, which is a copy of `job`. */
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

/** Ends a job as failed. The owner can try it again from the Inbox. `cost` is what was spent on it, in US dollars. */
export function fail(agent: AgentRuntime, job: AgentJob, sentence: string, cost?: number): void {
  agent.errorUntil = performance.now() + ERROR_MS;
  neighbours.manager?.failed(job, sentence);
  const item = failedItem(agent.id, job, Date.now(), sentence, cost);
  keepJob(item.uid, job);
  arrive(item);
  // A job can fail before assign() returns, and the caller then shows "… is on it". This message has to come
  // after that one.
  queueMicrotask(() => office.note(`${S.team[agent.id]!.name}: ${sentence}`, true));
  rest(agent);
}

/**
 * Ends a job whose result is already in the Inbox. The agent walks to the Master Office with it, except agent
 * 13, who sits there.
 */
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
