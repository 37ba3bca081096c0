import type { Fields } from '../../base/core/result.js';
import type { ModelsResult } from '../core/channels.js';
import { ResearchError } from '../core/failure.js';
import { modelQuery } from '../core/models.js';
import { countFailed, failed, type Desk } from './desk.js';
import { SEARCH_USD } from './gemini_lookup.js';
import { geminiModels, perplexityModels } from './model_search.js';

/** US dollars for one search. */
const COST = { perplexity: 0.005, gemini: SEARCH_USD };
/** The job's id. One is enough, because the page runs one model search at a time. */
const JOB = 'models';

/** Searches for printable models. The search counts toward the limits for lookups. */
export async function findModels(desk: Desk, request: Fields): Promise<ModelsResult> {
  const words = modelQuery(request.query);
  if (words.length < 2)
    throw new ResearchError('empty', 'Type what you\'d like to print, like "phone stand" or "dragon".');
  const { via, key } = desk.provider();
  const granted = desk.limits.grant(desk.config.read(), 1, COST[via], request.left);
  return desk.jobs.run(JOB, async (signal) => {
    let spent = 0;
    try {
      const { items, cost } = await (via === 'gemini'
        ? geminiModels(key, request.model, words, signal)
        : perplexityModels(key, words, signal));
      spent = cost;
      desk.config.charge(cost);
      return { ok: true, via, items, cost };
    } catch (error) {
      spent += countFailed(desk, error, COST[via]);
      return failed(desk.log, 'models', error, spent);
    } finally {
      granted.release();
    }
  });
}
