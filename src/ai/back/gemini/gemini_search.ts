import { count, fields, list, text } from '../../../base/core/read.js';
import type { AiResult } from '../../core/request.js';
import { keyedGoogle } from '../addresses.js';
import { isPicture, withTexts } from '../attachments.js';
import { unfinished } from '../ending.js';
import { geminiEnding } from './blocked.js';
import type { Post, PostOptions } from '../post.js';
import { answerCap, result, type KeyedRequest } from '../request.js';

/**
 * Sends a request to Gemini with Google Search. Uses Google's native API, because its chat completions refuse the
 * search tool or silently ignore it.
 */
export async function searchWithGoogle(
  post: Post,
  request: KeyedRequest,
  options: PostOptions,
  longest: number,
): Promise<AiResult> {
  const files = request.attachments ?? [];
  const pictures = files
    .filter(isPicture)
    .map(({ mime, data }) => ({ inlineData: { mimeType: mime, data } }));
  const body = {
    systemInstruction: { parts: [{ text: request.system }] },
    contents: [{ role: 'user', parts: [{ text: withTexts(request.task, files) }, ...pictures] }],
    tools: [{ google_search: {} }],
    generationConfig: { maxOutputTokens: answerCap(request.maxTokens, longest) },
  };
  const { url, headers } = keyedGoogle(request.provider, request.key, request.model);
  const data = await post(url, headers, body, options);

  const candidate = fields(list(data.candidates)[0]);
  const parts = list(fields(candidate.content).parts).map(fields);
  const usage = fields(data.usageMetadata);
  const inTok = count(usage.promptTokenCount) + count(usage.toolUsePromptTokenCount);
  const spoken = count(usage.candidatesTokenCount) + count(usage.thoughtsTokenCount);
  const total = count(usage.totalTokenCount);
  const used = {
    inTok,
    outTok: total ? Math.max(0, total - inTok) : spoken,
    searches: list(fields(candidate.groundingMetadata).webSearchQueries).length,
  };
  const answer = parts.map((part) => (part.thought === true ? '' : text(part.text))).join('');
  const ending = geminiEnding(data);
  const failure = unfinished(ending, request.provider, used);
  if (failure) throw failure;
  return result(answer, used, ending === 'cut');
}
