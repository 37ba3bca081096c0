import type { ProviderId } from '../core/providers.js';
import { CUT_NOTE, NO_TEXT, type AiRequest, type AiResult } from '../core/request.js';

/** An AI request with what the back end adds: the owner's key and the way to stop it. */
export interface KeyedRequest extends Omit<AiRequest, 'jobId' | 'provider'> {
  provider: ProviderId;
  key: string;
  signal?: AbortSignal;
}

/** Most models think before they answer, and their thoughts count against the answer's limit. */
const THOUGHTS = 6000;

/** The smaller answer cap a caller asked for, with room for thought, when it makes sense for the provider. */
export function answerCap(asked: number | undefined, most: number): number {
  const small = asked !== undefined && Number.isInteger(asked) && asked >= 50;
  return small ? Math.min(asked + THOUGHTS, most) : most;
}

export function result(text: string, used: Omit<AiResult, 'text' | 'cut'>, cut: boolean): AiResult {
  return { text: (text.trim() || NO_TEXT) + (cut ? `\n\n${CUT_NOTE}` : ''), ...used, ...(cut && { cut }) };
}
