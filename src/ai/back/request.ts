import type { AiRequest, AiResult } from '../core/request.js';

/** An AI request with what the back end adds: the owner's key and the way to stop it. */
export interface KeyedRequest extends Omit<AiRequest, 'jobId'> {
  key: string;
  signal?: AbortSignal;
}

export const NO_TEXT = '(The agent returned no text.)';

export const CUT_NOTE = '\n\n[The answer hit the length limit. Send it back and ask the agent to continue.]';

export const NO_SEARCH_NOTE =
  "\n\n[Web search wasn't available for this request, so this answer is from what the agent already knows.]";

/** The smaller answer cap a caller asked for, when it makes sense for the provider. */
export function answerCap(asked: number | undefined, most: number): number {
  return asked !== undefined && Number.isInteger(asked) && asked >= 50 && asked <= most ? asked : most;
}

export function result(text: string, used: Omit<AiResult, 'text'>, cut: boolean): AiResult {
  return { text: (text.trim() || NO_TEXT) + (cut ? CUT_NOTE : ''), ...used };
}
