import { PIDS } from '../../core/providers.js';
import type { Rate } from '../../core/state.js';
import type { ProviderId } from '../../../ai/core/providers.js';
import { office } from '../actions.js';
import { refreshKeys } from '../state/keys.js';
import { cost, rollMonth, S } from '../state/office.js';
import { addToMonth } from '../state/spend.js';

/** The office's AI bookkeeping for the robot helper and the Print watch. The keys stay in the back end. */
const ai = {
  /** Nothing when no provider has a key. */
  async pick(): Promise<{ provider: ProviderId; model: string } | null> {
    const keys = await refreshKeys();
    const provider = [S.settings.provider, ...PIDS].find((id) => keys[id]);
    return provider ? { provider, model: ai.model(provider) } : null;
  },

  /** Empty, or the sentence that says that the month's limit is reached. */
  limit(): string {
    rollMonth();
    const { budget } = S.settings;
    return S.usage.cost >= budget
      ? `Your monthly limit of $${budget} is reached. Raise it in Settings first.`
      : '';
  },

  left(): number {
    rollMonth();
    return Math.max(0, S.settings.budget - S.usage.cost);
  },

  /** Adds one call to the month and answers its price. */
  count(
    used: { inTok?: number; outTok?: number; model?: string },
    provider: string,
    kind?: 'watch' | 'helper',
  ): number {
    const [inTok, outTok] = [used.inTok || 0, used.outTok || 0];
    const price = cost(inTok, outTok, 0, provider, used.model);
    addToMonth({ cost: price, inTok, outTok, counter: kind === 'watch' ? 'watch' : 'helper' });
    return price;
  },

  model(provider: string): string {
    return String(S.settings.model[provider] ?? '');
  },

  rates(provider: string): Rate {
    return { ...(S.settings.rates[provider] ?? { in: 0, out: 0 }) };
  },

  settings(): void {
    void office.openSettings();
  },
};

declare global {
  var PLM_AI: typeof ai;
}
globalThis.PLM_AI = ai;
