import { count, fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { AiResult, Attachment } from '../core/request.js';
import { base } from './addresses.js';
import { checkPictures, isPdf, isPicture, withTexts } from './attachments.js';
import { endingOf, unfinished } from './ending.js';
import { AiError, alsoUsed } from './errors.js';
import type { Post } from './post.js';
import { answerCap, result, type KeyedRequest } from './request.js';

const LONGEST_ANSWER = 8000;
const MOST_TURNS = 4;

export function claudeRequest(key: string) {
  return {
    url: `${base('anthropic')}/v1/messages`,
    headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
  };
}

/** One request in Anthropic's Messages format. */
export async function askClaude(post: Post, request: KeyedRequest): Promise<AiResult> {
  const files = request.attachments ?? [];
  checkPictures(files);
  const messages: object[] = [
    {
      role: 'user',
      content: [...files.flatMap(block), { type: 'text', text: withTexts(request.task, files) }],
    },
  ];
  const { url, headers } = claudeRequest(request.key);
  const used = { inTok: 0, outTok: 0, searches: 0 };
  let answer = '';
  let ended: unknown;
  // A long turn, such as a long web search, comes in pieces: each is sent back to be continued.
  for (let turn = 0; turn < MOST_TURNS; turn++) {
    const body = {
      model: request.model,
      max_tokens: answerCap(request.maxTokens, LONGEST_ANSWER),
      system: request.system,
      messages,
      ...(request.web && { tools: [{ type: 'web_search_20250305', name: 'web_search', max_uses: 5 }] }),
    };
    const data = await post(url, headers, body, { provider: 'anthropic', signal: request.signal }).catch(
      (error: unknown) => {
        if (error instanceof AiError && turn > 0) alsoUsed(error, used);
        throw error;
      },
    );
    countUse(used, fields(data.usage));
    answer += list(data.content)
      .map(fields)
      .filter((part) => part.type === 'text')
      .map((part) => text(part.text))
      .join('');
    ended = data.stop_reason;
    if (ended !== 'pause_turn') break;
    messages.push({ role: 'assistant', content: data.content });
  }
  const ending = endingOf(ended);
  const failure = unfinished(ending, 'anthropic', used);
  if (failure) throw failure;
  return result(answer, used, ending === 'cut');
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
