import { readBody } from '../../base/back/read_body.js';
import { list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';

const USUAL_TIMEOUT = 30_000;
/** In bytes. Real answers are far smaller. */
const LARGEST_ANSWER = 16 * 1024 * 1024;

export class RelayError extends PlainError {
  constructor(
    message: string,
    /** 0 if there was no answer. */
    readonly status: number,
    /** The room no longer exists for this computer. */
    readonly gone: boolean,
  ) {
    super(message);
  }

  get offline(): boolean {
    return this.status === 0;
  }
}

/** Sends one request to the relay. Doesn't retry. */
export type Relay = (
  body: { op: string } & Fields,
  options?: { timeout?: number; signal?: AbortSignal },
) => Promise<Fields>;

/**
 * Connects to the relay, the maker's server where this computer and its phones leave encrypted messages for each
 * other.
 */
export function openRelay(api: string): Relay {
  return async (body, { timeout = USUAL_TIMEOUT, signal } = {}) => {
    const timedOut = AbortSignal.timeout(timeout);
    let status: number;
    let answer: unknown;
    try {
      const response = await fetch(`${api}/relay`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
        signal: signal ? AbortSignal.any([signal, timedOut]) : timedOut,
        redirect: 'manual',
      });
      status = response.status;
      const bytes = await readBody(response, LARGEST_ANSWER);
      if (!bytes) throw new Error('too long');
      answer = parsed(bytes.toString());
      // The sign-in page of a hotel's Wi-Fi also answers with status 200, but the relay never got the request.
      if (response.ok && !isRecord(answer)) throw new Error('not the relay');
    } catch {
      throw new RelayError("Couldn't reach the Pelmora relay. Check your internet connection.", 0, false);
    }
    const reply = isRecord(answer) ? answer : {};
    if (status >= 200 && status < 300) return reply;
    const gone = reply.gone === true && (status === 410 || status === 403);
    throw new RelayError(text(reply.error).slice(0, 300) || `Relay error ${status}`, status, gone);
  };
}

function parsed(answer: string): unknown {
  try {
    return answer ? (JSON.parse(answer) as unknown) : {};
  } catch {
    return undefined;
  }
}

export interface Delivered {
  key: string;
  sealed: string;
}

const MOST_AT_ONCE = 500;

/** Returns the messages in a poll's answer. Any beyond the limit come again with the next poll. */
export function messagesOf(answer: Fields): Delivered[] {
  return list(answer.msgs)
    .slice(0, MOST_AT_ONCE)
    .flatMap((message) =>
      isRecord(message) && text(message.k) ? [{ key: text(message.k), sealed: text(message.c) }] : [],
    );
}
