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

/** What a service that makes meshes can't do, in a sentence for the owner. */
export class ServiceError extends PlainError {
  /** The owner's Stop ended it. */
  stopped?: true;
  /** No connection, or no answer in time. */
  network?: true;
  /** The service had the whole request by then. */
  unanswered?: true;
  /** The answer's HTTP status. */
  status?: number;
  /** Nothing more comes of the order. */
  over?: true;
  /** What the service bills although nothing came of it. */
  credits?: number;

  constructor(message: string, more: Partial<ServiceError> = {}) {
    super(message);
    Object.assign(this, more);
  }
}

interface Answer {
  ok: boolean;
  status: number;
  /** Empty when it isn't JSON. */
  body: Fields;
}

const NAMES = { tripo: 'Tripo', meshy: 'Meshy' };

/** One request on the owner's key; a body makes it a POST. */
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
 * Runs an order for a model. It isn't stopped on its way and never sent again: when its answer gets lost, it may
 * have been taken, and then it is billed.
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

/** Whether there is still time. An order that is done while the computer sleeps is fetched on waking. */
export function timeFor(ms: number): () => boolean {
  let left = true;
  workLimit(() => (left = false), ms).unref();
  return () => left;
}

/** Another place for a service's files, while Pelmora is tried out with stand-ins. */
export function standIn(variable: 'PLM_TRIPO_FILES' | 'PLM_MESHY_FILES'): string | undefined {
  return isPackaged() ? undefined : process.env[variable];
}
