import { count, fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { NO_SEARCH_NOTE, type AiResult, type Attachment, type WebSource } from '../core/request.js';
import { cleanUrl } from '../../base/back/web_link.js';
import { keyed } from './addresses.js';
import { checkPictures, isPdf, isPicture, withTexts } from './attachments.js';
import { endingOf, unfinished } from './ending.js';
import { AiError, alsoUsed, ApiError } from './errors.js';
import type { Post } from './post.js';
import { answerCap, result, type KeyedRequest } from './request.js';

const LONGEST_ANSWER = 8000;
const MOST_TURNS = 4;

/**
 * Sends one request in Anthropic's Messages format. If the owner's account has web search turned off, sends it again
 * without.
 */
export async function askMessages(post: Post, request: KeyedRequest): Promise<AiResult> {
  try {
    return await converse(post, request);
  } catch (error) {
    // If earlier turns have used tokens, the search works, and starting over would be billed twice.
    const isOff = error instanceof ApiError && !error.used && /web.?search/i.test(error.message);
    if (!request.web || !isOff) throw error;
    const answer = await converse(post, { ...request, web: false });
    return { ...answer, text: `${answer.text}\n\n${NO_SEARCH_NOTE}` };
  }
}

async function converse(post: Post, request: KeyedRequest): Promise<AiResult> {
  const files = request.attachments ?? [];
  checkPictures(files);
  const messages: object[] = [
    {
      role: 'user',
      content: [...files.flatMap(block), { type: 'text', text: withTexts(request.task, files) }],
    },
  ];
  const { provider } = request;
  const { url, headers } = keyed(provider, request.key);
  const used = { inTok: 0, outTok: 0, searches: 0 };
  const blocks: Fields[] = [];
  let stopReason: unknown;
  // Claude pauses long turns, such as long web searches. Sending its text back continues the turn.
  for (let turn = 0; turn < MOST_TURNS; turn++) {
    const body = {
      model: request.model,
      max_tokens: answerCap(request.maxTokens, LONGEST_ANSWER),
      system: request.system,
      messages,
      ...(request.web && { tools: [{ type: 'web_search_20250305', name: 'web_search', max_uses: 5 }] }),
    };
    const data = await post(url, headers, body, { provider, signal: request.signal }).catch(
      (error: unknown) => {
        if (error instanceof AiError && turn > 0) alsoUsed(error, used);
        throw error;
      },
    );
    countUse(used, fields(data.usage));
    blocks.push(...list(data.content).map(fields));
    stopReason = data.stop_reason;
    if (stopReason !== 'pause_turn') break;
    messages.push({ role: 'assistant', content: withoutBlanks(data.content) });
  }
  const ending = endingOf(stopReason);
  const failure = unfinished(ending, provider, used);
  if (failure) throw failure;
  const answer = afterSearches(blocks);
  const sources = cited(answer);
  return {
    ...result(answer.map((part) => text(part.text)).join(''), used, ending === 'cut'),
    ...(sources.length > 0 && { sources }),
  };
}

/**
 * Removes empty texts from a reply before it is sent back to Claude. Claude writes such texts, but refuses a
 * conversation that contains them.
 */
export const withoutBlanks = (content: unknown): Fields[] =>
  list(content)
    .map(fields)
    .filter((block) => block.type !== 'text' || text(block.text).trim());

/** Returns the text after the last search. Before that, the model only says what it will look up next. */
function afterSearches(blocks: readonly Fields[]): Fields[] {
  let answer: Fields[] = [];
  let searched = false;
  for (const part of blocks) {
    if (part.type !== 'text') searched ||= part.type === 'server_tool_use';
    else if (text(part.text).trim()) {
      if (searched) answer = [];
      searched = false;
      answer.push(part);
    } else if (!searched) answer.push(part);
  }
  return answer;
}

function cited(answer: readonly Fields[]): WebSource[] {
  const found = new Map<string, WebSource>();
  for (const { url, title } of answer.flatMap((part) => list(part.citations).map(fields))) {
    const link = cleanUrl(url);
    if (link) found.set(link.url, { ...link, title: text(title) || link.domain });
  }
  return [...found.values()];
}

function countUse(used: { inTok: number; outTok: number; searches: number }, usage: Fields): void {
  used.inTok += count(usage.input_tokens);
  used.outTok += count(usage.output_tokens);
  used.searches += count(fields(usage.server_tool_use).web_search_requests);
}

function block(file: Attachment): object[] {
  const source = { type: 'base64', media_type: file.mime, data: file.data };
  if (isPdf(file)) return [{ type: 'document', source, title: file.name }];
  return isPicture(file) ? [{ type: 'image', source }] : [];
}
