import type { ProviderId } from '../core/providers.js';
import { CUT_NOTE, NO_TEXT, type AiRequest, type AiResult } from '../core/request.js';

/** An AI request with the owner's key and a stop signal, which the back end adds. */
export interface KeyedRequest extends Omit<AiRequest, 'jobId' | 'provider'> {
  provider: ProviderId;
  key: string;
  signal?: AbortSignal;
}

/** Extra tokens for thinking, because most providers count a model's thoughts toward the answer's limit. */
const THOUGHTS = 6000;

/**
 * Returns the token limit for an answer: what the caller asked for plus room for thinking, but never above `most`.
 * Without a usable number from the caller, returns `most`.
 */
export function answerCap(asked: number | undefined, most: number): number {
  const small = asked !== undefined && Number.isInteger(asked) && asked >= 50;
  return small ? Math.min(asked + THOUGHTS, most) : most;
}

export function result(text: string, used: Omit<AiResult, 'text' | 'cut'>, cut: boolean): AiResult {
  return { text: (text.trim() || NO_TEXT) + (cut ? `\n\n${CUT_NOTE}` : ''), ...used, ...(cut && { cut }) };
}
