import { namesOf, PROV, PROVIDERS, type Model, type ProviderId, type Ways } from './providers.js';

const ALL: Readonly<Record<string, Model>> = Object.fromEntries(
  PROVIDERS.flatMap((id) => Object.entries(PROV[id].models)),
);

const find = (model: string): Model | undefined => (Object.hasOwn(ALL, model) ? ALL[model] : undefined);

/** The models that Settings offers; the first is the default. */
export const MODELS = Object.fromEntries(
  PROVIDERS.map((id) => [id, Object.keys(PROV[id].models).filter((model) => !ALL[model]!.left)]),
) as Readonly<Record<string, string[]>> as Readonly<Record<ProviderId, readonly string[]>>;

export function modelName(model: string): string {
  return find(model)?.name ?? model;
}

/** Whether the provider has discontinued the model. Owners may still have it in Settings. */
export function hasEnded(model: string): boolean {
  return find(model)?.left === 'ended';
}

/** Estimated US dollars per million tokens, input and output, by model. */
export function ratesAt(now: number): Record<string, readonly [number, number]> {
  return Object.fromEntries(
    Object.entries(ALL).map(([id, { price, first }]) => [
      id,
      first && now < first.until ? first.price : price,
    ]),
  );
}

export const waysOf = (provider: ProviderId, model: string): Ways =>
  find(model) ?? PROV[provider].others?.(model) ?? {};

export const readsPdf = (provider: ProviderId, model = ''): boolean =>
  PROV[provider].pdf && !waysOf(provider, hasEnded(model) ? MODELS[provider][0]! : model).noPdf;

export const READ_PDFS = namesOf(PROVIDERS.filter((id) => readsPdf(id, MODELS[id][0])));
