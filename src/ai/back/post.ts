import { jsonBody } from '../../base/back/json_body.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { WEB_TASK } from '../core/request.js';
import { isLost, isWebPage, json, providerMessage, retryAfter } from './answer.js';
import { AiError, ApiError, explain, kindOf, LOST, OFFLINE, SLOW, STOPPED, WEB_PAGE } from './errors.js';
import { geminiLimit } from './gemini/gemini_limit.js';
import type { HttpAnswer } from './http.js';
import { limited, type Ended, type Outside } from './outside.js';

export interface PostOptions {
  /** For each attempt. */
  timeoutMs?: number;
  /** Chooses the wording of failures. */
  provider?: string;
  signal?: AbortSignal;
  /** How many limit answers that say when to retry are waited out, and the longest such wait. */
  maxWaits?: number;
  maxWaitS?: number;
  onWait?: (seconds: number) => void;
}

export type Post = (
  url: string,
  headers: Record<string, string>,
  /** Bytes go as they are: a form with files. */
  body: object | Uint8Array,
  options?: PostOptions,
) => Promise<Fields>;

const BACKOFF = [2000, 5000, 10_000];
/** Those from 521 on: the request never reached the provider. */
const TRANSIENT = [500, 502, 503, 529, 521, 522, 523];

/** What an answer that nobody saw is taken to have cost. A picture in a question counts by its size on the screen. */
const USUAL_ANSWER = 1500;
const PICTURE_TOKENS = 1500;
/** The tool in a request; in a text its quotes would be escaped. */
const WEB_SEARCH = /"(web_search\w*|google_search)"/;

/**
 * Posts to a provider, JSON mostly, with patience for lines that are down, busy servers and short limits. What the provider
 * may be at work on is never sent again: it would be paid for twice.
 */
export function createPost(outside: Outside): Post {
  return async (url, headers, body, options = {}) => {
    const { timeoutMs = 300_000, provider = '', signal, maxWaits = 1, maxWaitS = 30, onWait } = options;
    let waits = 0;
    for (let attempt = 0; ;) {
      const answer = await postOnce(outside, url, headers, body, timeoutMs, signal);
      if (answer && answer.status >= 200 && answer.status < 300) return whole(answer, body);
      if (answer && isLost(answer.status)) throw billed(LOST(), body);
      if ((!answer || TRANSIENT.includes(answer.status)) && attempt < BACKOFF.length) {
        await outside.wait(BACKOFF[attempt++], signal);
        continue;
      }
      if (!answer) throw OFFLINE();
      const wait = answer.status === 429 && waits < maxWaits ? retryAfter(answer) : undefined;
      if (wait === undefined || wait > maxWaitS) throw refusal(answer, provider, headers);
      waits++;
      tell(onWait, Math.ceil(wait));
      await outside.wait(Math.ceil(wait * 1000) + 500, signal);
    }
  };
}

/** One attempt; null when the connection failed or broke off. */
export async function postOnce(
  outside: Outside,
  url: string,
  headers: Record<string, string>,
  body: object,
  timeoutMs: number,
  stop?: AbortSignal,
): Promise<HttpAnswer | null> {
  const sent = body instanceof Uint8Array ? body : jsonBody(body);
  try {
    return await limited(
      outside,
      timeoutMs,
      stop,
      (signal) =>
        outside.send(url, {
          headers: { 'content-type': 'application/json', ...headers },
          body: sent,
          signal,
        }),
      endedAs,
    );
  } catch (error) {
    if (!(error instanceof AiError)) throw error;
    if (error.sent) throw billed(error, body, stop?.aborted);
    if (error.kind === 'offline') return null;
    throw error;
  }
}

export function endedAs(how: Ended, sent: boolean): AiError {
  const error = how === 'stopped' ? STOPPED() : how === 'slow' ? SLOW() : sent ? LOST() : OFFLINE();
  error.sent = sent;
  return error;
}

function whole(answer: HttpAnswer, body: object): Fields {
  const data = json(answer.body);
  if (isRecord(data)) return data;
  throw isWebPage(answer) ? WEB_PAGE() : billed(LOST(), body);
}

/** Marks a request that the provider had and nobody saw the answer of, with what it has probably used. */
function billed(error: AiError, body: object, stopped = false): AiError {
  let pictures = 0;
  const words = (body instanceof Uint8Array ? '' : JSON.stringify(body)).replace(
    /[\w+/]{2000,}=*/g,
    () => (pictures++, ''),
  );
  const inTok = Math.ceil(words.length / 4) + pictures * PICTURE_TOKENS;
  error.sent = true;
  if (WEB_SEARCH.test(words)) {
    error.used = { ...WEB_TASK, inTok: Math.max(inTok, WEB_TASK.inTok) };
    return error;
  }
  // A stopped answer was hardly written.
  error.used = { inTok, outTok: stopped ? 0 : USUAL_ANSWER };
  return error;
}

/** The failure for an answer with an error status. */
export function refusal(answer: HttpAnswer, provider: string, headers: Record<string, string>): ApiError {
  const limit = provider === 'gemini' && answer.status === 429 ? geminiLimit(answer) : undefined;
  const said = hideKey(providerMessage(answer), headers);
  if (isWebPage(answer)) return new ApiError(WEB_PAGE().message, answer.status, limit, 'offline');
  return new ApiError(
    explain(answer.status, said, provider),
    answer.status,
    limit,
    kindOf(answer.status, said),
  );
}

/** Some providers repeat the key in their message. */
function hideKey(message: string, headers: Record<string, string>): string {
  const name = ['authorization', 'x-api-key', 'x-goog-api-key'].find((header) => headers[header]);
  const key = name && headers[name].replace(/^Bearer /, '');
  return key ? message.replaceAll(key, '…') : message;
}

export function tell(listener: ((seconds: number) => void) | undefined, seconds: number): void {
  try {
    listener?.(seconds);
  } catch {
    // The wait matters, not its announcement.
  }
}
