import { jsonBody } from '../../base/back/json_body.js';
import {
  base,
  isLost,
  isPackaged,
  isWebPage,
  json,
  send,
  Unanswered,
  webPageFor,
  type HttpAnswer,
} from '../../ai/back/api.js';
import { STOPPED } from '../../base/back/stopped.js';
import { workLimit, workSignal } from '../../base/back/work_limit.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';

/** An error of Tripo or Meshy. Its message can be shown to the owner. */
export class ServiceError extends PlainError {
  stopped?: true;
  /** There was no connection, or no response in time. */
  network?: true;
  /** The whole request was sent, but no response came. The service may have accepted it. */
  unanswered?: true;
  status?: number;
  /** The order has failed for good. */
  over?: true;
  /** The credits that the service bills despite the error. */
  credits?: number;

  constructor(message: string, more: Partial<ServiceError> = {}) {
    super(message);
    Object.assign(this, more);
  }
}

interface Answer {
  ok: boolean;
  status: number;
  /** Empty if the response isn't JSON. */
  body: Fields;
}

const NAMES = { tripo: 'Tripo', meshy: 'Meshy' };

/** Sends a request with the owner's key. With a body, it is a POST. */
export async function ask(
  service: keyof typeof NAMES,
  path: string,
  key: string,
  { body, signal, timeout }: { body?: object; signal?: AbortSignal; timeout: number },
): Promise<Answer> {
  const limit = workSignal(timeout);
  const unreached = () =>
    new ServiceError(`Couldn't reach ${NAMES[service]}. Check your internet connection.`, { network: true });
  let answer: HttpAnswer;
  try {
    answer = await send(base(service) + path, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: body && jsonBody(body),
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
  } catch (error) {
    if (signal?.aborted) throw new ServiceError(STOPPED, { stopped: true });
    throw Object.assign(unreached(), error instanceof Unanswered && { unanswered: true });
  }
  const { status } = answer;
  const ok = status >= 200 && status < 300;
  if (isWebPage(answer)) throw new ServiceError(webPageFor(NAMES[service]), { network: true });
  if (isLost(status)) throw Object.assign(unreached(), { unanswered: true, status });
  return { ok, status, body: fields(json(answer.body)) };
}

/**
 * Sends an order for a model. `send` must not be aborted or repeated: if its response is lost, the service may have
 * accepted the order and will bill it.
 */
export async function order(service: keyof typeof NAMES, usualCredits: number, send: () => Promise<string>) {
  const name = NAMES[service];
  const maybe = (why: string) =>
    new ServiceError(
      `${why} The model may have been ordered all the same, so its usual price is counted. Look at your ${name} account before you try again.`,
      { credits: usualCredits },
    );
  const id = await send().catch((error: unknown) => {
    throw error instanceof ServiceError && error.unanswered
      ? maybe(`${name}'s answer got lost on its way.`)
      : error;
  });
  if (!id) throw maybe(`${name} didn't say whether it started the model.`);
  return id;
}

/**
 * Whether a request for an order's progress has only failed for the moment. The service still works on the model,
 * which is paid for, so ask again.
 */
export function isBlip(error: unknown): boolean {
  if (!(error instanceof ServiceError)) return false;
  const { network, status = 0 } = error;
  return network === true || status === 429 || status >= 500;
}

/** Returns how many milliseconds to wait between two requests for an order's progress. */
export function pollMs(variable: 'PLM_TRIPO_POLL' | 'PLM_MESHY_POLL'): number {
  return (!isPackaged() && Number(process.env[variable])) || 4000;
}

/**
 * Returns a function that says whether there is still time. Time while the computer sleeps doesn't count, so that a
 * model that was finished in the meantime is still fetched.
 */
export function timeFor(ms: number): () => boolean {
  let left = true;
  workLimit(() => (left = false), ms).unref();
  return () => left;
}

/** Returns the address of a service's stand-in, from which files may be downloaded in development builds. */
export function standIn(variable: 'PLM_TRIPO_FILES' | 'PLM_MESHY_FILES'): string | undefined {
  return isPackaged() ? undefined : process.env[variable];
}
