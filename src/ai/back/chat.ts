import { count, fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { NO_SEARCH_NOTE, NO_TEXT, type AiResult, type Attachment } from '../core/request.js';
import { waysOf } from '../core/models.js';
import { PROV } from '../core/providers.js';
import { keyed } from './addresses.js';
import { checkFiles, dataUrl, isPdf, isPicture, withTexts } from './attachments.js';
import { endingOf, unfinished, type Ending } from './ending.js';
import { ApiError } from './errors.js';
import { searchWithGoogle } from './gemini/gemini_search.js';
import type { Post, PostOptions } from './post.js';
import { answerCap, result, type KeyedRequest } from './request.js';

const LONGEST_ANSWER = 12_000;

/**
 * Sends one request in the chat-completions format. `waiting` overrides its timeout and how often it waits for a rate
 * limit.
 */
export async function askChat(post: Post, request: KeyedRequest, waiting?: PostOptions): Promise<AiResult> {
  const { provider, model, key } = request;
  const files = request.attachments ?? [];
  checkFiles(files, provider, model);
  const task = withTexts(request.task, files);
  const options = { ...waiting, provider, signal: request.signal };
  const { cap, web } = PROV[provider];
  const searching = request.web === true && web;

  if (searching) {
    const answerWithSearch = await unlessRefused(
      web === 'google'
        ? searchWithGoogle(post, request, options, LONGEST_ANSWER)
        : searchWithResponses(post, request, task, files, options),
    );
    if (answerWithSearch) return answerWithSearch;
  }

  const body = {
    model,
    messages: [
      { role: 'system', content: request.system },
      { role: 'user', content: [{ type: 'text', text: task }, ...files.flatMap(part)] },
    ],
    [cap]: answerCap(request.maxTokens, LONGEST_ANSWER),
    ...(request.maxTokens && waysOf(provider, model).thinksLess && { reasoning_effort: 'low' }),
  };
  const { url, headers } = keyed(provider, key);
  const data = await post(url, headers, body, options);

  const choice = fields(list(data.choices)[0]);
  const used = { ...tokens(data.usage, 'prompt_tokens', 'completion_tokens'), searches: 0 };
  const ending = chatEnding(choice);
  const failure = unfinished(ending, provider, used);
  if (failure) throw failure;
  const answer = result(text(fields(choice.message).content), used, ending === 'cut');
  if (searching && !answer.text.startsWith(NO_TEXT)) answer.text += `\n\n${NO_SEARCH_NOTE}`;
  return answer;
}

/**
 * Returns how an answer ended. A refusal can have the finish reason of a complete answer, so its `refusal` text is
 * checked first.
 */
export function chatEnding({ message, finish_reason }: Fields): Ending {
  const { refusal, content } = fields(message);
  return text(refusal) && !text(content) ? 'declined' : endingOf(finish_reason);
}

/**
 * Reads the token counts of a response. Some providers include reasoning tokens only in the total, but bill them as
 * output.
 */
export function tokens(usage: unknown, input: string, output: string): { inTok: number; outTok: number } {
  const counts = fields(usage);
  const inTok = count(counts[input]);
  const total = count(counts.total_tokens);
  return { inTok, outTok: total ? Math.max(0, total - inTok) : count(counts[output]) };
}

/** Sends the request in the Responses format, because this provider's chat completions can't search the web. */
async function searchWithResponses(
  post: Post,
  request: KeyedRequest,
  task: string,
  files: Attachment[],
  options: PostOptions,
): Promise<AiResult> {
  const pictures = files.filter(isPicture).map((file) => ({ type: 'input_image', image_url: dataUrl(file) }));
  const body = {
    model: request.model,
    input: [
      { role: 'system', content: request.system },
      { role: 'user', content: [{ type: 'input_text', text: task }, ...pictures] },
    ],
    tools: [{ type: 'web_search' }],
    max_output_tokens: LONGEST_ANSWER,
  };
  const { url, headers } = keyed(request.provider, request.key, '/responses');
  const data = await post(url, headers, body, options);
  const output = list(data.output).map(fields);
  const parts = output.flatMap((item) => list(item.content).map(fields));
  const answer =
    typeof data.output_text === 'string'
      ? data.output_text
      : parts.map((item) => (item.type === 'output_text' ? text(item.text) : '')).join('');
  const used = {
    ...tokens(data.usage, 'input_tokens', 'output_tokens'),
    searches: output.filter((item) => item.type === 'web_search_call').length,
  };
  const refusal = !answer.trim() && parts.some((item) => item.type === 'refusal');
  const reason =
    data.status === 'incomplete' ? fields(data.incomplete_details).reason || 'length' : data.status;
  const ending = refusal ? 'declined' : endingOf(reason);
  const failure = unfinished(ending, request.provider, used);
  if (failure) throw failure;
  return result(answer, used, ending === 'cut');
}

/** Failures that the task would also meet without web search, so a second request is useless. */
const ENDS_TASK: readonly unknown[] = ['rejected', 'limit', 'declined', 'region', 'offline'];

/**
 * Returns the answer, or undefined if the provider refused only the web search. The task can then be sent without it.
 */
async function unlessRefused<T>(answer: Promise<T>): Promise<T | undefined> {
  try {
    return await answer;
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    // Google refuses a search with a free key by reporting that a quota is exceeded.
    if (error.limit?.spent || !ENDS_TASK.includes(error.kind)) return undefined;
    throw error;
  }
}

function part(file: Attachment): object[] {
  if (isPdf(file)) return [{ type: 'file', file: { filename: file.name, file_data: dataUrl(file) } }];
  return isPicture(file) ? [{ type: 'image_url', image_url: { url: dataUrl(file) } }] : [];
}

/** The smallest request that shows whether a key and a model work. */
export function hello(model: string, cap = 'max_tokens', most = 50) {
  return { model, messages: [{ role: 'user', content: 'Reply with OK.' }], [cap]: most };
}
