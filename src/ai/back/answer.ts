import { fields, list, text } from '../../base/core/read.js';
import type { HttpAnswer } from './http.js';

export function json(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return undefined;
  }
}

/** A page instead of data: it comes from the network on the way, such as a hotel's sign-in, not from the service. */
export const isWebPage = ({ body }: HttpAnswer): boolean => /^\s*</.test(body);

/** The error record of an answer; Google sometimes sends it inside a list. */
export function errorOf(answer: HttpAnswer): unknown {
  const body = json(answer.body);
  return fields(Array.isArray(body) ? body[0] : body).error;
}

export function providerMessage(answer: HttpAnswer): string {
  const error = errorOf(answer);
  return text(fields(error).message) || text(error);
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
