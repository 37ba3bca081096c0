import { base } from '../../ai/back/api.js';
import {
  MODEL_SITES,
  modelQuestion,
  modelWords,
  MOST_MODELS,
  rowsOf,
  type FoundModel,
} from '../core/models.js';
import { ResearchError } from '../core/failure.js';
import { asked } from './asked.js';
import { geminiLookup } from './gemini_lookup.js';
import { modelItems } from './model_items.js';
import { postJSON } from './send.js';

const SEARCH_MS = 25_000;

interface ModelSearch {
  items: FoundModel[];
  /** US dollars. The usual price, not what the provider reports. */
  cost: number;
}

/** Searches the free model sites. `words` come from modelQuery(). */
export async function perplexityModels(
  key: string,
  words: string,
  signal?: AbortSignal,
): Promise<ModelSearch> {
  const headers = { authorization: `Bearer ${key}` };
  const options = { timeout: SEARCH_MS, signal };
  const search = {
    query: asked({ question: modelWords(words) }),
    max_results: MOST_MODELS,
    search_domain_filter: MODEL_SITES,
  };
  const data = await postJSON(`${base('perplexity')}/search`, headers, search, options);
  if (!Array.isArray(data.results))
    throw new ResearchError('bad', "The research service sent an answer Pelmora couldn't read.");
  return { items: modelItems(data.results), cost: 0.005 };
}

export async function geminiModels(
  key: string,
  model: unknown,
  words: string,
  signal?: AbortSignal,
): Promise<ModelSearch> {
  const question = asked({ question: modelQuestion(words), most: 600 });
  const answer = await geminiLookup(key, model, { question }, signal);
  return { items: modelItems(rowsOf(answer.text), { fromAI: true }), cost: 0.015 };
}
