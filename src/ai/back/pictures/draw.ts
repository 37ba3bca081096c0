import { money } from '../../../base/core/money.js';
import { fields, list, text } from '../../../base/core/read.js';
import type { Fields } from '../../../base/core/result.js';
import { MOST_REFERENCES, shapeFor, type Shape } from '../../core/pictures.js';
import { DRAWS, isProvider, namesOf, PROV, whoCan, type ProviderId } from '../../core/providers.js';
import type { Attachment } from '../../core/request.js';
import { keyed, keyedGoogle } from '../addresses.js';
import { AiError, ApiError, labelOf } from '../errors.js';
import { geminiEnding } from '../gemini/blocked.js';
import type { Post } from '../post.js';

const SIZES: Record<Shape, { size: string; aspectRatio: string }> = {
  square: { size: '1024x1024', aspectRatio: '1:1' },
  portrait: { size: '1024x1536', aspectRatio: '2:3' },
  landscape: { size: '1536x1024', aspectRatio: '3:2' },
};

const TIMEOUT_MS = 300_000;

export interface Picture {
  mime: string;
  data: string;
}

interface DrawRequest {
  provider: string;
  key: string;
  prompt: string;
  /** Pictures to edit, restyle or combine. */
  references: Attachment[];
  model?: string;
  shape?: unknown;
  signal: AbortSignal;
}

interface Drawn {
  images: Picture[];
  /** Text that the provider sent with the picture. */
  note: string;
  cost: number;
  model: string;
  shape: Shape;
}

export async function draw(post: Post, request: DrawRequest): Promise<Drawn> {
  const { provider, references } = request;
  const draws = isProvider(provider) && PROV[provider].draws;
  if (!draws)
    throw new AiError(
      `The Image Creator works with ${DRAWS}. ${labelOf(provider) ?? 'This AI'} can't make pictures: switch the Image Creator in the Team tab.`,
    );
  const shape = isShape(request.shape) ? request.shape : shapeFor(request.prompt);
  const model = request.model?.trim() || draws.model;
  const unsupported = references.find(
    (file) => !['image/png', 'image/jpeg', 'image/webp'].includes(file.mime),
  );
  if (unsupported) {
    const name = unsupported.name ? `"${unsupported.name.slice(0, 60)}"` : 'That file';
    throw new AiError(`${name} can't be used as a reference. Attach PNG or JPG pictures.`);
  }
  const checked: CheckedRequest = {
    ...request,
    provider,
    model,
    shape,
    prompt: request.prompt.slice(0, 30_000),
    references: references.slice(0, MOST_REFERENCES),
  };
  const cost = draws.price[shape];
  try {
    const drawn = draws.by === 'google' ? drawWithGoogle(post, checked) : drawWithImages(post, checked);
    return { ...(await drawn), cost, model, shape };
  } catch (error) {
    if (!(error instanceof AiError) || !error.sent) throw error;
    error.cost = cost;
    if (!request.signal.aborted) error.message = MAYBE_MADE;
    throw error;
  }
}

const MAYBE_MADE =
  'The picture never arrived. It may have been made and billed all the same, so its price is counted. Check your internet connection, then try again.';

interface CheckedRequest extends DrawRequest {
  provider: ProviderId;
  model: string;
  shape: Shape;
}

/** Uses OpenAI's Images API, which some other providers offer, too. */
async function drawWithImages(
  post: Post,
  order: CheckedRequest,
): Promise<{ images: Picture[]; note: string }> {
  const { provider, model, prompt, key, signal } = order;
  const { url, headers } = keyed(provider, key, '/images/generations');
  const request = { model, prompt, size: SIZES[order.shape].size, quality: 'medium' };
  const answer = order.references.length
    ? await editImages(post, order, request)
    : await post(url, headers, { ...request, n: 1 }, { provider, signal, timeoutMs: TIMEOUT_MS });
  const format = answer.output_format;
  const mime = format === 'jpeg' || format === 'webp' ? `image/${format}` : 'image/png';
  const images = list(answer.data)
    .map((entry) => ({ mime, data: text(fields(entry).b64_json) }))
    .filter((image) => image.data);
  if (!images.length)
    throw new AiError(
      `${PROV[provider].co} didn't send a picture back. Try wording the request differently.`,
    );
  return { images, note: '' };
}

/** Sends the reference pictures as a form, which this endpoint expects instead of JSON. */
async function editImages(
  post: Post,
  { provider, key, references, signal }: CheckedRequest,
  wanted: Record<string, string>,
): Promise<Fields> {
  const form = new FormData();
  for (const [name, value] of Object.entries(wanted)) form.append(name, value);
  references.forEach((file, i) => {
    const ending = file.mime === 'image/jpeg' ? 'jpg' : file.mime.slice('image/'.length);
    form.append(
      'image[]',
      new Blob([Buffer.from(file.data, 'base64')], { type: file.mime }),
      `ref${i}.${ending}`,
    );
  });
  const encoded = new Response(form);
  const body = new Uint8Array(await encoded.arrayBuffer());
  const { url, headers } = keyed(provider, key, '/images/edits');
  const withForm = { ...headers, 'content-type': encoded.headers.get('content-type') ?? '' };
  return post(url, withForm, body, { provider, signal, timeoutMs: TIMEOUT_MS });
}

async function drawWithGoogle(
  post: Post,
  order: CheckedRequest,
): Promise<{ images: Picture[]; note: string }> {
  const { provider } = order;
  const { url, headers } = keyedGoogle(provider, order.key, order.model);
  const references = order.references.map(({ mime, data }) => ({ inlineData: { mimeType: mime, data } }));
  const body = {
    contents: [{ role: 'user', parts: [{ text: order.prompt }, ...references] }],
    generationConfig: {
      responseModalities: ['IMAGE', 'TEXT'],
      imageConfig: { aspectRatio: SIZES[order.shape].aspectRatio },
    },
  };
  const answer = await post(url, headers, body, {
    provider,
    signal: order.signal,
    timeoutMs: TIMEOUT_MS,
  }).catch((error: unknown) => {
    if (!(error instanceof ApiError) || error.status !== 429) throw error;
    throw new ApiError(
      `Google said no to the picture (error 429). Gemini only makes pictures when billing is turned on in Google AI Studio: there's no free tier for pictures (about ${money(PROV[provider].draws!.price.square)} each). If billing is already on, wait a minute and try again, or switch the Image Creator to ${namesOf(whoCan(({ draws }) => draws).filter((id) => id !== provider))} in the Team tab.`,
      429,
      error.limit,
    );
  });

  const candidate = fields(list(answer.candidates)[0]);
  // Gemini may send drafts and notes about them first. They are marked as `thought`.
  const parts = list(fields(candidate.content).parts)
    .map(fields)
    .filter((part) => part.thought !== true);
  const images = parts
    .map((part) => fields(part.inlineData))
    .filter((image) => text(image.data))
    .map((image) => ({ mime: text(image.mimeType) || 'image/png', data: text(image.data) }));
  const note = parts
    .map((part) => text(part.text))
    .filter(Boolean)
    .join(' ')
    .trim();
  if (images.length) return { images, note };
  if (geminiEnding(answer) === 'declined')
    throw new AiError(
      "Gemini wouldn't make that picture (it was blocked by Google's content rules). Try wording it differently.",
    );
  throw new AiError(
    note
      ? `Gemini didn't send a picture back: ${note.slice(0, 200)}`
      : "Gemini didn't send a picture back. Try wording the request differently.",
  );
}

function isShape(shape: unknown): shape is Shape {
  return typeof shape === 'string' && Object.hasOwn(SIZES, shape);
}
