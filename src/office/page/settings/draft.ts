import { PROVIDERS, type ProviderId } from '../../../ai/core/providers.js';
import type { KeyStatus } from '../../../shell/core/channels.js';
import { GEM_LITE, GEM_OLD_DEFAULTS } from '../../core/gemini.js';
import { MODELS, PROV, rateFor, rateOf } from '../../core/providers.js';
import type { OfficeSettings, Rate } from '../../core/state.js';

type Saved = Partial<KeyStatus>;
type Prices = Pick<OfficeSettings, 'model' | 'rates'>;

/** What the owner has typed for each provider since Settings opened. It takes effect only with Save. */
export interface Draft extends Prices {
  key: Partial<Record<ProviderId, string>>;
}

/** The fields of the open provider tab. */
interface TabBoxes {
  key: string;
  model: string;
  in: number | null;
  out: number | null;
}

export function newDraft(settings: Prices & Pick<OfficeSettings, 'listed'>): Draft {
  const rates = Object.keys(settings.rates).map((id) => [id, rateOf(settings, id)]);
  return { key: {}, model: { ...settings.model }, rates: Object.fromEntries(rates) };
}

export function stash(draft: Draft, id: ProviderId, boxes: TabBoxes): void {
  draft.key[id] = boxes.key.trim();
  draft.model[id] = boxes.model.trim() || MODELS[id][0]!;
  draft.rates[id] = { in: boxes.in ?? 0, out: boxes.out ?? 0 };
}

export function tabBoxes(draft: Draft, id: ProviderId): TabBoxes {
  const model = draft.model[id] || MODELS[id][0]!;
  const rate: Rate = draft.rates[id] ?? rateFor(model) ?? { in: 0, out: 0 };
  return { key: draft.key[id] ?? '', model, in: rate.in, out: rate.out };
}

export function hasKey(draft: Draft, saved: Saved, id: ProviderId): boolean {
  return saved[id] === true || Boolean(draft.key[id]);
}

/** Returns the current main provider if it has a key, or else the first provider that has one. */
export function mainProvider(draft: Draft, saved: Saved, current: ProviderId): ProviderId {
  if (hasKey(draft, saved, current)) return current;
  return PROVIDERS.find((id) => hasKey(draft, saved, id)) ?? current;
}

/** Returns why these keys can't be saved, and which field to focus. Returns null if agents can work with them. */
export function missingKey(
  draft: Draft,
  saved: Saved,
  main: ProviderId,
): { error: string; box: 'key' | 'main' } | null {
  if (!PROVIDERS.some((id) => hasKey(draft, saved, id)))
    return { error: 'Paste at least one AI key to let your agents work.', box: 'key' };
  if (hasKey(draft, saved, main)) return null;
  const { label } = PROV[main];
  return {
    error: `Your main provider is ${label}, but there's no ${label} key. Add one or pick another main provider.`,
    box: 'main',
  };
}

/** Switches to the Gemini model with the largest free allowance, unless the owner picked a model. */
export function startOnFreeModel(prices: Prices): void {
  const rate = rateFor(GEM_LITE);
  if (!rate || !GEM_OLD_DEFAULTS.includes(prices.model.gemini ?? '')) return;
  prices.model.gemini = GEM_LITE;
  prices.rates.gemini = rate;
}
