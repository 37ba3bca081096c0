import { jsonBody } from '../../base/back/json_body.js';
import {
  isLost,
  isPackaged,
  isWebPage,
  json,
  kindOf,
  send,
  TooLong,
  Unanswered,
  webPageFor,
  type HttpAnswer,
} from '../../ai/back/api.js';
import { workSignal } from '../../base/back/work_limit.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { ResearchError } from '../core/failure.js';
import type { Asked } from './asked.js';

const MAX_BYTES = 1_000_000;
const LOOKUP_MS = 45_000;

type Who = 'perplexity' | 'gemini';

interface SendOptions {
  timeout?: number;
  signal?: AbortSignal;
  /** Determines the wording of error messages. */
  who?: Who;
}

/**
 * Allows only texts that stand in the code, and those from asked(). Any other string doesn't compile, not even inside
 * a template, and neither does unchecked data from the page.
 */
export type Sendable<T> = unknown extends T
  ? never
  : T extends Asked
    ? T
    : T extends string
      ? Record<never, never> extends Record<T, 1>
        ? never
        : T
      : T extends object
        ? { readonly [K in keyof T]: Sendable<T[K]> }
        : T;

/** Posts JSON to a research service and reads its JSON answer. */
export async function postJSON<const Body extends object>(
  url: string,
  headers: Record<string, string>,
  body: Body & Sendable<Body>,
  { timeout = LOOKUP_MS, signal, who = 'perplexity' }: SendOptions = {},
): Promise<Fields> {
  if (isPackaged() && !url.startsWith('https://'))
    throw new ResearchError('http', "The research service address isn't secure.");
  const limit = workSignal(timeout);
  const unreached = () =>
    new ResearchError('offline', "Couldn't reach the research service. Check your internet connection.");
  const noAnswer = () =>
    new ResearchError(
      limit.aborted ? 'timeout' : 'offline',
      "The research service's answer never arrived. It may be billed all the same, so its usual price is counted.",
    );
  let answer: HttpAnswer;
  try {
    answer = await send(url, {
      headers: { 'content-type': 'application/json', accept: 'application/json', ...headers },
      body: jsonBody(body),
      most: MAX_BYTES,
      signal: signal ? AbortSignal.any([limit, signal]) : limit,
    });
  } catch (error) {
    if (error instanceof TooLong)
      throw billed(new ResearchError('big', 'The research answer was too large, so it was skipped.'));
    const unanswered = error instanceof Unanswered;
    const failure = signal?.aborted
      ? new ResearchError('stopped', 'Stopped.')
      : unanswered
        ? noAnswer()
        : unreached();
    throw Object.assign(failure, { unanswered, cause: error });
  }
  const { status } = answer;
  // A redirect leads to the network's sign-in page. It isn't followed, because the key must only go to the service.
  if (status >= 300 && status < 400) throw unreached();
  if (isWebPage(answer)) throw new ResearchError('offline', webPageFor('the research service'));
  if (isLost(status)) throw billed(noAnswer());
  const data = json(answer.body);
  if (status < 200 || status > 299) throw plainStatus(status, data, who);
  if (isRecord(data)) return data;
  throw billed(new ResearchError('bad', "The research service sent an answer Pelmora couldn't read."));
}

const billed = (error: ResearchError) => Object.assign(error, { unanswered: true });

/**
 * Returns the error for a response with an error status. The service's own message only determines which text the
 * owner reads. It is never shown.
 */
export function plainStatus(status: number, data: unknown, who: Who): ResearchError {
  const { error, detail } = isRecord(data) ? data : {};
  const message = (JSON.stringify(error ?? detail ?? data) ?? '').slice(0, 400);
  const kind = kindOf(status, message);
  const isKeyRejected = kind === 'rejected';
  const failure = (reason: ResearchError['kind'], sentence: string) =>
    new ResearchError(reason, sentence, status);

  if (kind === 'declined')
    return failure('failed', 'The research service declined this question. Try wording it differently.');
  if (kind === 'region') return failure('http', "The research service isn't offered in your country.");
  if (who === 'gemini') {
    if (isKeyRejected)
      return failure(
        'key',
        "Google rejected your Gemini key, so Live Research couldn't use it. Check the Gemini key under AI providers in Settings.",
      );
    if (status === 429)
      return failure(
        'busy',
        "Google says you've hit Gemini's limit for now. Wait a minute, or turn on billing in Google AI Studio.",
      );
  } else if (
    status === 402 ||
    ([401, 403].includes(status) && /credit|balance|quota|billing|fund|payment/i.test(message))
  )
    return failure(
      'credit',
      'Your research key has run out of credit. Add credit at Perplexity, then try again.',
    );
  if (isKeyRejected)
    return failure('key', 'Your research key was rejected. Check it in Settings > Live Research.');
  if (status === 429)
    return failure(
      'busy',
      "The research service says you're sending too many lookups. Wait a minute and try again.",
    );
  if (status >= 500)
    return failure('server', 'The research service had a problem on its side. Try again in a few minutes.');
  return failure('http', `The research service couldn't answer (error ${status}).`);
}
