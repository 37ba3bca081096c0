import { jobId } from '../../base/back/jobs.js';
import { text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { brief, withoutCites, type Answered } from '../core/brief.js';
import type { LookupFailure, LookupResult } from '../core/channels.js';
import { ResearchError } from '../core/failure.js';
import { LOOKUP_USD } from '../core/price.js';
import type { Rules } from '../core/question.js';
import { asked } from './asked.js';
import { cents } from './config.js';
import { countFailed, failed, type Desk } from './desk.js';
import { geminiLookup, SEARCH_USD } from './gemini_lookup.js';
import { perplexityLookup } from './perplexity_lookup.js';

/** US dollars for one lookup, or for one of the searches that Google ran for it. */
const COST = { perplexity: LOOKUP_USD, gemini: SEARCH_USD };

/** Looks up a task's questions one after the other, as many as the limits allow. */
export async function runLookups(
  desk: Desk,
  call: string,
  request: Fields,
  questions: string[],
  rules?: Rules,
): Promise<LookupResult> {
  const { via, key } = desk.provider();
  const config = desk.config.read();
  const granted = desk.limits.grant(
    config,
    Math.min(questions.length, config.perTask),
    COST[via],
    request.left,
  );
  const answered: Answered[] = [];
  let cost = 0;
  let first: unknown;

  const context = text(request.context);
  const ask = async (words: string, signal: AbortSignal) => {
    const lookup = { question: asked({ question: words, context }), rules };
    if (via === 'perplexity') {
      const answer = await perplexityLookup(key, lookup, signal);
      return { ...answer, price: answer.cost ?? COST.perplexity };
    }
    const answer = await geminiLookup(key, request.model, lookup, signal);
    return { ...answer, price: COST.gemini * answer.searches };
  };

  return desk.jobs.run(jobId(request.jobId), async (signal) => {
    try {
      for (const question of questions.slice(0, granted.count)) {
        try {
          const answer = await ask(question, signal);
          // Before the file is written: what was spent is told even when that fails.
          cost += answer.price;
          desk.config.charge(answer.price);
          answered.push({ question, text: answer.text, sources: answer.sources });
        } catch (error) {
          cost += countFailed(desk, error, COST[via]);
          if (signal.aborted) break;
          first ??= error;
          if (endsTask(error)) break;
        } finally {
          granted.useOne();
        }
      }
    } finally {
      granted.release();
    }
    if (signal.aborted) return stopped(answered.length, cost);
    if (!answered.length) return failed(desk.log, call, first, cost);
    const { text: notes, sources } = brief(answered);
    return {
      ok: true,
      via,
      lookups: answered.length,
      cost: cents(cost),
      brief: notes,
      sources,
      answers: answered.map(({ question, text }) => ({ question, text: withoutCites(text) })),
    };
  });
}

function endsTask(error: unknown): boolean {
  return error instanceof ResearchError && ['key', 'credit', 'offline'].includes(error.kind);
}

function stopped(lookups: number, cost: number): LookupFailure {
  return { ok: false, reason: 'stopped', stopped: true, error: 'Stopped.', lookups, cost: cents(cost) };
}
