import { base, gemini, geminiEnding } from '../../ai/back/api.js';
import { GEM_DEFAULT } from '../../ai/core/gemini.js';
import { waysOf } from '../../ai/core/models.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { FoundSource } from '../core/brief.js';
import { instructionsOf, type Rules } from '../core/question.js';
import { ResearchError } from '../core/failure.js';
import type { Asked } from './asked.js';
import { answerText } from './answer_text.js';
import { postJSON } from './send.js';
import { addSource } from './sources.js';

/** US dollars for each search that Google runs. */
export const SEARCH_USD = 0.015;

/** Google's links to its sources are redirects on this host. */
const REDIRECTS = 'vertexaisearch.cloud.google.com';
const DOMAIN = /^([a-z0-9-]+\.)+[a-z]{2,}$/i;

interface GeminiLookup {
  text: string;
  sources: FoundSource[];
  /** Web searches that Google ran. */
  searches: number;
}

export interface Lookup {
  question: Asked;
  /** Added to the instructions. */
  rules?: Rules;
}

/** Runs one lookup with Google Search and the owner's Gemini key. */
export async function geminiLookup(
  key: string,
  model: unknown,
  { question, rules }: Lookup,
  signal?: AbortSignal,
): Promise<GeminiLookup> {
  const wanted = typeof model === 'string' && /^gemini-[\w.-]{1,60}$/.test(model) ? model : GEM_DEFAULT;
  const usedModel = gemini.best(wanted, 'text', key);
  const body = {
    systemInstruction: { parts: [{ text: instructionsOf(rules) }] },
    contents: [{ role: 'user', parts: [{ text: question }] }],
    tools: [{ google_search: {} }],
    // Mostly room for the model's thoughts, which count toward this limit.
    generationConfig: {
      maxOutputTokens: 8000,
      ...(waysOf('gemini', usedModel).thinksLess && { thinkingConfig: { thinkingLevel: 'low' as const } }),
    },
  } as const;
  const url = `${base('researchGemini')}/models/${usedModel}:generateContent`;
  try {
    return parseGemini(await postJSON(url, { 'x-goog-api-key': key }, body, { signal, who: 'gemini' }));
  } catch (error) {
    const isDiscontinued = error instanceof ResearchError && error.status === 404;
    // Makes the next lookup use another model.
    if (isDiscontinued || (error instanceof ResearchError && error.kind === 'timeout'))
      gemini.slow(usedModel, key);
    if (isDiscontinued && gemini.best(wanted, 'text', key) !== usedModel)
      return geminiLookup(key, model, { question, rules }, signal);
    throw error;
  }
}

export function parseGemini(data: unknown): GeminiLookup {
  if (!isRecord(data)) throw new ResearchError('bad', "Gemini sent an answer Pelmora couldn't read.");
  const candidate = fields(list(data.candidates)[0]);
  const parts = list(fields(candidate.content).parts);
  const grounding = fields(candidate.groundingMetadata);
  const sources: FoundSource[] = [];
  for (const chunk of list(grounding.groundingChunks)) {
    const { uri, title } = fields(fields(chunk).web);
    const source = addSource(sources, uri, title);
    if (source?.domain === REDIRECTS && DOMAIN.test(text(title)))
      source.domain = text(title)
        .toLowerCase()
        .replace(/^www\./, '');
  }
  const searches = Math.min(Math.max(list(grounding.webSearchQueries).length, 1), 5);
  const rawText = parts
    .map(fields)
    .map((part) => (part.thought === true ? '' : text(part.text)))
    .join('');
  const reason = candidate.finishReason ?? fields(data.promptFeedback).blockReason;
  const ending = reason === undefined ? 'whole' : geminiEnding(data);
  const answer = answerText('Gemini', rawText, ending, sources.length > 0, searches * SEARCH_USD);
  return { text: answer, sources, searches };
}
