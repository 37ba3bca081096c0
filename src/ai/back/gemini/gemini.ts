import type { AiResult } from '../../core/request.js';
import type { Fields } from '../../../base/core/result.js';
import { base, bearer, keyed } from '../addresses.js';
import { isWebPage } from '../answer.js';
import { checkFiles } from '../attachments.js';
import { askChat, hello } from '../chat.js';
import { AiError, alsoUsed, ApiError } from '../errors.js';
import { GEM_DAY_3D, gemChain, GeminiMemory, inFamily, wantedModel } from './gemini_memory.js';
import type { Use } from './gemini_memory.js';
import { GeminiPicker, type GeminiPick, type PickOptions } from './gemini_pick.js';
import { limited, type Outside } from '../outside.js';
import { endedAs, refusal, tell, type Post } from '../post.js';
import type { KeyedRequest } from '../request.js';

const TEST_MS = 10_000;
const REQUEST_MS = 300_000;
const TURN_MS = 600_000;
/** A model that takes longer than this for a small request counts as slow. */
const CRAWL_MS = 45_000;
const TURN_BUSY_MS = 20_000;
const TURN_MINUTE_MS = 30_000;

const GEM_NO_MODEL =
  "Your key works, but Google isn't letting it use this model right now. Gemini Pro models need billing turned on in Google AI Studio. Pick a Flash model here, or turn on billing.";

export interface KeyFound {
  model: string | null;
  from: string | null;
  why: string;
  /** The key works, but no model can answer now. `note` says why. */
  keyOnly?: boolean;
  note?: string;
}

/**
 * Switches to another of Google's Flash models when one is slow or at its limit. A free key has a separate limit for
 * each model, and a model can stall for minutes.
 */
export class Gemini {
  private readonly memory: GeminiMemory;
  private readonly picker: GeminiPicker;

  constructor(
    private readonly outside: Outside,
    private readonly post: Post,
  ) {
    this.memory = new GeminiMemory(outside.now);
    this.picker = new GeminiPicker(outside, this.memory);
  }

  pick(key: string, wanted: string, options?: PickOptions): Promise<GeminiPick> {
    return this.picker.pick(key, wanted, options);
  }

  async ask(request: KeyedRequest): Promise<AiResult> {
    const asked = wantedModel(request.model);
    if (!inFamily(asked))
      return { ...(await askChat(this.post, { ...request, model: asked })), model: asked };
    checkFiles(request.attachments ?? [], 'gemini', asked);
    const memory = this.memory.of(request.key);
    let slow = 0;
    /** The tokens and searches of models that failed before another one answered. */
    const earlierUse = { inTok: 0, outTok: 0, searches: 0 };
    for (let attempt = 1; ; attempt++) {
      const pick = await this.pick(request.key, asked, { signal: request.signal });
      const started = this.outside.now();
      try {
        const answer = await askChat(
          this.post,
          { ...request, model: pick.model },
          { timeoutMs: REQUEST_MS, maxWaits: 0 },
        );
        const small =
          answer.inTok < 6000 && answer.outTok < 1000 && !request.web && !request.attachments?.length;
        if (small && this.outside.now() - started > CRAWL_MS) memory.bad(pick.model, 'slow');
        else memory.good(pick.model);
        const switched = pick.from ? { from: pick.from, why: pick.why } : undefined;
        return {
          ...answer,
          inTok: answer.inTok + earlierUse.inTok,
          outTok: answer.outTok + earlierUse.outTok,
          searches: answer.searches + earlierUse.searches,
          model: pick.model,
          ...(switched && { switched }),
        };
      } catch (error) {
        const mayHelp = memory.note(pick.model, error);
        if (error instanceof AiError && error.kind === 'slow') slow++;
        if (mayHelp && !pick.last && attempt < 4 && slow < 2) {
          const { used } = error as AiError;
          earlierUse.inTok += used?.inTok ?? 0;
          earlierUse.outTok += used?.outTok ?? 0;
          earlierUse.searches += used?.searches ?? 0;
          continue;
        }
        const isLimit = error instanceof ApiError && error.status === 429;
        const failure = isLimit ? memory.failure(gemChain(asked, 'text', memory.free), 'text') : error;
        if (failure instanceof AiError && (failure.used || earlierUse.inTok)) {
          alsoUsed(failure, earlierUse);
          failure.used!.model = pick.model;
        }
        throw failure;
      }
    }
  }

