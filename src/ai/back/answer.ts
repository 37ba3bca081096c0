import { fields, list, text } from '../../base/core/read.js';
import type { HttpAnswer } from './http.js';

export function json(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return undefined;
  }
}

/**
 * Whether a web page came back instead of the service's answer, such as a hotel's sign-in page or a firewall's
 * notice. The service then never received the request or the key.
 */
export const isWebPage = ({ status, body }: HttpAnswer): boolean =>
  /^\s*</.test(body) && ((status >= 200 && status < 300) || [401, 403, 407, 451, 511].includes(status));

/**
 * Whether a gateway forwarded the request, but gave up waiting for the answer. The provider may still bill the
 * request.
 */
export const isLost = (status: number): boolean => [504, 520, 524].includes(status);

/** Returns the `error` object of a response. Google sometimes puts it in an array. */
export function errorOf(answer: HttpAnswer): unknown {
  const body = json(answer.body);
  return fields(Array.isArray(body) ? body[0] : body).error;
}

/** In characters. Limited, because regular expressions search these messages. */
const LONGEST_MESSAGE = 4000;

export function providerMessage(answer: HttpAnswer): string {
  const error = errorOf(answer);
  return (text(fields(error).message) || text(error)).slice(0, LONGEST_MESSAGE);
}

/** Returns how many seconds the provider asks to wait before a retry. */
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
