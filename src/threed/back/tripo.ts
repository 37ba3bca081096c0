import { pause, STOPPED } from '../../base/back/stopped.js';
import { amount, fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { fetchModel } from '../../models/back/api.js';
import { USUAL_CREDITS } from '../core/tripo_price.js';
import { paidFor } from './paid_for.js';
import { ask, isBlip, order, pollMs, ServiceError, standIn, timeFor } from './service.js';

const REQUEST_MS = 60_000;
const LONGEST_MS = 10 * 60_000;
const UNBILLED = ['failed', 'cancelled', 'banned', 'expired'];

/** Tests the key. Returns how many credits are left. */
export async function testTripo(key: string): Promise<{ balance?: number }> {
  const { balance } = fields((await tripoFetch('/v3/account/balance', key)).data);
  return typeof balance === 'number' ? { balance } : {};
}

export async function tripoFetch(
  path: string,
  key: string,
  options: { body?: object; signal?: AbortSignal } = {},
): Promise<Fields> {
  const { ok, status, body } = await ask('tripo', path, key, { ...options, timeout: REQUEST_MS });
  if (ok && !body.code) return body;
  throw new ServiceError(refusal(status, text(body.message) || text(body.error)), { status });
}

function refusal(status: number, message: string): string {
  if (status === 401) return 'Your Tripo key was rejected. Check it in Settings.';
  if (status === 402 || /credit|balance/i.test(message))
    return 'Your Tripo account is out of credits. Add credits at platform.tripo3d.ai.';
  if (status === 429) return 'Tripo is busy or rate limited. Try again in a minute.';
  return `Tripo returned an error${message ? `: ${message.replace(/\.$/, '')}` : ` (${status})`}.`;
}

interface Mesh {
  url: string;
  credits: number;
}

/**
 * Returns the task that a model was first made for. If the owner sends the model back, the new task ends with the
 * first one, as the Inbox's `sendBack` words it. So the parts that were ordered for the first task are found again.
 */
const firstTask = (task: string): string =>
  task.replace(/^[^]*\n\n\(Original request: /, '').replace(/\)+$/, '');
const orderKey = (task: string, prompt: string): string => `tripo\n${firstTask(task)}\n${prompt}`;
const promptsKey = (task: string): string => `tripo\n${firstTask(task)}`;

/** Returns the prompts of the parts that were ordered and paid for, but never reached the model. */
export function paidParts(task: string): string[] {
  const kept: unknown = JSON.parse(paidFor.of(promptsKey(task)) ?? paidFor.of(`tripo\n${task}`) ?? '[]');
  if (isRecord(kept)) {
    // Earlier versions of Pelmora kept only one part, with the id of its order, under the whole task.
    paidFor.add(orderKey(task, text(kept.prompt)), text(kept.id));
    paidFor.add(promptsKey(task), JSON.stringify([kept.prompt]));
    return [text(kept.prompt)];
  }
  const prompts = list(kept).map(text);
  return prompts.filter((prompt) => paidFor.of(orderKey(task, prompt)));
}

/** Call this when the part is in the model. */
export const partArrived = (task: string, prompt: string): void => paidFor.drop(orderKey(task, prompt));

/**
 * Lets Tripo make a mesh from a description. The next try with the same description continues the order, until
 * `partArrived` is called. An error's `credits` are what Tripo bills: once accepted, an order costs money even if it
 * is stopped.
 */
export async function tripoMesh(
  key: string,
  { task, prompt, detail }: { task: string; prompt: string; detail: unknown },
  onProgress: (percent: number) => void,
  signal: AbortSignal,
): Promise<Mesh> {
  const paid = paidFor.take(orderKey(task, prompt));
  const id = paid ?? (await placeOrder(key, prompt, detail));
  if (!paid) {
    paidFor.add(promptsKey(task), JSON.stringify([...paidParts(task), prompt]));
    paidFor.add(orderKey(task, prompt), id);
  }
  try {
    const mesh = await waitForMesh(key, id, onProgress, signal);
    // The credits were counted when the part was ordered.
    return paid ? { ...mesh, credits: 0 } : mesh;
  } catch (error) {
    if (error instanceof ServiceError && (error.over || error.status === 404)) partArrived(task, prompt);
    if (error instanceof ServiceError && paid) error.credits = 0;
    throw error;
  }
}

async function placeOrder(key: string, description: string, detail: unknown): Promise<string> {
  const body = {
    prompt: description.slice(0, 1000),
    texture: true,
    pbr: true,
    model: 'v3.1-20260211',
    texture_quality: 'standard',
    geometry_quality: detail === 'detailed' ? 'detailed' : 'standard',
  };
  return order('tripo', USUAL_CREDITS, async () => {
    const { data } = await tripoFetch('/v3/generation/text-to-model', key, { body });
    return text(fields(data).task_id);
  });
}

async function waitForMesh(
  key: string,
  id: string,
  onProgress: (percent: number) => void,
  signal: AbortSignal,
): Promise<Mesh> {
  const path = `/v3/tasks/${encodeURIComponent(id)}`;
  const hasTime = timeFor(LONGEST_MS);
  let credits = USUAL_CREDITS;
  try {
    while (hasTime()) {
      if (signal.aborted) throw new ServiceError(STOPPED, { stopped: true });
      const answer = await tripoFetch(path, key, { signal }).catch((error: unknown) => {
        if (isBlip(error)) return null;
        throw error;
      });
      if (answer) {
        const task = fields(answer.data);
        const status = text(task.status);
        credits = amount(task.credits_consumed) || USUAL_CREDITS;
        if (status === 'success') return { url: modelUrl(fields(task.output)), credits };
        if (UNBILLED.includes(status)) credits = 0;
        if (status === 'banned')
          throw new ServiceError('Tripo refused that description. Try wording it differently.', {
            over: true,
          });
        if (credits === 0 || status === 'unknown')
          throw new ServiceError(`Tripo couldn't make that model (${text(task.error_message) || status}).`, {
            over: true,
          });
        onProgress(amount(task.progress));
      }
      await pause(pollMs('PLM_TRIPO_POLL'), signal);
    }
    throw new ServiceError('Tripo took more than 10 minutes, so the request was dropped.');
  } catch (error) {
    if (error instanceof ServiceError) error.credits = credits;
    throw error;
  }
}

function modelUrl(output: Fields): string {
  const { model_url, pbr_model, model, base_model } = output;
  const url = [model_url, pbr_model, model, base_model].map(text).find(Boolean);
  if (!url) throw new ServiceError('Tripo finished but sent no model file.', { over: true });
  return url;
}

export function download(url: string, file: string, signal: AbortSignal): Promise<Buffer> {
  const also = standIn('PLM_TRIPO_FILES');
  return fetchModel(url, file, { who: 'Tripo', timeout: 180_000, glb: true, signal, also });
}
