import { namesOf, PROV, PROVIDERS, type Model, type ProviderId } from './providers.js';

const ALL: Readonly<Record<string, Model>> = Object.fromEntries(
  PROVIDERS.flatMap((id) => Object.entries(PROV[id].models)),
);

const known = (model: string): Model | undefined => (Object.hasOwn(ALL, model) ? ALL[model] : undefined);

/** The models that Settings offers; the first is the default. */
export const MODELS = Object.fromEntries(
  PROVIDERS.map((id) => [id, Object.keys(PROV[id].models).filter((model) => !ALL[model]!.left)]),
) as Readonly<Record<string, string[]>> as Readonly<Record<ProviderId, readonly string[]>>;

/** A model's name as the owner knows it. */
export function modelName(model: string): string {
  return known(model)?.name ?? model;
}

/** Owners may still have it in Settings, and a listed one answers. */
export function hasEnded(model: string): boolean {
  return known(model)?.left === 'ended';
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

export function readsPdf(provider: ProviderId, model = ''): boolean {
  const { pdf } = PROV[provider];
  return typeof pdf === 'boolean' ? pdf : !pdf.but.test(hasEnded(model) ? MODELS[provider][0]! : model);
}

export const READ_PDFS = namesOf(PROVIDERS.filter((id) => readsPdf(id, MODELS[id][0])));

/** Short answers need little thought. Models that can't be asked for it refuse such a request. */
export function thinksLess(model: string): boolean {
  return /^(gpt-5(?!.*chat)|gemini-[3-9])/.test(model);
}

/** Such a model takes no tools in chat completions unless it is told not to think. */
export function thinksNotWithTools(model: string): boolean {
  return model.startsWith('gpt-5.6');
}
