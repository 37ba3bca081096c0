import type { Failure } from '../../base/core/result.js';

export interface Attachment {
  name: string;
  mime: string;
  /** The file's bytes in base64. */
  data: string;
  size?: number;
  /** Estimated tokens. Missing for pictures, because each provider counts them differently. */
  tokens?: number;
}

export interface AiRequest {
  /** The page's id for the request, which `stop` takes. Requests from the back end have none. */
  jobId?: string;
  provider: string;
  /** With Gemini, an empty string means the default model. */
  model: string;
  system: string;
  task: string;
  attachments?: Attachment[];
  /** The agent may search the web. */
  web?: boolean;
  /** A lower token limit for the answer, for short structured replies. */
  maxTokens?: number;
}

export interface WebSource {
  title: string;
  url: string;
  domain: string;
  [field: string]: unknown;
}

export interface AiResult {
  text: string;
  inTok: number;
  outTok: number;
  searches: number;
  /** The web pages that the answer cites. */
  sources?: WebSource[];
  /** The answer reached the length limit. */
  cut?: true;
  /** The model that answered, if it may differ from the requested one. `switched` then says why. */
  model?: string;
  switched?: { from: string; why: string };
}

/** Replaces an empty answer. */
export const NO_TEXT = '(The agent returned no text.)';
/** Notes for the owner that Pelmora adds below an answer. */
export const CUT_NOTE = '[The answer hit the length limit. Send it back and ask the agent to continue.]';
export const NO_SEARCH_NOTE =
  "[Web search wasn't available for this request, so this answer is from what the agent already knows.]";

/** The tokens that a task usually uses, for estimates. */
export const TEXT_TASK = { inTok: 4_000, outTok: 1_500 };
/** What a task with web search usually uses. The pages that the AI reads take far more tokens than the task. */
export const WEB_TASK = { inTok: 25_000, outTok: 3_000, searches: 3 };

/** A failure also reports tokens if the request failed or was stopped after the provider began to bill it. */
export type AiAnswer =
  ({ ok: true } & AiResult) | (Failure & Partial<Pick<AiResult, 'inTok' | 'outTok' | 'searches' | 'model'>>);

/**
 * Turns an empty answer into a failure. Otherwise it would replace the owner's text, such as a letter that the AI was
 * to shorten.
 */
export const spoken = (answer: AiAnswer): AiAnswer =>
  answer.ok && answer.text.startsWith(NO_TEXT)
    ? { ...answer, ok: false, error: 'The AI gave no answer. Try again.' }
    : answer;

export const FAILURE_WORDS = [
  'rejected',
  'limit',
  'busy',
  'slow',
  'offline',
  'model',
  'region',
  'other',
] as const;

/** Why an AI request failed. Owners never see this word: usage counts and the key test use it. */
export type FailureWord = (typeof FAILURE_WORDS)[number] | '';
