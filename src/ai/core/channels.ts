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
  /** Missing: as the prompt's words suggest. */
  shape?: Shape;
}
export type ImageAnswer =
  | {
      ok: true;
      images: { path: string; mime: string; data: string }[];
      /** What the provider said with the picture. */
      note?: string;
      cost: number;
      model: string;
      shape: Shape;
    }
  /** A picture that was made and then couldn't be saved has its price. */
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
  /** When it may be another than the one asked for. */
  model?: string;
}

/** The business profile as the owner's own website tells it. */
export const FROM_SITE = {
  fromSite: call<
    (
      url: string,
      provider: string,
      model: string,
      // also when the answer couldn't be read: it has been paid for
    ) => Result<{ fields: Record<string, string> } & Used> & Partial<Used>
  >('biz:from-site'),
};
