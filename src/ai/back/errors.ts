import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';
import { isProvider, PROV, type ProviderId } from '../core/providers.js';
import { FAILURE_WORDS, type AiResult, type FailureWord } from '../core/request.js';

type FailureKind = Exclude<FailureWord, ''> | 'declined';

/** The limit that a Gemini response with status 429 reports. */
export interface GeminiLimit {
  kind: 'minute' | 'day' | 'busy';
  /** Seconds that Google asks to wait. */
  wait?: number;
  /** The response mentions Google's free tier. */
  free: boolean;
  /**
   * The quota is exceeded, but Google names neither the quota nor a time to wait. This means that the owner's plan
   * doesn't include such requests.
   */
  spent?: boolean;
}

/** A failed AI request. Its message can be shown to the owner. */
export class AiError extends PlainError {
  /**
   * Tokens and searches that the owner pays for although the request failed. Estimated if the provider didn't report
   * them.
   */
  used?: Partial<AiResult>;
  /** US dollars, for work that isn't billed by tokens, such as pictures. */
  cost?: number;
  /**
   * The provider received the whole request, so it may bill it. Never retry automatically: the owner would pay twice.
   */
  sent = false;
  constructor(
    message: string,
    readonly kind?: FailureKind,
  ) {
    super(message);
  }
}

export class ApiError extends AiError {
  constructor(
    message: string,
    readonly status: number,
    readonly limit?: GeminiLimit,
    kind: FailureKind = kindOf(status, ''),
  ) {
    super(message, kind);
  }
}

export const STOPPED = () => new AiError('Stopped.');
export const SLOW = () =>
  new AiError(
    'The AI took too long to answer. It may bill its work all the same, so the usual price is counted. Try again or split the task.',
    'slow',
  );
export const OFFLINE = () =>
  new AiError("Couldn't reach the AI provider. Check your internet connection.", 'offline');
export const LOST = () =>
  new AiError(
    'The connection broke before the answer arrived. The AI may have done the work all the same, so its usual price is counted. Check your internet connection, then try again.',
    'offline',
  );
/** What the owner reads when a hotel's sign-in page or a company's firewall responded instead of the service. */
export const webPageFor = (service: string) =>
  `A web page came back instead of ${service}'s answer. If your network asks you to sign in, open any website in your browser and do that first, then try again.`;
export const WEB_PAGE = () => new AiError(webPageFor('the AI'), 'offline');

/** Adds the tokens and searches of earlier requests for the same task to the error. */
export function alsoUsed(error: AiError, { inTok, outTok, searches }: Omit<AiResult, 'text'>): void {
  const { used = {} } = error;
  error.used = {
    ...used,
    inTok: inTok + (used.inTok ?? 0),
    outTok: outTok + (used.outTok ?? 0),
    searches: searches + (used.searches ?? 0),
  };
}

/** The provider refused the task. A retry would be refused, too. */
export function declined(provider: ProviderId, used: Partial<AiResult>): AiError {
  const error = new AiError(
    `${PROV[provider].label} declined this request. Try wording it differently.`,
    'declined',
  );
  error.used = used;
  return error;
}

export function brokenOff(provider: ProviderId, used: Partial<AiResult>): AiError {
  const { label } = PROV[provider];
  const error = new AiError(
    `${label} broke off before its answer was finished. This is on ${label}'s side: try again in a few minutes.`,
    'busy',
  );
  error.used = used;
  return error;
}

export const UNKNOWN_PROVIDER = 'Unknown AI provider. Pick one in Settings.';
export const GEMINI_LIMIT =
  "Google says you've hit Gemini's limit for now. The free tier allows a set number of requests per minute and per day. Wait a minute, or turn on billing in Google AI Studio.";

export function labelOf(provider: unknown): string | undefined {
  return isProvider(provider) ? PROV[provider].label : undefined;
}

interface Refusal {
  kind: FailureKind;
  when: (status: number, message: string) => boolean;
  sentence: (label: string | undefined, message: string, provider: string) => string;
}

/**
 * The prompt is longer than the model can read, or than a new account may send per minute. A retry doesn't help in
 * either case.
 */
const TOO_LONG =
  /prompt is too long|(context|prompt) length|context window|input token count.*exceeds|request too large|tokens must be reduced/i;

/**
 * How to recognize and explain a provider's error response. The first match counts. The status alone isn't enough,
 * because most providers use 400 and 403 for many different errors.
 */
