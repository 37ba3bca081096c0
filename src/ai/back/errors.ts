import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';
import { isProvider, PROV, type ProviderId } from '../core/providers.js';
import { FAILURE_WORDS, type AiResult, type FailureWord } from '../core/request.js';

type FailureKind = Exclude<FailureWord, ''> | 'declined';

/** What kind of limit a Gemini 429 is. */
export interface GeminiLimit {
  kind: 'minute' | 'day' | 'busy';
  /** The seconds Google asked for. */
  wait?: number;
  /** The answer named the free tier. */
  free: boolean;
  /** A quota is used up, and Google says neither which nor until when: the plan has none. */
  spent?: boolean;
}

/** A failed AI request. Its message is the owner's sentence. */
export class AiError extends PlainError {
  /** What the provider had counted before the request failed. */
  used?: Partial<AiResult>;
  /** US dollars, for work with a price of its own. */
  cost?: number;
  /** The provider had the whole request: it may be at work on it, and bill it. Never ask again by yourself. */
  sent = false;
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
/** A hotel's sign-in page or a company's filter answered in the service's place. */
export const webPageFor = (service: string) =>
  `A web page came back instead of ${service}'s answer. If your network asks you to sign in, open any website in your browser and do that first, then try again.`;
export const WEB_PAGE = () => new AiError(webPageFor('the AI'), 'offline');

/** Adds what earlier requests for the same work have used. */
export function alsoUsed(error: AiError, { inTok, outTok, searches }: Omit<AiResult, 'text'>): void {
  const { used = {} } = error;
  error.used = {
    ...used,
    inTok: inTok + (used.inTok ?? 0),
    outTok: outTok + (used.outTok ?? 0),
    searches: searches + (used.searches ?? 0),
  };
}

/** The provider answered, but wouldn't do it. Asking again gets the same answer. */
export function declined(provider: ProviderId, used: Partial<AiResult>): AiError {
  const error = new AiError(
    `${PROV[provider].label} declined this request. Try wording it differently.`,
    'declined',
  );
  error.used = used;
  return error;
}

/** The provider broke off in the middle of its answer, which is of no use then. */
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
  when: (status: number, said: string) => boolean;
  sentence: (label: string | undefined, said: string, provider: string) => string;
}

/** More than the model reads at once, or than a new account may send in a minute: waiting doesn't help. */
const TOO_LONG =
  /prompt is too long|(context|prompt) length|context window|input token count.*exceeds|request too large|tokens must be reduced/i;

/** What providers mean by a refusal. The number alone misleads: most use 403 and 400 for everything. */
const REFUSALS: Refusal[] = [
  {
    kind: 'declined',
    when: (status, said) =>
      [400, 403, 422].includes(status) &&
      /content exists risk|content violates|usage guidelines|safety (system|check)|content (policy|management)|moderation/i.test(
        said,
      ),
    sentence: (label = 'The AI') => `${label} declined this request. Try wording it differently.`,
  },
  {
    kind: 'other',
    when: (status, said) => status === 400 && /\bpdf\b.*\b(password|encrypted)/i.test(said),
    sentence: () =>
      "That PDF is locked with a password, so the AI can't read it. Open it, print it to a new PDF, and attach that.",
  },
  {
    kind: 'other',
    when: (status, said) => status === 400 && /\bpdf pages\b/i.test(said),
    sentence: () => 'That PDF has too many pages for the AI. Attach only the pages that matter.',
  },
  {
    kind: 'region',
    when: (status, said) =>
      [400, 403].includes(status) &&
      /\b(country|region|territory|location)\b.*\bnot (supported|available)|not (supported|available) in your (country|region|location)/i.test(
        said,
      ),
    sentence: (label = 'This AI', _said, provider) =>
      provider === 'gemini'
        ? "Google doesn't offer its free Gemini plan in your country. Turn on billing in Google AI Studio, or pick another AI in Settings."
        : `${label} isn't offered in your country. Pick another AI in Settings.`,
  },
  {
    kind: 'limit',
    when: (status, said) => status === 403 && /organization must be verified/i.test(said),
    sentence: (label = 'AI') =>
      `Your ${label} key works, but OpenAI wants to know who you are before it allows this. Open the organization settings at platform.openai.com/settings/organization/general, click Verify, then try again in about 15 minutes.`,
  },
  {
    kind: 'limit',
    when: (status, said) =>
      status === 402 ||
      (status === 403 && /\b(credits?|balance|billing)\b/i.test(said)) ||
      (status === 400 && /credit balance/i.test(said)),
    sentence: (label = 'AI', said) =>
      `Your ${label} key works, but its account has no credit ${/newly|yet/i.test(said) ? 'yet' : 'left'}. Add credit at the provider, then try again.`,
  },
  {
    kind: 'model',
    when: (status, said) =>
      status === 403 &&
      /\bmodels?\b/i.test(said) &&
      /access|permission|allowed|available|authori[sz]ed/i.test(said),
    sentence: (label = 'AI', said) =>
      `Your ${label} key works, but its account may not use that model. Pick another in Settings. (${said})`,
  },
  {
    kind: 'rejected',
    when: (status, said) =>
      status === 401 ||
      (status === 403 && (!said || /\bkey\b|credential|authenti|authori[sz]|permission|token/i.test(said))) ||
      // Some answer a wrong key as a bad request.
      (status === 400 && /api[ _-]?key/i.test(said)),
    sentence: (label = 'AI') => `Your ${label} key was rejected. Check it in Settings.`,
  },
  {
    kind: 'model',
    when: (status, said) =>
      status === 404 ||
      (status === 400 && /\bmodel\b.*\b(not exist|not found|deprecated|retired)|unknown model/i.test(said)),
    sentence: (label = 'The provider', said) =>
      `${label} doesn't recognize that model. Pick another in Settings. (${said || 'not found'})`,
  },
  {
    kind: 'other',
    when: (status) => status === 413,
    sentence: () => 'The attached files are too large for the AI provider. Try fewer or smaller files.',
  },
  {
    kind: 'other',
    when: (status, said) => [400, 429].includes(status) && TOO_LONG.test(said),
    sentence: () =>
      'That is more than the AI can read at once. Try a shorter text, or fewer and smaller files.',
  },
  {
    kind: 'limit',
    when: (status) => status === 429,
    sentence: (_label, _said, provider) =>
      provider === 'gemini'
        ? GEMINI_LIMIT
        : "The provider says you're sending too much or your credit is used up. Wait a minute or add credit.",
  },
];

const refusalOf = (status: number, said: string) => REFUSALS.find(({ when }) => when(status, said));

/** What a refusal means. `said` is the provider's own message. */
export function kindOf(status: number, said: string): FailureKind {
  return refusalOf(status, said)?.kind ?? (status >= 500 ? 'busy' : 'other');
}

/** The owner's sentence for an error status. */
export function explain(status: number, said: string, provider: string): string {
  const label = labelOf(provider);
  const known = refusalOf(status, said);
  if (known) return known.sentence(label, said, provider);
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
  const { status, kind } = isRecord(error) ? error : {};
  const word = kind ?? (typeof status === 'number' ? kindOf(status, '') : '');
  return FAILURE_WORDS.find((one) => one === word) ?? 'other';
}
