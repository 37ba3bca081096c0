import { readBody } from '../../base/back/read_body.js';
import { list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';

const USUAL_LIMIT = 30_000;
/** Far more than the phones' messages ever hold. */
const LARGEST_ANSWER = 16 * 1024 * 1024;

export class RelayError extends PlainError {
  constructor(
    message: string,
    /** 0: no answer came. */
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

/** One request of the relay; never tried again here. */
export type Relay = (
  body: { op: string } & Fields,
  options?: { limit?: number; signal?: AbortSignal },
) => Promise<Fields>;

/** The maker's server where this computer and its phones leave sealed messages for each other. */
export function openRelay(api: string): Relay {
  return async (body, { limit = USUAL_LIMIT, signal } = {}) => {
    const late = AbortSignal.timeout(limit);
    let status: number;
    let answer: unknown;
    try {
      const response = await fetch(`${api}/relay`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
        signal: signal ? AbortSignal.any([signal, late]) : late,
        redirect: 'manual',
      });
      status = response.status;
      const whole = await readBody(response, LARGEST_ANSWER);
      if (!whole) throw new Error('too long');
      answer = parsed(whole.toString());
      // A hotel's sign-in page also answers "200": nothing was delivered then.
      if (response.ok && !isRecord(answer)) throw new Error('not the relay');
    } catch {
      throw new RelayError("Couldn't reach the Pelmora relay. Check your internet connection.", 0, false);
    }
    const told = isRecord(answer) ? answer : {};
    if (status >= 200 && status < 300) return told;
    const gone = told.gone === true && (status === 410 || status === 403);
    throw new RelayError(text(told.error).slice(0, 300) || `Relay error ${status}`, status, gone);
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

/** A poll's messages. What is too much comes again with the next one. */
export function messagesOf(answer: Fields): Delivered[] {
  return list(answer.msgs)
    .slice(0, MOST_AT_ONCE)
    .flatMap((one) => (isRecord(one) && text(one.k) ? [{ key: text(one.k), sealed: text(one.c) }] : []));
}
