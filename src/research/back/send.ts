import { isPackaged } from '../../ai/back/api.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { ResearchError } from '../core/failure.js';

const MAX_BYTES = 1_000_000;
const LOOKUP_MS = 45_000;

export type Who = 'perplexity' | 'gemini';

export interface SendOptions {
  timeout?: number;
  signal?: AbortSignal;
  /** Changes the wording of refusals. */
  who?: Who;
}

/** Posts JSON to a research service and reads its JSON answer. */
export async function postJSON(
  url: string,
  headers: Record<string, string>,
  body: object,
  { timeout = LOOKUP_MS, signal, who = 'perplexity' }: SendOptions = {},
): Promise<Fields> {
  if (isPackaged() && !url.startsWith('https://'))
    throw new ResearchError('http', "The research service address isn't secure.");
  const limit = AbortSignal.timeout(timeout);
  let status: number;
  let text: string;
  try {
    const answer = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json', ...headers },
      body: JSON.stringify(body),
      redirect: 'error',
      signal: signal ? AbortSignal.any([limit, signal]) : limit,
    });
    status = answer.status;
    text = await readCapped(answer);
  } catch (error) {
    if (error instanceof ResearchError) throw error;
    if (signal?.aborted) throw new ResearchError('stopped', 'Stopped.');
    if (limit.aborted) throw new ResearchError('timeout', 'The research service took too long to answer.');
    throw new ResearchError(
      'offline',
      "Couldn't reach the research service. Check your internet connection.",
    );
  }
  const data = parsed(text);
  if (status < 200 || status > 299) throw plainStatus(status, data, who);
  if (!isRecord(data))
    throw new ResearchError('bad', "The research service sent an answer Pelmora couldn't read.");
  return data;
}

/** Never reads more than the cap, whatever length the answer declares. */
async function readCapped(answer: Response): Promise<string> {
  const tooBig = async () => {
    await answer.body?.cancel().catch(() => {});
    return new ResearchError('big', 'The research answer was too large, so it was skipped.');
  };
  if (Number(answer.headers.get('content-length')) > MAX_BYTES) throw await tooBig();
  const parts: Uint8Array[] = [];
  let size = 0;
  const reader = answer.body?.getReader();
  for (let next = await reader?.read(); next?.value; next = await reader?.read()) {
    size += next.value.length;
    if (size > MAX_BYTES) {
      reader?.releaseLock();
      throw await tooBig();
    }
    parts.push(next.value);
  }
  return Buffer.concat(parts).toString('utf8');
}

/** The failure for a refused request. The service's own words only choose the sentence; they are never shown. */
export function plainStatus(status: number, data: unknown, who: Who): ResearchError {
  const { error, detail } = isRecord(data) ? data : {};
  const said = (JSON.stringify(error ?? detail ?? data) ?? '').slice(0, 400);
  const refused = status === 401 || status === 403;
  const failure = (kind: ResearchError['kind'], sentence: string) =>
    new ResearchError(kind, sentence, status);

  if (who === 'gemini') {
    if (refused || (status === 400 && /api[ _]?key/i.test(said)))
      return failure(
        'key',
        "Google rejected your Gemini key, so Live Research couldn't use it. Check the Gemini key under AI providers in Settings.",
      );
    if (status === 429)
      return failure(
        'busy',
        "Google says you've hit Gemini's limit for now. Wait a minute, or turn on billing in Google AI Studio.",
      );
  } else if (status === 402 || (refused && /credit|balance|quota|billing|fund|payment/i.test(said)))
    return failure(
      'credit',
      'Your research key has run out of credit. Add credit at Perplexity, then try again.',
    );
  if (refused) return failure('key', 'Your research key was rejected. Check it in Settings > Live Research.');
  if (status === 429)
    return failure(
      'busy',
      "The research service says you're sending too many lookups. Wait a minute and try again.",
    );
  if (status >= 500)
    return failure('server', 'The research service had a problem on its side. Try again in a few minutes.');
  return failure('http', `The research service couldn't answer (error ${status}).`);
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