const REFUSALS: Refusal[] = [
  {
    kind: 'declined',
    when: (status, message) =>
      [400, 403, 422].includes(status) &&
      /content exists risk|content violates|usage guidelines|safety (system|check)|content (policy|management)|moderation/i.test(
        message,
      ),
    sentence: (label = 'The AI') => `${label} declined this request. Try wording it differently.`,
  },
  {
    kind: 'other',
    when: (status, message) => status === 400 && /\bpdf\b.*\b(password|encrypted)/i.test(message),
    sentence: () =>
      "That PDF is locked with a password, so the AI can't read it. Open it, print it to a new PDF, and attach that.",
  },
  {
    kind: 'other',
    when: (status, message) => status === 400 && /\bpdf pages\b/i.test(message),
    sentence: () => 'That PDF has too many pages for the AI. Attach only the pages that matter.',
  },
  {
    kind: 'region',
    when: (status, message) =>
      [400, 403].includes(status) &&
      /\b(country|region|territory|location)\b.*\bnot (supported|available)|not (supported|available) in your (country|region|location)/i.test(
        message,
      ),
    sentence: (label = 'This AI', _message, provider) =>
      provider === 'gemini'
        ? "Google doesn't offer its free Gemini plan in your country. Turn on billing in Google AI Studio, or pick another AI in Settings."
        : `${label} isn't offered in your country. Pick another AI in Settings.`,
  },
  {
    kind: 'limit',
    when: (status, message) => status === 403 && /organization must be verified/i.test(message),
    sentence: (label = 'AI') =>
      `Your ${label} key works, but OpenAI wants to know who you are before it allows this. Open the organization settings at platform.openai.com/settings/organization/general, click Verify, then try again in about 15 minutes.`,
  },
  {
    kind: 'limit',
    when: (status, message) =>
      status === 402 ||
      (status === 403 && /\b(credits?|balance|billing)\b/i.test(message)) ||
      (status === 400 && /credit balance/i.test(message)),
    sentence: (label = 'AI', message) =>
      `Your ${label} key works, but its account has no credit ${/newly|yet/i.test(message) ? 'yet' : 'left'}. Add credit at the provider, then try again.`,
  },
  {
    kind: 'model',
    when: (status, message) =>
      status === 403 &&
      /\bmodels?\b/i.test(message) &&
      /access|permission|allowed|available|authori[sz]ed/i.test(message),
    sentence: (label = 'AI', message) =>
      `Your ${label} key works, but its account may not use that model. Pick another in Settings. (${message})`,
  },
  {
    kind: 'rejected',
    when: (status, message) =>
      status === 401 ||
      (status === 403 &&
        (!message || /\bkey\b|credential|authenti|authori[sz]|permission|token/i.test(message))) ||
      // Some providers report a wrong key as a bad request.
      (status === 400 && /api[ _-]?key/i.test(message)),
    sentence: (label = 'AI') => `Your ${label} key was rejected. Check it in Settings.`,
  },
  {
    kind: 'model',
    when: (status, message) =>
      status === 404 ||
      (status === 400 &&
        /\bmodel\b.*\b(not exist|not found|deprecated|retired)|unknown model/i.test(message)),
    sentence: (label = 'The provider', message) =>
      `${label} doesn't recognize that model. Pick another in Settings. (${message || 'not found'})`,
  },
  {
    kind: 'other',
    when: (status) => status === 413,
    sentence: () => 'The attached files are too large for the AI provider. Try fewer or smaller files.',
  },
  {
    kind: 'other',
    when: (status, message) => [400, 429].includes(status) && TOO_LONG.test(message),
    sentence: () =>
      'That is more than the AI can read at once. Try a shorter text, or fewer and smaller files.',
  },
  {
    kind: 'limit',
    when: (status) => status === 429,
    sentence: (_label, _message, provider) =>
      provider === 'gemini'
        ? GEMINI_LIMIT
        : "The provider says you're sending too much or your credit is used up. Wait a minute or add credit.",
  },
];

const refusalOf = (status: number, message: string) => REFUSALS.find(({ when }) => when(status, message));

/** `message` is the provider's own text. */
export function kindOf(status: number, message: string): FailureKind {
  return refusalOf(status, message)?.kind ?? (status >= 500 ? 'busy' : 'other');
}

export function explain(status: number, message: string, provider: string): string {
  const label = labelOf(provider);
  const matching = refusalOf(status, message);
  if (matching) return matching.sentence(label, message, provider);
  if (status >= 500) {
    const name = label ?? 'The AI provider';
    const problem = status === 503 || status === 529 ? 'is overloaded right now' : 'had a server error';
    const detail = message ? ` (${message.slice(0, 160)})` : '';
    return `${name} ${problem} (error ${status}). Pelmora tried 4 times. This is on ${name}'s side: try again in a few minutes, or switch this agent to another AI in the Team tab.${detail}`;
  }
  return message
    ? `The AI provider returned an error: ${message}`
    : `The AI provider returned error ${status}.`;
}

/** Returns the FailureWord for an error, for usage counts and the key test. Also accepts errors of other services. */
export function whyOf(error: unknown): FailureWord {
  const { status, kind } = isRecord(error) ? error : {};
  const word = kind ?? (typeof status === 'number' ? kindOf(status, '') : '');
  return FAILURE_WORDS.find((known) => known === word) ?? 'other';
}
