import type { AgentRuntime } from '../../core/job.js';

export interface ActiveRow {
  id: string;
  state: string;
  look: '' | 'warn' | 'blue' | 'good';
  task: string;
  /** Id for stopping the running job, or '' if nothing is running. */
  job: string;
  building: boolean;
  queued: number;
}

/** After this time, "Thinking" is shown instead of "Working". */
const WORKING_MS = 6000;

export function isBusy({ state, queue, pendingWalk }: AgentRuntime): boolean {
  return state !== 'idle' || queue.length > 0 || pendingWalk === true;
}

export function activeRow(agent: AgentRuntime, now: number): ActiveRow {
  const { id, state, job, queue } = agent;
  const working = state === 'working' ? job : null;
  const [words, look] = stateOf(agent, now);
  const files = job?.files.length ?? 0;
  return {
    id,
    state: words,
    look,
    task: job ? job.task.slice(0, 140) + (files ? ` · ${files} file${files === 1 ? '' : 's'}` : '') : '',
    job: working?.wsId ?? working?.imgId ?? working?.aiId ?? '',
    building: working?.kind === 'model',
    queued: queue.length,
  };
}

function stateOf({ state, job, pendingWalk }: AgentRuntime, now: number): [string, ActiveRow['look']] {
  if (state === 'working') {
    if (job?.kind === 'model') return ['Building in 3D', 'warn'];
    if (job?.biz && job.status) return [job.status, 'warn'];
    if (job?.looking) return ['Looking it up on the web', 'warn'];
    return [now - (job?.started ?? now) < WORKING_MS ? 'Working' : 'Thinking', 'warn'];
  }
  if (state === 'delivering') return ['Bringing it to you', 'blue'];
  if (state === 'returning') return ['Heading back', 'good'];
  return pendingWalk ? ['Done, bringing it over', 'good'] : ['Waiting', ''];
}
