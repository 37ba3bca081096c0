import { pause, STOPPED } from '../../base/back/stopped.js';
import { amount, fields, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { fetchModel } from '../../models/back/api.js';
import { ask, ServiceError, standIn } from './service.js';

const REQUEST_MS = 60_000;
const POLL_MS = 4000;
const LONGEST_MS = 10 * 60_000;
/** What a mesh is taken to cost when Tripo doesn't say. */
const USUAL_CREDITS = 20;
const UNBILLED = ['failed', 'cancelled', 'banned', 'expired'];

type Api = 'tripo' | 'tripoOlder';
/** A mesh that Tripo is making. */
export interface TripoTask {
  api: Api;
  id: string;
}

/** The key test. */
export async function testTripo(key: string): Promise<{ balance?: number }> {
  const { balance } = fields((await tripoFetch('tripoOlder', '/v2/openapi/user/balance', key)).data);
  return typeof balance === 'number' ? { balance } : {};
}

export async function tripoFetch(
  api: Api,
  path: string,
  key: string,
  options: { body?: object; signal?: AbortSignal } = {},
): Promise<Fields> {
  const answer = await ask(api, path, key, { ...options, timeout: REQUEST_MS });
  if (options.signal?.aborted) throw new ServiceError(STOPPED, { stopped: true });
  if (!answer)
    throw new ServiceError("Couldn't reach Tripo. Check your internet connection.", { network: true });
  const { ok, status, body } = answer;
  if (ok && !body.code) return body;
  throw new ServiceError(refusal(status, text(body.message) || text(body.error)), { status });
}

function refusal(status: number, said: string): string {
  if (status === 401) return 'Your Tripo key was rejected. Check it in Settings.';
  if (status === 402 || /credit|balance/i.test(said))
    return 'Your Tripo account is out of credits. Add credits at platform.tripo3d.ai.';
  if (status === 429) return 'Tripo is busy or rate limited. Try again in a minute.';
  return `Tripo returned an error${said ? `: ${said.replace(/\.$/, '')}` : ` (${status})`}.`;
}

/** Orders a mesh from a description. Stop doesn't cut this short: an order that went through has to be counted. */
export async function tripoCreate(key: string, description: string, detail: unknown): Promise<TripoTask> {
  const prompt = description.slice(0, 1000);
  const looks = { prompt, texture: true, pbr: true };
  const body = {
    ...looks,
    model: 'v3.1-20260211',
    texture_quality: 'standard',
    geometry_quality: detail === 'detailed' ? 'detailed' : 'standard',
  };
  try {
    return await order('tripo', '/v3/generation/text-to-model', body);
  } catch (error) {
    if (!(error instanceof ServiceError) || (!error.network && error.status !== 404)) throw error;
    return order('tripoOlder', '/v2/openapi/task', { ...looks, type: 'text_to_model' });
  }

  async function order(api: Api, path: string, body: object): Promise<TripoTask> {
    const id = text(fields((await tripoFetch(api, path, key, { body })).data).task_id);
    if (!id) throw new ServiceError("Tripo didn't start the model. Try again.");
    return { api, id };
  }
}

/** Waits for a mesh. Every failure says what Tripo bills for it: an accepted order costs, whoever gives up on it. */
export async function tripoWait(
  key: string,
  { api, id }: TripoTask,
  onProgress: (percent: number) => void,
  signal: AbortSignal,
): Promise<{ url: string; credits: number }> {
  const path = `${api === 'tripo' ? '/v3/tasks/' : '/v2/openapi/task/'}${encodeURIComponent(id)}`;
  const end = Date.now() + LONGEST_MS;
  let credits = USUAL_CREDITS;
  try {
    while (Date.now() < end) {
      if (signal.aborted) throw new ServiceError(STOPPED, { stopped: true });
      const task = fields((await tripoFetch(api, path, key, { signal })).data);
      const status = text(task.status);
      credits = amount(task.credits_consumed) || USUAL_CREDITS;
      if (status === 'success') return { url: address(fields(task.output)), credits };
      if (UNBILLED.includes(status)) credits = 0;
      if (status === 'banned')
        throw new ServiceError('Tripo refused that description. Try wording it differently.');
      if (credits === 0 || status === 'unknown')
        throw new ServiceError(`Tripo couldn't make that model (${text(task.error_message) || status}).`);
      onProgress(amount(task.progress));
      await pause(POLL_MS, signal);
    }
    throw new ServiceError('Tripo took more than 10 minutes, so the request was dropped.');
  } catch (error) {
    if (error instanceof ServiceError) error.credits = credits;
    throw error;
  }
}

function address(output: Fields): string {
  const { model_url, pbr_model, model, base_model } = output;
  const url = [model_url, pbr_model, model, base_model].map(text).find(Boolean);
  if (!url) throw new ServiceError('Tripo finished but sent no model file.');
  return url;
}

export function download(url: string, file: string, signal: AbortSignal): Promise<Buffer> {
  const also = standIn('PLM_TRIPO_FILES');
  return fetchModel(url, file, { who: 'Tripo', timeout: 180_000, glb: true, signal, also });
}
