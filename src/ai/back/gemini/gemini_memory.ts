import { createHash } from 'node:crypto';
import { GEM_DEFAULT, GEM_FLASH, GEM_LITES, type SwitchReason } from '../../core/gemini.js';
import { AiError, ApiError, GEMINI_LIMIT, type GeminiLimit } from '../errors.js';
import { toPacificMidnight } from './gemini_limit.js';

export type Verdict = Exclude<SwitchReason, '3d'>;
export type Use = 'text' | '3d';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

/** How long a model is skipped, by the reason. */
const PASS_OVER = {
  slow: 20 * MINUTE,
  down: 5 * MINUTE,
  busy: 45 * SECOND,
  minute: 30 * SECOND,
  gone: 12 * HOUR,
  /** Shorter than a day, because the owner may turn on billing. */
  day: 30 * MINUTE,
};
/** For this long after a good answer, a model needs no test request. */
const HEALTHY = 45 * MINUTE;
const LONGEST_SLOW = 3 * HOUR;

const GEM_NOW =
  "Gemini isn't answering right now. This is on Google's side: try again in a few minutes, or switch this agent to another AI in the Team tab.";
const GEM_DAY =
  "Google's free daily allowance for Gemini is used up. It starts again overnight (midnight Pacific time). To keep going today, turn on billing in Google AI Studio, or switch this agent to another AI in the Team tab.";
export const GEM_DAY_3D =
  "Google's free daily allowance for Gemini Flash is used up. A free key gets about 20 requests a day on it, and one 3D model can need that many. It starts again overnight (midnight Pacific time). To build more today, turn on billing in Google AI Studio, or switch the 3D designer to another AI in the Team tab.";
const GEM_DAY_PAID =
  "Today's Gemini allowance for your key is used up. It starts again overnight (midnight Pacific time). To keep going today, raise the limit in Google AI Studio, or switch this agent to another AI in the Team tab.";

/** What is known about a model, for one key. */
interface Mark {
  okAt: number;
  skipUntil: number;
  why: Verdict | '';
  at: number;
  /** How many times in a row the model was slow. */
  slow: number;
}

export const inFamily = (model: string) => [...GEM_FLASH, ...GEM_LITES].includes(model);

export const wantedModel = (model: unknown) => (typeof model === 'string' && model.trim()) || GEM_DEFAULT;

/** The models that may answer a request for `wanted`, in the order in which they are tried. */
export function gemChain(wanted: string, use: Use, free: boolean): string[] {
  if (!inFamily(wanted)) return [wanted];
  if (use === '3d') return withFirst(wanted, GEM_FLASH);
  // A free key gets far more requests a day on Flash-Lite than on a second Flash model.
  const liteFirst = free && !GEM_LITES.includes(wanted);
  return withFirst(wanted, liteFirst ? [...GEM_LITES, ...GEM_FLASH] : [...GEM_FLASH, ...GEM_LITES]);
}

function withFirst(wanted: string, models: readonly string[]): string[] {
  return [...models.filter((model) => model === wanted), ...models.filter((model) => model !== wanted)];
}

/** Remembers which of Google's models were recently slow, failing or at their limit, for one key. */
export class KeyMemory {
  /** Google's free tier was mentioned in a response. Stays true from then on. */
  free = false;
  readonly tests = new Map<string, Promise<void>>();
  private readonly marks = new Map<string, Mark>();
  private readonly noted = new WeakMap<AiError, boolean>();

  constructor(private readonly now: () => number) {}

  forget(model: string): void {
    this.marks.delete(model);
  }

  /** Returns the model's mark if the model is being skipped. */
  passedOver(model: string): Mark | undefined {
    const mark = this.marks.get(model);
    const now = this.now();
    // A mark from the future is ignored: the computer's clock was set back since.
    return mark && mark.at <= now && mark.skipUntil > now ? mark : undefined;
  }

  isHealthy(model: string): boolean {
    const mark = this.marks.get(model);
    return !!mark?.okAt && this.now() - mark.okAt < HEALTHY;
  }

  good(model: string): void {
    const now = this.now();
    this.marks.set(model, { okAt: now, skipUntil: 0, why: '', at: now, slow: 0 });
  }

  bad(model: string, why: Verdict, ms: number = PASS_OVER[why]): void {
    const now = this.now();
    const before = this.marks.get(model);
    const slow = why === 'slow' && before?.why === 'slow' ? Math.min(before.slow + 1, 5) : 1;
    const skipMs = slow > 1 ? Math.min(ms * 2 ** (slow - 1), Math.max(ms, LONGEST_SLOW)) : ms;
    this.marks.set(model, { okAt: 0, skipUntil: now + skipMs, why, at: now, slow });
  }

  limited(model: string, limit: GeminiLimit = { kind: 'busy', free: false }): void {
    if (limit.free) this.free = true;
    if (limit.kind === 'day') this.bad(model, 'day', Math.min(PASS_OVER.day, toPacificMidnight(this.now())));
    else if (limit.kind === 'minute' && limit.wait !== undefined)
      this.bad(model, 'minute', Math.min(Math.max(limit.wait, 2), 90) * SECOND + 500);
    else this.bad(model, limit.kind);
  }

  /** Remembers what an error says about the model. Returns false if neither another model nor waiting would help. */
  note(model: string, error: unknown): boolean {
    if (!(error instanceof AiError)) return false;
    // Tasks that shared a test request get the same error object. It counts only once.
    const known = this.noted.get(error);
    if (known !== undefined) return known;
    const helps = this.mark(model, error);
    this.noted.set(error, helps);
    return helps;
  }

  private mark(model: string, error: AiError): boolean {
    if (error instanceof ApiError && error.status === 429) this.limited(model, error.limit);
    else if (error.kind === 'model') this.bad(model, 'gone');
    else if (error instanceof ApiError && error.status >= 500) this.bad(model, 'down');
    else if (error.kind === 'slow') this.bad(model, 'slow');
    else return false;
    return true;
  }

  /** Returns the error for the owner if no model of the chain can answer. */
  failure(chain: string[], use: Use): ApiError {
    const why = chain.map((model) => this.passedOver(model)?.why);
    if (why.includes('minute') || why.includes('busy'))
      return new ApiError(GEMINI_LIMIT, 429, undefined, 'limit');
    if (!why.includes('day')) return new ApiError(GEM_NOW, 503, undefined, 'busy');
    const sentence = !this.free ? GEM_DAY_PAID : use === '3d' ? GEM_DAY_3D : GEM_DAY;
    return new ApiError(sentence, 429, undefined, 'limit');
  }
}

const MOST_KEYS = 3;

/** Keeps a KeyMemory for each of the last few keys. Identifies keys by a hash and never stores the keys themselves. */
export class GeminiMemory {
  private readonly keys = new Map<string, KeyMemory>();
  private last?: KeyMemory;

  constructor(private readonly now: () => number) {}

  of(key: string): KeyMemory {
    const hash = createHash('sha256').update(key).digest('hex').slice(0, 16);
    let memory = this.keys.get(hash);
    if (!memory) {
      memory = new KeyMemory(this.now);
      this.keys.set(hash, memory);
      const [oldest] = this.keys.keys();
      if (this.keys.size > MOST_KEYS) this.keys.delete(oldest);
    }
    this.last = memory;
    return memory;
  }

  /** Without a key, returns the memory of the key that was used last. */
  ofLast(key?: string): KeyMemory | undefined {
    return key ? this.of(key) : this.last;
  }
}
