import type { Attachment } from '../../../ai/core/request.js';
import { uid } from '../../../base/core/uid.js';
import { kindOf, type AgentJob, type AgentRuntime, type JobExtra, type JobKind } from '../../core/job.js';
import { office, provide } from '../actions.js';
import { changed } from '../events.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { A, sitDown } from '../room/agents.js';
import { S } from '../state/office.js';
import { fail } from './ends.js';
import { runImage } from './image_task.js';
import { runManaged } from './managed_task.js';
import { whoDoes, whyNotWork } from './may_work.js';
import { run3d } from './model_task.js';
import { runText } from './text_task.js';

/** Gives a job to an agent, or queues it if they are busy. All work for agents comes through here. */
export function assign(
  id: string,
  task: string,
  files: Attachment[] = [],
  extra: JobExtra = {},
): 'gone' | 'queued' | 'started' {
  const by = whoDoes(id, extra);
  const agent = A[by];
  if (!agent) {
    office.note(`${S.team[id]?.name || 'That agent'} isn't in your office anymore.`, true);
    return 'gone';
  }
  const kind = kindOf(extra, S.team[id]);
  const standsIn = by !== id && { standsIn: true };
  const job: AgentJob = { ...extra, kind, ...standsIn, task, files: [...files], uid: uid() };
  track(`task:${id}`);
  // An agent who is only walking back to their desk can start right away.
  if (agent.state === 'returning' && !agent.queue.length) sitDown(agent);
  if (agent.state !== 'idle') {
    agent.queue.push(job);
    changed('active');
    return 'queued';
  }
  void run(agent, job);
  return 'started';
}

const RUNS: Record<JobKind, (agent: AgentRuntime, job: AgentJob) => Promise<void>> = {
  managed: runManaged,
  model: run3d,
  picture: runImage,
  text: runText,
};

async function run(agent: AgentRuntime, job: AgentJob): Promise<void> {
  const { id } = agent;
  try {
    const problem = whyNotWork(id, job.task, job.files, job);
    if (problem) fail(agent, job, problem);
    else await RUNS[kindOf(job, S.team[id])](agent, job);
  } catch (error) {
    // Without this, the agent would stay busy forever with a job that no longer runs.
    if (agent.state === 'working') fail(agent, job, 'Something went wrong with this task. Try again.');
    throw error;
  }
}

/**
 * Set when the page is closing. The page is hidden first, which makes walking agents idle. A job that they
 * started then would be paid for and lost.
 */
let isClosing = false;
addEventListener('pagehide', () => (isClosing = true));

function nextInQueue(agent: AgentRuntime): void {
  if (isClosing || agent.state !== 'idle') return;
  const job = agent.queue.shift();
  if (job) void run(agent, job);
}

function stopJob(id: string): void {
  const job = A[id]?.job;
  if (!job) return;
  job.stopAsked = true;
  if (job.wsId) {
    void plm.t3d.stop(job.wsId);
    neighbours.workshop?.stopping?.(job.wsId);
  } else if (job.imgId) void plm.img.stop(job.imgId);
  else if (job.aiId) void plm.ai.stop(job.aiId);
}

provide({ assign, stopJob, nextInQueue });
