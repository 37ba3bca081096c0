import type { OfficeData, Spending } from '../../office/core/context.js';
import { leastCost } from '../../office/core/typical_cost.js';
import { businessLine } from './wants.js';

/** What a look-up for an agent's answer tells about the office, and no more. */
export function askedFor(
  { S, budgetLeft, provOf }: Pick<OfficeData & Spending, 'S' | 'budgetLeft' | 'provOf'>,
  agent: string,
) {
  const answer = leastCost(S.settings, false, provOf(agent));
  return {
    context: businessLine(S.settings.biz),
    // Or the answer, for which it was looked up, couldn't be paid any more.
    left: Math.max(0, budgetLeft(agent) - answer),
    model: S.settings.model.gemini ?? '',
  };
}
