import { spoken, TEXT_TASK, type AiAnswer } from '../../ai/core/request.js';
import type { OfficeData, Spending, AgentWork } from '../core/context.js';
import { priceOf } from '../core/spend.js';
import { leastCost } from '../core/typical_cost.js';

type Asking = Pick<
  OfficeData & Spending & AgentWork,
  'S' | 'provOf' | 'systemPrompt' | 'countSpend' | 'mayBill' | 'overBudget'
>;

/**
 * Asks an agent one question for a feature, outside their normal jobs. `rules` are added to the agent's
 * instructions. The returned `cost` is already counted, even if the request failed, because providers may
 * charge for those too.
 */
export async function askAgent(
  { S, provOf, systemPrompt, countSpend, mayBill, overBudget }: Asking,
  id: string,
  { jobId, rules, task }: { jobId: string; rules: string; task: string },
): Promise<AiAnswer & { inTok: number; outTok: number; cost: number }> {
  const provider = provOf(id);
  const model = S.settings.model[provider] ?? '';
  const refused = overBudget(id, leastCost(S.settings, false, provider));
  if (refused) return { ok: false, error: refused, inTok: 0, outTok: 0, cost: 0 };
  const system = systemPrompt(S.team[id]!) + rules;
  const releaseBudget = mayBill(id, priceOf(S.settings, TEXT_TASK, provider), jobId);
  const answer = await plm.ai
    .call({ jobId, provider, model, system, task, attachments: [], web: false })
    .then(spoken, (): AiAnswer => ({ ok: false }));
  if (!answer.ok && !answer.stopped) answer.error ||= "The AI couldn't answer right now.";
  const { inTok = 0, outTok = 0, searches = 0, model: used = model } = answer;
  const cost = priceOf(S.settings, { inTok, outTok, searches }, provider, used);
  countSpend(id, cost, inTok, outTok);
  releaseBudget();
  return { ...answer, inTok, outTok, cost };
}