  /**
   * Sends one turn of the 3D designer. Waits for limits instead of switching models, because a 3D build can't change
   * models halfway.
   */
  async turn(
    key: string,
    body: { model: string } & Fields,
    options: { signal?: AbortSignal; onWait?: (seconds: number) => void; timeoutMs?: number } = {},
  ): Promise<Fields> {
    const { signal, onWait, timeoutMs = TURN_MS } = options;
    const { url, headers } = keyed('gemini', key);
    const memory = this.memory.of(key);
    const isFlash = inFamily(body.model);
    let minutes = 0;
    let busy = 0;
    for (;;) {
      try {
        const answer = await this.post(url, headers, body, {
          provider: 'gemini',
          timeoutMs,
          signal,
          maxWaits: 0,
        });
        if (isFlash) memory.good(body.model);
        return answer;
      } catch (error) {
        if (!(error instanceof ApiError) || error.status !== 429) throw error;
        const limit = error.limit ?? { kind: 'busy', free: false };
        if (limit.free) memory.free = true;
        let wait = 0;
        if (limit.kind === 'minute' && minutes++ < 6)
          wait =
            limit.wait === undefined
              ? TURN_MINUTE_MS
              : Math.ceil(Math.min(Math.max(limit.wait, 1), 90)) * 1000 + 500;
        if (limit.kind === 'busy' && busy++ < 2) wait = TURN_BUSY_MS;
        if (!wait) {
          if (isFlash) memory.limited(body.model, limit);
          throw limit.kind === 'day' && isFlash && memory.free
            ? new ApiError(GEM_DAY_3D, 429, undefined, 'limit')
            : error;
        }
        tell(onWait, Math.max(Math.floor(wait / 1000), 1));
        await this.outside.wait(wait, signal);
      }
    }
  }

  /** Tests a key. A slow model or a used-up limit doesn't mean that the key is wrong. */
  async test(key: string, wanted: string): Promise<KeyFound> {
    const asked = wantedModel(wanted);
    const keyWorks = await this.keyIsGood(key);
    if (!inFamily(asked)) {
      try {
        const { url, headers } = keyed('gemini', key);
        await this.post(url, headers, hello(asked), {
          provider: 'gemini',
          timeoutMs: 60_000,
        });
      } catch (error) {
        if (keyWorks && error instanceof ApiError && error.status === 429)
          throw new ApiError(GEM_NO_MODEL, 429, undefined, 'limit');
        throw error;
      }
      return { model: asked, from: null, why: '' };
    }
    try {
      const pick = await this.pick(key, asked, { fresh: true, maxWaits: 0, test: true });
      return { model: pick.model, from: pick.from ?? null, why: pick.why };
    } catch (error) {
      if (!keyWorks || !(error instanceof AiError) || !['limit', 'busy', 'slow'].includes(error.kind ?? ''))
        throw error;
      return { model: null, from: null, why: error.kind ?? '', keyOnly: true, note: error.message };
    }
  }

  /** Returns the model that a web lookup should use. Decides from memory, without a request. */
  best(wanted: string, use: Use = 'text', key?: string): string {
    const asked = wantedModel(wanted);
    const memory = this.memory.ofLast(key);
    if (!memory) return asked;
    return gemChain(asked, use, memory.free).find((model) => !memory.passedOver(model)) ?? asked;
  }

  slow(model: string, key?: string): void {
    if (inFamily(model)) this.memory.ofLast(key)?.bad(model, 'slow');
  }

  /**
   * Whether Google accepts the key. Throws if Google rejects it, and returns false if that is unclear. Requests the
   * list of models, which doesn't count toward the daily limit.
   */
  private async keyIsGood(key: string): Promise<boolean> {
    const headers = bearer(key);
    const answer = await limited(
      this.outside,
      TEST_MS,
      undefined,
      (signal) => this.outside.send(`${base('gemini')}/models`, { method: 'GET', headers, signal }),
      endedAs,
    ).catch(() => null);
    if (!answer) return false;
    if ([400, 401, 403].includes(answer.status) || isWebPage(answer))
      throw refusal(answer, 'gemini', headers);
    return answer.status >= 200 && answer.status < 300;
  }
}
