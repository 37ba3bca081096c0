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

/** The office's AI bookkeeping for the robot helper and the Print watch. The keys stay in the back end. */
const ai = {
  /** Nothing when no provider has a key. */
  async pick(): Promise<{ provider: ProviderId; model: string } | null> {
    const keys = await refreshKeys();
    const provider = [S.settings.provider, ...PIDS].find((id) => keys[id]);
    return provider ? { provider, model: ai.model(provider) } : null;
  },

  /** Empty, or why the month's limit has no room for a call that costs that many dollars. */
  limit: (provider?: string, dollars = textPrice(provider)): string => overBudget('', dollars),

  left: (): number => budgetLeft(''),

  /** Waits for a call that may cost that many dollars, and counts what it did cost. */
  async pays<T extends object>(
    call: () => Promise<T>,
    provider: string,
    kind: 'watch' | 'helper',
    dollars = textPrice(provider),
  ): Promise<T> {
    const billed = mayBill('', dollars);
    try {
      const answer = await call();
      // What failed late was billed all the same.
      if ('inTok' in answer) ai.count(answer as Used, provider, kind);
      return answer;
    } finally {
      billed();
    }
  },

  /** Adds one call to the month and answers its price. */
  count(used: Used, provider: string, kind?: 'watch' | 'helper'): number {
    const [inTok, outTok] = [used.inTok || 0, used.outTok || 0];
    // Who knows a price for a model without one has told it.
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
