import { base, isPackaged } from '../../ai/back/api.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';

/** What a service that makes meshes can't do, in a sentence for the owner. */
export class ServiceError extends PlainError {
  /** The owner's Stop ended it. */
  stopped?: true;
  /** No connection, or no answer in time. */
  network?: true;
  /** The answer's HTTP status. */
  status?: number;
  /** What the service bills although nothing came of it. */
  credits?: number;

  constructor(message: string, more: Partial<ServiceError> = {}) {
    super(message);
    Object.assign(this, more);
  }
}

export interface Answer {
  ok: boolean;
  status: number;
  /** Empty when it isn't JSON. */
  body: Fields;
}

/** One request on the owner's key; a body makes it a POST. Null: no connection, or no answer in time. */
export async function ask(
  service: 'tripo' | 'meshy',
  path: string,
  key: string,
  { body, signal, timeout }: { body?: object; signal?: AbortSignal; timeout: number },
): Promise<Answer | null> {
  const limit = AbortSignal.timeout(timeout);
  try {
    const answer = await fetch(base(service) + path, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
    const text = await answer.text();
    return { ok: answer.ok, status: answer.status, body: fields(json(text)) };
  } catch {
    return null;
  }
}

/** A failure to ask how a model is coming on. The work goes on over there, and it is paid for: ask again. */
export function isBlip(error: unknown): boolean {
  if (!(error instanceof ServiceError)) return false;
  const { network, status = 0 } = error;
  return network === true || status === 429 || status >= 500;
}

/** Milliseconds between two such questions. */
export function pollMs(variable: 'PLM_TRIPO_POLL' | 'PLM_MESHY_POLL'): number {
  return (!isPackaged() && Number(process.env[variable])) || 4000;
}

/** Another place for a service's files, while Pelmora is tried out with stand-ins. */
export function standIn(variable: 'PLM_TRIPO_FILES' | 'PLM_MESHY_FILES'): string | undefined {
  return isPackaged() ? undefined : process.env[variable];
}

function json(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
