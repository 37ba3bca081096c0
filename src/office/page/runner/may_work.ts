import { BUILDS_3D, DRAW_KEYS, PROVIDERS, whoCan } from '../../../ai/core/providers.js';
import { mostFor } from '../../../ai/core/pictures.js';
import type { Attachment } from '../../../ai/core/request.js';
import { fileProblem, meshyProblem } from '../../core/attach.js';
import { startOf, workerFor } from '../../core/deeds.js';
import { kindOf, type JobExtra } from '../../core/job.js';
import { PROV } from '../../core/providers.js';
import { filesCost, least3d, leastCost } from '../../core/typical_cost.js';
import { provide } from '../actions.js';
import { neighbours } from '../neighbours.js';
import { A, IDS } from '../room/agents.js';
import { provName, provOf, savedKeys } from '../state/keys.js';
import { S } from '../state/office.js';
import { overBudget } from '../state/spend.js';

/**
 * The agent who really does a job that is given to `id`. That is somebody else if `id` no longer does this kind
 * of work.
 */
export const whoDoes = (id: string, extra: JobExtra = {}): string =>
  workerFor(id, kindOf(extra, S.team[id]), { team: S.team, ids: IDS }) ?? id;

/** Returns which API key the agent needs, or '' if it is saved. */
export function keyProblem(id: string): string {
  const agent = S.team[id]!;
  if (!S.settings.setupDone && !PROVIDERS.some((one) => savedKeys[one]))
    return 'Your agents need an AI key first. A free one from Google Gemini will do.';
  if (agent.img && !whoCan(({ draws }) => draws).some((one) => savedKeys[one]))
    return `${agent.name} makes pictures with a ${DRAW_KEYS} key. Add one in Settings first.`;
  const provider = provOf(id);
  return savedKeys[provider] ? '' : `Add your ${provName(provider)} key in Settings first.`;
}

/**
 * Returns why an agent can't do this job now, or '' if they can. It is checked when the job is given and again
 * when it starts, because the provider, the keys and the budget may have changed in the queue.
 */
export function whyNotWork(
  given: string,
  task: string,
  files: readonly Attachment[],
  extra: JobExtra = {},
): string {
  const id = whoDoes(given, extra);
  const agent = S.team[id];
  if (!A[id] || !agent) return `${agent?.name || 'That agent'} isn't in your office anymore.`;
  const { threadOf, changes, from } = extra;
  const isGone = threadOf
    ? !S.inbox.some(({ uid }) => uid === threadOf)
    : changes && !from && !startOf(S.inbox, extra);
  if (isGone) return 'The result that this is about was removed from your inbox.';
  const kind = kindOf(extra, S.team[given]);
  // The manager checks its own jobs. Half of them cost nothing, so they need neither key nor budget.
  if (kind === 'managed')
    return files.length > 0
      ? `${agent.name} can't read attached files. Give this task to another agent, or paste the text into it.`
      : (neighbours.manager?.whyNot(id, extra) ?? '');
  const provider = provOf(id);
  const runsOn = { provider, model: S.settings.model[provider] };
  const { name } = agent;
  // Only checks that the limit isn't reached yet. Meshy's price isn't asked for, because Meshy may still hold a
  // model of this picture that is already paid for.
  if (extra.meshy) return meshyProblem(files) || overBudget(id, 0);
  if (kind === 'model' && !PROV[provider].t3d)
    return `${name} runs on ${PROV[provider].label}, which can't build 3D models. Pick ${BUILDS_3D} for this agent in the Team tab.`;
  const wants = { name, t3d: kind === 'model', img: kind === 'picture' };
  const prices: Record<typeof kind, () => number> = {
    text: () => leastCost(S.settings, agent.web, provider) + filesCost(S.settings, files, provider),
    model: () => least3d(S.settings, provider, from !== undefined),
    picture: () => {
      const { draws } = PROV[provider];
      return draws ? mostFor(draws.price, { task, files, changes }, agent.instr) : 0;
    },
  };
  return keyProblem(id) || fileProblem(wants, runsOn, files) || overBudget(id, prices[kind]());
}

provide({ whyNotWork });
