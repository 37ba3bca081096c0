import {
  BUILT_KEPT,
  FIGURE_KEPT,
  type BuildEnd,
  type BuildError,
  type BuildRequest,
} from '../../../threed/core/channels.js';
import { MESHY_USD } from '../../../threed/core/meshy_price.js';
import { uid } from '../../../base/core/uid.js';
import { measuresOf } from '../../../models/core/model.js';
import { newItem } from '../../core/deliver.js';
import { startOf } from '../../core/deeds.js';
import type { AgentJob, AgentRuntime } from '../../core/job.js';
import { modelRequest } from '../../core/model_request.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { A, pic } from '../room/agents.js';
import { provOf } from '../state/keys.js';
import { budgetLeft, S } from '../state/office.js';
import { countSpend, overBudget } from '../state/spend.js';
import { mayBill } from '../state/under_way.js';
import { deliverItem } from './deliver.js';
import { begin, fail, stopped, walkOver } from './ends.js';
import { thumbOf } from './thumb.js';

/**
 * By build id: the callback that ends the build, the one that releases its reserved cost, and the spending
 * counted so far.
 */
const wsWaiters = new Map<string, (end: BuildEnd) => void>();
const budgetReleases = new Map<string, () => void>();
const wsCounted = new Map<string, { cost: number; inTok: number; outTok: number }>();

/** Runs a 3D job: the 3D designer builds a model in the engine, or Meshy makes one from a picture. */
export async function run3d(agent: AgentRuntime, given: AgentJob): Promise<void> {
  const start = startOf(S.inbox, given);
  const job = { ...given, from: start?.model?.blend ?? given.from };
  const { id } = agent;
  const me = S.team[id]!;
  const provider = provOf(id);
  const wsId = uid();
  begin(agent, job, { wsId, status: 'Starting the 3D engine' });
  neighbours.workshop?.begin?.({
    jobId: wsId,
    agentId: id,
    name: me.name,
    role: me.role,
    pic: pic(id),
    task: job.task,
    show: job.watch === true && !document.hidden,
  });

  // Meshy charges its full price at once. If the budget doesn't cover that beside the other running jobs, Meshy
  // gets nothing to spend.
  const budget = job.meshy && overBudget(id, MESHY_USD) ? 0 : budgetLeft(id);
  const end = await build(wsId, modelRequest(wsId, job, me, S.settings, provider, budget));
  wsCounted.delete(wsId);
  budgetReleases.get(wsId)?.();
  budgetReleases.delete(wsId);

  if (end.type === 'error') {
    neighbours.workshop?.event?.(
      end.stopped
        ? {
            jobId: wsId,
            type: 'done',
            stopped: true,
            summary: end.kept ? `Stopped. ${FIGURE_KEPT}` : 'Stopped. Nothing was built.',
            cost: end.cost,
          }
        : end,
    );
    if (end.stopped) return stopped(agent, end.kept && FIGURE_KEPT);
    const saved = end.kept ? ` ${FIGURE_KEPT}` : end.files?.blend ? ` ${BUILT_KEPT}` : '';
    // If the build never began, keep the project file that an earlier try had left.
    const built = end.files === undefined ? job.built : end.files?.blend;
    const sentence = (end.error ?? "The 3D model couldn't be built. Try again.") + saved;
    return fail(agent, { ...job, built }, sentence, end.cost);
  }

  const item = newItem(id, job, Date.now(), {
    text: end.summary,
    kind: '3d',
    thumb: end.preview ? await thumbOf(end.preview) : null,
    model: { ...end.files!, ...measuresOf(end) },
    inTok: end.usage?.inTok ?? 0,
    outTok: end.usage?.outTok ?? 0,
    cost: end.cost,
    status: 'new',
    changeOf: start?.uid,
  });
  deliverItem(item, job);
  walkOver(id);
}

/**
 * Starts a build and resolves with its last event. If the back end refuses to start, that is returned as an
 * error event.
 */
async function build(wsId: string, request: BuildRequest): Promise<BuildEnd> {
  const end = new Promise<BuildEnd>((resolve) => wsWaiters.set(wsId, resolve));
  const refused = (why: Partial<BuildError>) => settle({ ...why, jobId: wsId, type: 'error', cost: 0 });
  plm.t3d.run(request).then(
    (answer) => {
      if (!answer.ok) refused({ error: answer.error, stopped: answer.stopped, needKey: answer.needKey });
    },
    () => refused({ error: "The 3D build couldn't start. Try again, or restart Pelmora." }),
  );
  return end;
}

function settle(end: BuildEnd): void {
  wsWaiters.get(end.jobId)?.(end);
  wsWaiters.delete(end.jobId);
}

const agentOf = (jobId: string) =>
  Object.values(A).find(({ state, job }) => state === 'working' && job?.wsId === jobId);

type Spending = Pick<BuildEnd, 'jobId' | 'cost' | 'usage'>;

/**
 * Counts the spending of a build. Events carry totals, and may repeat or arrive out of order, so only an
 * increase is added.
 */
export function count3d({ jobId, cost, usage }: Spending): void {
  const agent = agentOf(jobId);
  if (!agent || !wsWaiters.has(jobId) || typeof cost !== 'number') return;
  const seen = wsCounted.get(jobId) ?? { cost: 0, inTok: 0, outTok: 0 };
  const now = {
    cost: Math.max(seen.cost, cost || 0),
    inTok: Math.max(seen.inTok, usage?.inTok ?? 0),
    outTok: Math.max(seen.outTok, usage?.outTok ?? 0),
  };
  wsCounted.set(jobId, now);
  agent.job!.spent = now.cost;
  countSpend(agent.id, now.cost - seen.cost, now.inTok - seen.inTok, now.outTok - seen.outTok);
}

function noteBill({ jobId, mayCost = 0 }: { jobId: string; mayCost?: number }): void {
  const agent = agentOf(jobId);
  if (!agent) return;
  budgetReleases.get(jobId)?.();
  budgetReleases.delete(jobId);
  if (mayCost) budgetReleases.set(jobId, mayBill(agent.id, mayCost, jobId));
  if (budgetLeft(agent.id) === 0) void plm.t3d.atLimit(jobId);
}

plm.t3d.onProgress((event) => {
  const { type, jobId } = event;
  const ends = type === 'done' || type === 'error';
  if (type === 'usage' || ends) count3d(event);
  if (type === 'usage') noteBill(event);
  neighbours.workshop?.event?.(event);
  if (type === 'status' || type === 'step' || type === 'model') {
    const job = agentOf(jobId)?.job;
    if (job && type === 'status') job.status = event.text;
    if (job && type === 'step' && event.meshy) job.figure = true;
    if (job && type === 'model') job.built = event.blend;
    changed('active');
  }
  if (ends) settle(event);
});
