import { MODELS, ratesAt } from '../../ai/core/models.js';
import { PROV, PROVIDERS, whoCan, type ProviderId } from '../../ai/core/providers.js';
import type { OfficeSettings, Rate } from './state.js';

export { MODELS, PROV, ratesAt };
export const PIDS = PROVIDERS;

/** Providers that can make pictures, the preferred one first. */
export const IMG_PROVS: readonly ProviderId[] = whoCan(({ draws }) => draws);

/**
 * List price of an AI model. Don't cache it, because prices change on certain dates, even while the office is
 * open.
 */
export function rateFor(model: string, now = Date.now()): Rate | undefined {
  const rates = ratesAt(now);
  const row = Object.hasOwn(rates, model) ? rates[model] : undefined;
  return row && { in: row[0], out: row[1] };
}

/**
 * Price of a provider's requests. It is the one in Settings, which follows the list price unless the owner has
 * changed it. If another model has `answered`, that model's list price counts.
 */
export function rateOf(
  { model, rates, listed }: Pick<OfficeSettings, 'model' | 'rates' | 'listed'>,
  provider: string,
  answered = '',
  now = Date.now(),
): Rate {
  const own = rates[provider] ?? { in: 0, out: 0 };
  const usual = model[provider] ?? '';
  const other = answered && answered !== usual ? rateFor(answered, now) : undefined;
  const filledIn = String(listed[usual]) === `${own.in},${own.out}`;
  return other ?? (filledIn ? rateFor(usual, now) : undefined) ?? { ...own };
}

export function provName(id: string): string {
  return Object.hasOwn(PROV, id) ? PROV[id as ProviderId].label : id;
}
