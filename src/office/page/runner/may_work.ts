import { BUILDS_3D, DRAW_KEYS, PROVIDERS, whoCan } from '../../../ai/core/providers.js';
import { shapeFor } from '../../../ai/core/pictures.js';
import type { Attachment } from '../../../ai/core/request.js';
import { fileProblem } from '../../core/attach.js';
import type { JobExtra } from '../../core/job.js';
import { PROV } from '../../core/providers.js';
import { least3d, leastCost } from '../../core/typical_cost.js';
import { provide } from '../actions.js';
import { A } from '../room/agents.js';
import { provName, provOf, savedKeys } from '../state/keys.js';
import { S } from '../state/office.js';
import { overBudget } from '../state/spend.js';

export type Kind = 'managed' | 'model' | 'picture' | 'text';

/** What an agent makes of a job. */
export function kindOf(id: string, job: JobExtra): Kind {
  const me = S.team[id];
  if (job.biz || (me?.biz && !job.threadOf && !job.report)) return 'managed';
  if (me?.t3d || job.t3d || job.meshy) return 'model';
  return me?.img ? 'picture' : 'text';
}

/** Empty, or which key the agent lacks. */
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
 * Empty, or why an agent can't do such a job now. Asked when it is given, and again when its turn comes: its service,
 * the keys and the money may have changed by then.
 */
export function whyNotWork(
  id: string,
  task: string,
  files: readonly Attachment[],
  extra: JobExtra = {},
): string {
  const agent = S.team[id];
  if (!A[id] || !agent) return `${agent?.name || 'That agent'} isn't in your office anymore.`;
  if (extra.threadOf && !S.inbox.some(({ uid }) => uid === extra.threadOf))
    return 'The result that this is about was removed from your inbox.';
  const kind = kindOf(id, extra);
  // Its rules are the manager's own, and half of its jobs cost nothing.
  if (kind === 'managed')
    return files.length > 0
      ? `${agent.name} can't read attached files. Give this task to another agent, or paste the text into it.`
      : '';
  const provider = provOf(id);
  const runsOn = { provider, model: S.settings.model[provider] };
  const { name } = agent;
  // Meshy has a key and a price of its own, and may hold a model of that picture which is paid for already.
  if (extra.meshy) return overBudget(id, 0);
  if (kind === 'model' && !PROV[provider].t3d)
    return `${name} runs on ${PROV[provider].label}, which can't build 3D models. Pick ${BUILDS_3D} for this agent in the Team tab.`;
  const wants = { name, t3d: kind === 'model', img: kind === 'picture' };
  return keyProblem(id) || fileProblem(wants, runsOn, files) || overBudget(id, priceOf());

  function priceOf(): number {
    if (kind === 'text') return leastCost(S.settings, agent!.web, provider);
    if (kind === 'model') return least3d(S.settings, provider, extra.from !== undefined);
    return PROV[provider].draws?.price[shapeFor(task, agent!.instr)] ?? 0;
  }
}

provide({ whyNotWork });
