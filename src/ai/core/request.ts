import type { Failure } from '../../base/core/result.js';

/** One file sent with a task. */
export interface Attachment {
  name: string;
  mime: string;
  /** The file's bytes in base64. */
  data: string;
  size?: number;
  /** About what an AI reads in it; a picture counts what its service says. */
  tokens?: number;
}

export interface AiRequest {
  /** The page's id for the request, under which Stop finds it; back-end callers pass none. */
  jobId?: string;
  provider: string;
  /** Empty on Gemini: the family's default. */
  model: string;
  system: string;
  task: string;
  attachments?: Attachment[];
  /** The agent may search the web. */
  web?: boolean;
  /** A smaller answer cap, for short structured replies. */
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
  /** The web pages that the answer rests on. */
  sources?: WebSource[];
  /** It reached the length limit. */
  cut?: true;
  /** The model that answered, when it may be another than the one asked for, and why it is. */
  model?: string;
  switched?: { from: string; why: string };
}

/** In place of an answer without a word. */
export const NO_TEXT = '(The agent returned no text.)';
/** What Pelmora adds below an answer, for its owner. */
export const CUT_NOTE = '[The answer hit the length limit. Send it back and ask the agent to continue.]';
export const NO_SEARCH_NOTE =
  "[Web search wasn't available for this request, so this answer is from what the agent already knows.]";

/** What a text task usually uses. */
export const TEXT_TASK = { inTok: 4_000, outTok: 1_500 };
/** What a task that searches the web usually uses: the pages it reads cost far more than its question. */
export const WEB_TASK = { inTok: 25_000, outTok: 3_000, searches: 3 };

/**
 * A request can fail, or be stopped, after the provider has counted: then the failure carries what was used, and
 * it costs the owner money like an answer does.
 */
export type AiAnswer =
  ({ ok: true } & AiResult) | (Failure & Partial<Pick<AiResult, 'inTok' | 'outTok' | 'searches' | 'model'>>);

/** An answer without a word failed: a letter that was to become shorter would be gone. */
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

/** Why an AI request failed. Never shown; the page counts it and the key test hands it on. */
export type FailureWord = (typeof FAILURE_WORDS)[number] | '';
