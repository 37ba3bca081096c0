import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';
import { isProvider, PROVIDER_FACTS, type ProviderId } from '../core/providers.js';
import type { AiResult, FailureWord } from '../core/request.js';

const FAILURE_KINDS: readonly unknown[] = ['slow', 'offline', 'limit', 'busy', 'model'];
export type FailureKind = 'slow' | 'offline' | 'limit' | 'busy' | 'model';

/** What kind of limit a Gemini 429 is. */
export interface GeminiLimit {
  kind: 'minute' | 'day' | 'busy';
  /** The seconds Google asked for. */
  wait?: number;
  /** The answer named the free tier. */
  free: boolean;
}

/** A failed AI request. Its message is the owner's sentence. */
export class AiError extends PlainError {
  /** What the provider had counted before the request failed. */
  used?: Partial<AiResult>;
  constructor(
    message: string,
    readonly kind?: FailureKind,
  ) {
    super(message);
  }
}

/** The provider answered with an error status. */
export class ApiError extends AiError {
  constructor(
    message: string,
    readonly status: number,
    readonly limit?: GeminiLimit,
    kind?: FailureKind,
  ) {
    super(message, kind);
  }
}

export const STOPPED = () => new AiError('Stopped.');
export const SLOW = () => new AiError('The AI took too long to answer. Try again or split the task.', 'slow');
export const OFFLINE = () =>
  new AiError("Couldn't reach the AI provider. Check your internet connection.", 'offline');

/** The provider answered, but wouldn't do it. Asking again gets the same answer. */
export function declined(provider: ProviderId, used: Partial<AiResult>): AiError {
  const error = new AiError(
    `${PROVIDER_FACTS[provider].label} declined this request. Try wording it differently.`,
  );
  error.used = used;
  return error;
}

export const UNKNOWN_PROVIDER = 'Unknown AI provider. Pick one in Settings.';
export const GEMINI_LIMIT =
  "Google says you've hit Gemini's limit for now. The free tier allows a set number of requests per minute and per day. Wait a minute, or turn on billing in Google AI Studio.";

export function labelOf(provider: unknown): string | undefined {
  return isProvider(provider) ? PROVIDER_FACTS[provider].label : undefined;
}

/** A good key whose account was never paid into is refused like a wrong one. */
const noCredit = (status: number, said: string) => status === 403 && /\bcredits?\b/i.test(said);

/** The account is good for some things, not yet for this one: that isn't a wrong key either. */
const notVerified = (status: number, said: string) =>
  status === 403 && /organization must be verified/i.test(said);

/** The service has no such model, or has it no longer. */
const noSuchModel = (status: number, said: string) =>
  status === 404 ||
  (status === 400 && /\bmodel\b.*\b(not exist|not found|deprecated|retired)|unknown model/i.test(said));

/** What an error status means, where the number alone would mislead. */
export function kindOf(status: number, said: string): FailureKind | undefined {
  if (noCredit(status, said) || notVerified(status, said)) return 'limit';
  return noSuchModel(status, said) ? 'model' : undefined;
}

/** The owner's sentence for an error status. `said` is the provider's own message. */
export function explain(status: number, said: string, provider: string): string {
  const label = labelOf(provider);
  if (noCredit(status, said))
    return `Your ${label ?? 'AI'} key works, but its account has no credit yet. Add credit at the provider, then try again.`;
  if (notVerified(status, said))
    return `Your ${label ?? 'AI'} key works, but OpenAI wants to know who you are before it allows this. Open the organization settings at platform.openai.com/settings/organization/general, click Verify, then try again in about 15 minutes.`;
  const rejected = `Your ${label ?? 'AI'} key was rejected. Check it in Settings.`;
  if (status === 401 || status === 403) return rejected;
  // These two answer a wrong key as a bad request.
  if (status === 400 && (provider === 'gemini' || provider === 'grok') && /api[ _-]?key/i.test(said))
    return rejected;
  if (status === 400 && provider === 'gemini' && /location is not supported/i.test(said))
    return "Google doesn't offer its free Gemini plan in your country. Turn on billing in Google AI Studio, or pick another AI in Settings.";
  if (noSuchModel(status, said))
    return `${label ?? 'The provider'} doesn't recognize that model. Pick another in Settings. (${said || 'not found'})`;
  if (status === 413)
    return 'The attached files are too large for the AI provider. Try fewer or smaller files.';
  if (status === 429)
    return provider === 'gemini'
      ? GEMINI_LIMIT
      : "The provider says you're sending too much or your credit is used up. Wait a minute or add credit.";
  if (status >= 500) {
    const who = label ?? 'The AI provider';
    const what = status === 503 || status === 529 ? 'is overloaded right now' : 'had a server error';
    const detail = said ? ` (${said.slice(0, 160)})` : '';
    return `${who} ${what} (error ${status}). Pelmora tried 4 times. This is on ${who}'s side: try again in a few minutes, or switch this agent to another AI in the Team tab.${detail}`;
  }
  return said ? `The AI provider returned an error: ${said}` : `The AI provider returned error ${status}.`;
}

/** The one word for a failure that usage counts and the key test use. Reads errors of other services too. */
export function whyOf(error: unknown): FailureWord {
  const { status, kind, message } = isRecord(error) ? error : {};
  const text = String(message ?? '');
  const code = typeof status === 'number' ? status : 0;
  if (FAILURE_KINDS.includes(kind)) return kind as FailureKind;
  if (code === 401 || code === 403 || text.includes('key was rejected')) return 'rejected';
  if (text.includes('in your country')) return 'region';
  if (code === 404) return 'model';
  if (code === 429) return 'limit';
  return code >= 500 ? 'busy' : 'other';
}
