import { TEXT_TASK } from '../../../ai/core/request.js';
import { PIDS, rateOf } from '../../core/providers.js';
import type { Rate } from '../../core/state.js';
import type { ProviderId } from '../../../ai/core/providers.js';
import { office } from '../actions.js';
import { refreshKeys } from '../state/keys.js';
import { budgetLeft, cost, S } from '../state/office.js';
import { addToMonth, overBudget } from '../state/spend.js';
import { mayBill } from '../state/under_way.js';

interface Used {
  inTok?: number;
  outTok?: number;
  model?: string;
  cost?: number;
}

const textPrice = (provider?: string) => cost(TEXT_TASK.inTok, TEXT_TASK.outTok, 0, provider);

/** Picks an AI provider and counts the costs for the robot helper and Print watch. API keys stay in the back end. */
const ai = {
  /** The AI to ask, or null if no provider has a key. */
  async pick(): Promise<{ provider: ProviderId; model: string } | null> {
    const keys = await refreshKeys();
    const provider = [S.settings.provider, ...PIDS].find((id) => keys[id]);
    return provider ? { provider, model: ai.model(provider) } : null;
  },

  /** Returns why this month's limit doesn't allow a call that costs this many US dollars, or '' if it does. */
  limit: (provider?: string, dollars = textPrice(provider)): string => overBudget('', dollars),

  left: (): number => budgetLeft(''),

  /** Makes a paid call and counts what it cost. `dollars` are reserved while it runs. */
  async pays<T extends object>(
    call: () => Promise<T>,
    provider: string,
    kind: 'watch' | 'helper',
    dollars = textPrice(provider),
  ): Promise<T> {
    const releaseBudget = mayBill('', dollars);
    try {
      const answer = await call();
      // Calls that failed may have been charged too.
      if ('inTok' in answer) ai.count(answer as Used, provider, kind);
      return answer;
    } finally {
      releaseBudget();
    }
  },

  /** Adds one call to this month's usage and returns its price. */
  count(used: Used, provider: string, kind?: 'watch' | 'helper'): number {
    const [inTok, outTok] = [used.inTok || 0, used.outTok || 0];
    // Print watch has already calculated the cost, with the list price if Settings has none for the provider.
    const price = used.cost ?? cost(inTok, outTok, 0, provider, used.model);
    addToMonth({ cost: price, inTok, outTok, counter: kind === 'watch' ? 'watch' : 'helper' });
    return price;
  },

  model(provider: string): string {
    return String(S.settings.model[provider] ?? '');
  },

  rates(provider: string): Rate {
    return rateOf(S.settings, provider);
  },

  settings(): void {
    void office.openSettings();
  },
};

declare global {
  var PLM_AI: typeof ai;
}
globalThis.PLM_AI = ai;
