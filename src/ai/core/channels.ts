import { call } from '../../base/core/channels.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { Shape } from './pictures.js';
import type { AiAnswer, AiRequest, Attachment } from './request.js';

export const AI = {
  call: call<(request: AiRequest) => AiAnswer>('ai:call'),
  stop: call<(jobId: string) => true>('ai:stop'),
};

export interface ImageRequest {
  jobId: string;
  provider: string;
  prompt: string;
  task: string;
  attachments?: Attachment[];
  /** If missing, the words of the prompt determine the shape. */
  shape?: Shape;
}
export type ImageAnswer =
  | {
      ok: true;
      images: { path: string; mime: string; data: string }[];
      /** Text that the provider sent with the picture. */
      note?: string;
      cost: number;
      model: string;
      shape: Shape;
    }
  /** `cost` is set if a picture was paid for, but was lost or couldn't be saved. */
  | (Failure & { cost?: number });

export const IMAGES = {
  generate: call<(request: ImageRequest) => ImageAnswer>('img:generate'),
  stop: call<(jobId: string) => true>('img:stop'),
  load: call<(path: string) => Result<{ mime: string; data: string; name: string }>>('img:load'),
  open: call<(path: string, how?: string) => Result>('img:open'),
  save: call<(path: string) => Result<{ path: string }>>('img:save'),
};

export interface Used {
  inTok: number;
  outTok: number;
  /** Set if it may differ from the requested model. */
  model?: string;
}

/** Fills in the business profile from the owner's website. */
export const FROM_SITE = {
  fromSite: call<
    (
      url: string,
      provider: string,
      model: string,
      // A failure also reports the tokens, because the owner pays even for an answer that Pelmora couldn't read.
    ) => Result<{ fields: Record<string, string> } & Used> & Partial<Used>
  >('biz:from-site'),
};
