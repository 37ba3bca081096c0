import { fields, list, text } from '../../base/core/read.js';
import type { HttpAnswer } from './http.js';

export function json(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return undefined;
  }
}

/** A hotel's sign-in page, a firewall or a proxy answered: the service never saw the request, or the key. */
export const isWebPage = ({ status, body }: HttpAnswer): boolean =>
  /^\s*</.test(body) && ((status >= 200 && status < 300) || [401, 403, 407, 451, 511].includes(status));

/** Somebody on the way had handed the request on and waited for the answer in vain: it may be billed. */
export const isLost = (status: number): boolean => [504, 520, 524].includes(status);

/** The error record of an answer; Google sometimes sends it inside a list. */
export function errorOf(answer: HttpAnswer): unknown {
  const body = json(answer.body);
  return fields(Array.isArray(body) ? body[0] : body).error;
}

/** What an error says is searched for words. */
const LONGEST_MESSAGE = 4000;

export function providerMessage(answer: HttpAnswer): string {
  const error = errorOf(answer);
  return (text(fields(error).message) || text(error)).slice(0, LONGEST_MESSAGE);
}

/** The seconds the provider asks to wait. */
export function retryAfter(answer: HttpAnswer): number | undefined {
  const header = Number(answer.headers['retry-after']);
  if (header > 0) return header;
  for (const detail of list(fields(errorOf(answer)).details)) {
    const delay = fields(detail).retryDelay;
    if (delay == null) continue;
    const seconds = /^(\d+(?:\.\d+)?)s$/.exec(text(delay));
    return seconds ? Number(seconds[1]) : undefined;
  }
  return undefined;
}
