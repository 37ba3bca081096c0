import { MODELS, ratesAt } from '../../ai/core/models.js';
import { PROV, PROVIDERS, whoCan, type ProviderId } from '../../ai/core/providers.js';
import type { Rate } from './state.js';

export { MODELS, PROV, ratesAt };
export const PIDS = PROVIDERS;

/** The providers the picture agent can draw with, the preferred one first. */
export const IMG_PROVS: readonly ProviderId[] = whoCan(({ draws }) => draws);

export const RATES = ratesAt(Date.now());

export function rateFor(model: string, rates = RATES): Rate | undefined {
  const row = Object.hasOwn(rates, model) ? rates[model] : undefined;
  return row && { in: row[0], out: row[1] };
}

export function provName(id: string): string {
  return Object.hasOwn(PROV, id) ? PROV[id as ProviderId].label : id;
}
