import { forAi } from '../../ai/back/api.js';
import type { Attachment } from '../../ai/core/request.js';
import { pause, STOPPED } from '../../base/back/stopped.js';
import { fields, number, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { fetchModel } from '../../models/back/api.js';
import { checkPictureSize } from '../../base/core/picture_size.js';
import { PlainError } from '../../base/core/plain_error.js';
import { EST_CREDITS, MESHY_PRICE, MESHY_USD } from '../core/meshy_price.js';
import { paidFor } from './paid_for.js';
import { ask, isBlip, order, pollMs, ServiceError, standIn, timeFor } from './service.js';

const REQUEST_MS = 120_000;
const LONGEST_MS = 20 * 60_000;
const ACCOUNT = 'meshy.ai';

export interface MeshyModel {
  glb: string;
  /** The address of a picture of the model. */
  thumb: string | null;
  credits: number;
}

const STOP = () => new ServiceError(STOPPED, { stopped: true });

/** Tests the key. Returns how many credits are left. */
export async function balance(key: string): Promise<{ balance?: number }> {
  const { balance: left } = await mfetch('/openapi/v2/balance', key);
  return typeof left === 'number' ? { balance: left } : {};
}

export async function mfetch(
  path: string,
  key: string,
  options: { body?: object; signal?: AbortSignal } = {},
): Promise<Fields> {
  const { ok, status, body } = await ask('meshy', path, key, { ...options, timeout: REQUEST_MS });
  if (ok) return body;
  const message = (text(body.message) || text(body.error)).slice(0, 200);
  throw new ServiceError(refusal(status, message), { status });
}

function refusal(status: number, message: string): string {
  const words = message ? `: ${message.replace(/\.$/, '')}` : '';
  if (status === 401) return 'Your Meshy key was rejected. Check it in Settings.';
  if (status === 402 || /credit|balance|insufficient/i.test(message))
    return `Your Meshy account is out of credits. Add credits at ${ACCOUNT}, then try again.`;
  if (/content|moderat|nsfw|sensitive|inappropriate|prohibited|polic(y|ies)|copyright/i.test(message))
    return 'Meshy refused that picture because of its content rules. Try another picture.';
  if (/\b(country|region)\b/i.test(message))
    return "Meshy isn't offered in your country. The 3D designer can build your model instead.";
  if (status === 403 && (!message || /plan\b|subscri|upgrade|\bpro\b/i.test(message)))
    return `Meshy refused the request. Meshy's API needs a paid Meshy plan (Pro or higher): upgrade at ${ACCOUNT}, then try again.${message && ` (${message})`}`;
  if (status === 403) return `Meshy refused the request${words}.`;
  if (status === 429)
    return "Meshy is busy or you're sending too many models at once. Try again in a minute.";
  if (status === 400 || status === 422)
    return `Meshy couldn't use that picture${words}. Try a clear PNG or JPG of one object.`;
  return `Meshy returned an error${words || ` (${status})`}.`;
}

interface Asking {
  onProgress: (percent: number) => void;
  signal: AbortSignal;
  /** Called before each new order, with its price in US dollars. Returns whether the owner's budget allows it. */
  mayPay: (dollars: number) => boolean;
}

/**
 * Turns a picture into a textured model. If this fails after Meshy has accepted the order, the error's `credits` are
 * what Meshy bills. The next try with the same picture continues that order, until `paidFor.drop` is called because
 * the owner has received the model.
 */
export async function imageTo3d(
  key: string,
  picture: Pick<Attachment, 'mime' | 'data'>,
  { onProgress, signal, mayPay }: Asking,
): Promise<MeshyModel> {
  if (signal.aborted) throw STOP();
  const paid = paidFor.take(picture.data);
  if (paid) {
    const model = await waitForModel(key, paid, onProgress, signal).catch((error: unknown) => {
      if (!(error instanceof ServiceError)) throw error;
      if (error.over || error.status === 404) return null;
      // The credits were counted when the model was ordered.
      error.credits = 0;
      throw error;
    });
    if (model) return { ...model, credits: 0 };
    paidFor.drop(picture.data);
  }
  const { mime, data } = await smaller(picture);
  if (signal.aborted) throw STOP();
  if (!mayPay(MESHY_USD))
    throw new PlainError(
      `There isn't enough budget left for a Meshy model (about ${MESHY_PRICE}). Raise the limit in Settings or this agent's budget in the Team tab.`,
    );
  const id = await order('meshy', EST_CREDITS, () => placeOrder(key, `data:${mime};base64,${data}`));
  paidFor.add(picture.data, id);
  try {
    return await waitForModel(key, id, onProgress, signal);
  } catch (error) {
    if (error instanceof ServiceError) error.credits ??= EST_CREDITS;
    if (error instanceof ServiceError && error.over) paidFor.drop(picture.data);
    throw error;
  }
}

async function placeOrder(key: string, image_url: string): Promise<string> {
  const send = async (wishes: object) => {
    const body = { image_url, texture_model: 'latest', ...wishes };
    return text((await mfetch('/openapi/v2/image-to-3d', key, { body })).id);
  };
  try {
    return await send({ topology: 'triangle', target_polycount: 150_000, target_formats: ['glb'] });
  } catch (error) {
    // Meshy refuses orders with fields that it doesn't know (anymore). A refused order costs nothing, so try again
    // without them.
    if (!(error instanceof ServiceError) || error.status !== 400) throw error;
    return send({});
  }
}

async function smaller(picture: Pick<Attachment, 'mime' | 'data'>) {
  if (!/^image\/(png|jpeg)$/.test(picture.mime)) return picture;
  const bytes = Buffer.from(picture.data, 'base64');
  checkPictureSize(bytes, 'png');
  return forAi(bytes, picture.mime);
}

async function waitForModel(
  key: string,
  id: string,
  onProgress: (percent: number) => void,
  signal: AbortSignal,
): Promise<MeshyModel> {
  const hasTime = timeFor(LONGEST_MS);
  while (hasTime()) {
    await pause(pollMs('PLM_MESHY_POLL'), signal);
    if (signal.aborted) throw STOP();
    const path = `/openapi/v2/tasks/${encodeURIComponent(id)}`;
    const task = await mfetch(path, key, { signal }).catch((error: unknown) => {
      if (isBlip(error)) return null;
      throw error;
    });
    if (!task) continue;
    const billed = typeof task.consumed_credits === 'number' ? Math.max(0, task.consumed_credits) : undefined;
    if (task.status === 'SUCCEEDED') {
      const output = fields(task.output);
      const glb = text(fields(output.model_urls).glb);
      if (!glb)
        throw new ServiceError('Meshy finished but sent no model file.', { credits: billed, over: true });
      return {
        glb,
        thumb: text(output.thumbnail_url) || text(task.thumbnail_url) || null,
        credits: billed ?? EST_CREDITS,
      };
    }
    if (task.status === 'FAILED' || task.status === 'CANCELED') {
      const why = text(fields(task.task_error).message).slice(0, 160);
      throw new ServiceError(
        `Meshy couldn't make a model from that picture${why && ` (${why})`}. Try a clearer picture of one object on a plain background.`,
        { credits: 0, over: true },
      );
    }
    onProgress(Math.min(Math.max(number(task.progress) || 0, 0), 99));
  }
  throw new ServiceError('Meshy took more than 20 minutes, so Pelmora stopped waiting. Try again later.');
}

/** Downloads a file that Meshy has made. Models are checked, pictures aren't. `max` is in megabytes. */
export function grab(url: string, file: string, max = 300, signal?: AbortSignal): Promise<Buffer> {
  const also = standIn('PLM_MESHY_FILES');
  return fetchModel(url, file, { who: 'Meshy', max, signal, glb: /\.glb$/i.test(file), also });
}
