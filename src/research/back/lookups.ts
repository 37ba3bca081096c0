import { jobId } from '../../base/back/jobs.js';
import { pause } from '../../base/back/stopped.js';
import { fields, text } from '../../base/core/read.js';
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

/** US dollars: for each lookup with Perplexity, and for each search that Google runs for a lookup. */
const COST = { perplexity: LOOKUP_USD, gemini: SEARCH_USD };

/** After these errors, a retry can't be billed twice, because the question never left the computer. */
const NO_NETWORK: readonly unknown[] = ['ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'ENETDOWN'];
const NETWORK_WAITS = [2000, 3000, 5000];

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
  let firstError: unknown;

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
          const answer = await onceOnline(() => ask(question, signal), signal);
          // Added first, so that the cost is reported even if charge() fails.
          cost += answer.price;
          desk.config.charge(answer.price);
          answered.push({ question, text: answer.text, sources: answer.sources });
        } catch (error) {
          cost += countFailed(desk, error, COST[via]);
          if (signal.aborted) break;
          firstError ??= error;
          if (endsTask(error)) break;
        } finally {
          granted.useOne();
        }
      }
    } finally {
      granted.release();
    }
    if (signal.aborted) return stopped(answered.length, cost);
    if (!answered.length) return failed(desk.log, call, firstError, cost);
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

/**
 * Retries while there is no network. A scheduled task may start when the computer wakes up, a moment before it is
 * online.
 */
async function onceOnline<T>(ask: () => Promise<T>, signal: AbortSignal): Promise<T> {
  for (const wait of NETWORK_WAITS) {
    try {
      return await ask();
    } catch (error) {
      if (!NO_NETWORK.includes(fields(fields(error).cause).code)) throw error;
      await pause(wait, signal);
    }
  }
  return ask();
}

function endsTask(error: unknown): boolean {
  return error instanceof ResearchError && ['key', 'credit', 'offline'].includes(error.kind);
}

function stopped(lookups: number, cost: number): LookupFailure {
  return { ok: false, reason: 'stopped', stopped: true, error: 'Stopped.', lookups, cost: cents(cost) };
}
