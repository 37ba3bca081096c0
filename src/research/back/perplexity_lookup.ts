import { base, endingOf } from '../../ai/back/api.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { FoundSource } from '../core/brief.js';
import { ResearchError } from '../core/failure.js';
import { instructionsOf } from '../core/question.js';
import type { Lookup } from './gemini_lookup.js';
import { answerText } from './answer_text.js';
import { postJSON } from './send.js';
import { addSource } from './sources.js';

const MOST_COST = 0.25;
const TEST_MS = 20_000;

interface PerplexityLookup {
  text: string;
  sources: FoundSource[];
  /** US dollars. Missing if the provider didn't report it. */
  cost?: number;
}

const bearer = (key: string) => ({ authorization: `Bearer ${key}` });

/** Runs one lookup with the owner's research key. */
export async function perplexityLookup(
  key: string,
  { question, rules }: Lookup,
  signal?: AbortSignal,
): Promise<PerplexityLookup> {
  const instructions = instructionsOf(rules);
  const url = base('perplexity');
  try {
    const body = { preset: 'fast', instructions, input: question } as const;
    return parseAnswer(await postJSON(`${url}/v1/agent`, bearer(key), body, { signal }));
  } catch (error) {
    if (!(error instanceof ResearchError) || (error.status !== 404 && error.status !== 405)) throw error;
    // Falls back to the service's older API.
    const body = {
      model: 'sonar',
      messages: [
        { role: 'system', content: instructions },
        { role: 'user', content: question },
      ],
      max_tokens: 900,
    } as const;
    return parseAnswer(await postJSON(`${url}/v1/sonar`, bearer(key), body, { signal }));
  }
}

/** Reads a response of Perplexity's current API or of its older one. */
export function parseAnswer(data: unknown): PerplexityLookup {
  if (!isRecord(data))
    throw new ResearchError('bad', "The research service sent an answer Pelmora couldn't read.");
  const { total_cost, total } = fields(fields(data.usage).cost);
  const reported = total_cost ?? total;
  const cost =
    typeof reported === 'number' && Number.isFinite(reported)
      ? Math.min(Math.max(reported, 0), MOST_COST)
      : undefined;
  if (data.status === 'failed' || data.status === 'cancelled')
    throw new ResearchError('failed', "The research service couldn't finish this lookup.", undefined, cost);

  const sources: FoundSource[] = [];
  const addAll = (found: unknown) => {
    for (const source of list(found)) {
      const { url, title, snippet } = fields(source);
      addSource(sources, typeof source === 'string' ? source : url, title, snippet);
    }
  };
  let rawText = '';
  for (const item of list(data.output).map(fields)) {
    if (item.type === 'search_results') addAll(item.results);
    if (item.type !== 'message') continue;
    for (const part of list(item.content).map(fields)) {
      if (part.type !== 'output_text') continue;
      rawText += text(part.text);
      addAll(part.annotations);
    }
  }
  const choice = fields(list(data.choices)[0]);
  rawText ||= text(data.output_text) || text(fields(choice.message).content);
  const reason = choice.finish_reason ?? data.status;
  const ending = reason === undefined ? 'whole' : endingOf(reason);
  addAll(data.search_results);
  addAll(data.citations);

  const answer = answerText('The research service', rawText, ending, sources.length > 0, cost);
  return {
    text: answer,
    sources,
    ...(cost !== undefined && { cost }),
  };
}

/** Tests a Perplexity key. If Perplexity rejects it, throws an error that can be shown to the owner. */
export async function testKey(key: string, signal?: AbortSignal): Promise<true> {
  const body = { query: 'Pelmora key test', max_results: 1, search_type: 'fast' } as const;
  try {
    await postJSON(`${base('perplexity')}/search`, bearer(key), body, { timeout: TEST_MS, signal });
    return true;
  } catch (error) {
    if (!(error instanceof ResearchError) || error.kind !== 'key') throw error;
    throw new ResearchError(
      'key',
      'Perplexity rejected this key. Copy it again from the API keys page of the Perplexity console and paste it here.',
      error.status,
    );
  }
}
