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
  /** Determines the wording of error messages. */
  provider?: string;
  signal?: AbortSignal;
  /** How many times to wait if the provider reports a rate limit and says when to retry. */
  maxWaits?: number;
  /** The longest wait for a rate limit, in seconds. If the provider asks for more, the request fails at once. */
  maxWaitS?: number;
  onWait?: (seconds: number) => void;
}

export type Post = (
  url: string,
  headers: Record<string, string>,
  /** An object is sent as JSON, and bytes unchanged, such as a form with files. */
  body: object | Uint8Array,
  options?: PostOptions,
) => Promise<Fields>;

const BACKOFF = [2000, 5000, 10_000];
/** Status codes that are worth a retry. 521 to 523 come from a gateway that couldn't reach the provider. */
const TRANSIENT = [500, 502, 503, 529, 521, 522, 523];

/** Estimated tokens of a request whose answer never arrived: for the answer, and for each picture in the request. */
const USUAL_ANSWER = 1500;
const PICTURE_TOKENS = 1500;
/**
 * Finds the search tool in a request's JSON. The same words in a task don't match, because quotes in texts are
 * escaped.
 */
const WEB_SEARCH = /"(web_search\w*|google_search)"/;

/**
 * Creates the function that posts to a provider. It tries again when the connection fails or the server is busy, and
 * waits for short rate limits. It never repeats a request that the provider may be working on, because the owner
 * would pay twice.
 */
export function createPost(outside: Outside): Post {
  return async (url, headers, body, options = {}) => {
    const { timeoutMs = 300_000, provider = '', signal, maxWaits = 1, maxWaitS = 30, onWait } = options;
    let waits = 0;
    for (let attempt = 0; ;) {
      const answer = await postOnce(outside, url, headers, body, timeoutMs, signal);
      if (answer && answer.status >= 200 && answer.status < 300) return parse(answer, body);
      if (answer && isLost(answer.status)) throw withEstimate(LOST(), body);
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

/** Sends a request once. Returns null if the connection failed before the provider had the whole request. */
export async function postOnce(
  outside: Outside,
  url: string,
  headers: Record<string, string>,
  body: object,
  timeoutMs: number,
  stop?: AbortSignal,
): Promise<HttpAnswer | null> {
  const payload = body instanceof Uint8Array ? body : jsonBody(body);
  try {
    return await limited(
      outside,
      timeoutMs,
      stop,
      (signal) =>
        outside.send(url, {
          headers: { 'content-type': 'application/json', ...headers },
          body: payload,
          signal,
        }),
      endedAs,
    );
  } catch (error) {
    if (!(error instanceof AiError)) throw error;
    if (error.sent) throw withEstimate(error, body, stop?.aborted);
    if (error.kind === 'offline') return null;
    throw error;
  }
}

export function endedAs(how: Ended, sent: boolean): AiError {
  const error = how === 'stopped' ? STOPPED() : how === 'slow' ? SLOW() : sent ? LOST() : OFFLINE();
  error.sent = sent;
  return error;
}

function parse(answer: HttpAnswer, body: object): Fields {
  const data = json(answer.body);
  if (isRecord(data)) return data;
  throw isWebPage(answer) ? WEB_PAGE() : withEstimate(LOST(), body);
}

/** Adds the estimated tokens to the error of a request that the provider received, but whose answer never arrived. */
function withEstimate(error: AiError, body: object, stopped = false): AiError {
  let pictures = 0;
  const text = (body instanceof Uint8Array ? '' : JSON.stringify(body)).replace(
    /[\w+/]{2000,}=*/g,
    () => (pictures++, ''),
  );
  const inTok = Math.ceil(text.length / 4) + pictures * PICTURE_TOKENS;
  error.sent = true;
  if (WEB_SEARCH.test(text)) {
    error.used = { ...WEB_TASK, inTok: Math.max(inTok, WEB_TASK.inTok) };
    return error;
  }
  // When the owner stops a request, hardly any of the answer has been written.
  error.used = { inTok, outTok: stopped ? 0 : USUAL_ANSWER };
  return error;
}

/** Returns the error for a response with an error status. */
export function refusal(answer: HttpAnswer, provider: string, headers: Record<string, string>): ApiError {
  const limit = provider === 'gemini' && answer.status === 429 ? geminiLimit(answer) : undefined;
  const message = hideKey(providerMessage(answer), headers);
  if (isWebPage(answer)) return new ApiError(WEB_PAGE().message, answer.status, limit, 'offline');
  return new ApiError(
    explain(answer.status, message, provider),
    answer.status,
    limit,
    kindOf(answer.status, message),
  );
}

/** Some providers repeat the owner's key in their error message. */
function hideKey(message: string, headers: Record<string, string>): string {
  const name = ['authorization', 'x-api-key', 'x-goog-api-key'].find((header) => headers[header]);
  const key = name && headers[name].replace(/^Bearer /, '');
  return key ? message.replaceAll(key, '…') : message;
}

export function tell(listener: ((seconds: number) => void) | undefined, seconds: number): void {
  try {
    listener?.(seconds);
  } catch {
    // A listener that fails must not end the request.
  }
}
