import type { OfficeData, Spending } from '../../office/core/context.js';
import { leastCost } from '../../office/core/typical_cost.js';
import { businessLine } from './wants.js';

/**
 * Returns what the back end has to know about the office for a lookup. Research services get to see only `context` of
 * it.
 */
export function askedFor(
  { S, budgetLeft, provOf }: Pick<OfficeData & Spending, 'S' | 'budgetLeft' | 'provOf'>,
  agent: string,
) {
  const answer = leastCost(S.settings, false, provOf(agent));
  return {
    context: businessLine(S.settings.biz),
    // Leaves enough money for the agent's answer, which is the purpose of the lookup.
    left: Math.max(0, budgetLeft(agent) - answer),
    model: S.settings.model.gemini ?? '',
  };
}
