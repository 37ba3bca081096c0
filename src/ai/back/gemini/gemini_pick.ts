import type { SwitchReason } from '../../core/gemini.js';
import { keyed } from '../addresses.js';
import { hello } from '../chat.js';
import { isWebPage } from '../answer.js';
import { AiError, OFFLINE, STOPPED } from '../errors.js';
import {
  gemChain,
  inFamily,
  wantedModel,
  type GeminiMemory,
  type KeyMemory,
  type Use,
} from './gemini_memory.js';
import type { Outside } from '../outside.js';
import { postOnce, refusal, tell } from '../post.js';

const TEST_MS = 10_000;
const TEST_RETRIES = [1000, 2500];
/** Before pick() gives up, it tries models again whose daily limit was reached longer ago than this. */
const DOUBT_MS = 120_000;
const LONGEST_WAIT_MS = 95_000;

export interface GeminiPick {
  model: string;
  /** The requested model, if another one was picked. */
  from?: string;
  why: SwitchReason | '';
  /** The picked model is slow or failing, but no other model is better. */
  last?: boolean;
}

export interface PickOptions {
  use?: Use;
  signal?: AbortSignal;
  /** Forgets everything that is known about the models first. */
  fresh?: boolean;
  /** Called before each wait for a per-minute limit. */
  onWait?: (seconds: number) => void;
  maxWaits?: number;
  /** For key tests: never picks a model that hasn't answered. */
  test?: boolean;
}

export class GeminiPicker {
  constructor(
    private readonly outside: Outside,
    readonly memory: GeminiMemory,
  ) {}

  /** Picks a model that answers now. Sends a test request only if nothing recent is known about a model. */
  async pick(key: string, wanted: string, options: PickOptions = {}): Promise<GeminiPick> {
    const { use = 'text', signal, fresh, onWait, maxWaits = 3, test = false } = options;
    const asked = wantedModel(wanted);
    if (!inFamily(asked)) return { model: asked, why: '' };
    const memory = this.memory.of(key);
    const chain = () => gemChain(asked, use, memory.free);
    if (fresh) for (const model of chain()) memory.forget(model);

    let reason: SwitchReason | '' = chain().includes(asked) ? '' : '3d';
    const chosen = (model: string, last?: boolean): GeminiPick =>
      model === asked ? { model, why: '', last } : { model, from: asked, why: reason || 'slow', last };

    let waits = 0;
    let doubted = false;
    for (;;) {
      const tried = new Set<string>();
      // The order of the chain can change during this loop, when a response shows that the key is a free one.
      for (let model; (model = chain().find((m) => !tried.has(m))); tried.add(model)) {
        const skipped = memory.passedOver(model);
        if (!skipped) {
          if (memory.isHealthy(model)) return chosen(model);
          try {
            await this.testOnce(memory, key, model, signal);
            return chosen(model);
          } catch (error) {
            // The connection is bad. The real request has its own retries for that.
            if (!test && error instanceof AiError && error.kind === 'offline') return chosen(model);
            if (!memory.note(model, error)) throw error;
          }
        }
        if (model === asked) reason = memory.passedOver(model)?.why || 'slow';
      }

      const marks = chain().flatMap((model) => {
        const mark = memory.passedOver(model);
        return mark ? [{ model, ...mark }] : [];
      });
      const [soonest] = marks
        .filter((mark) => mark.why === 'minute' || mark.why === 'busy')
        .sort((a, b) => a.skipUntil - b.skipUntil);
      const waitMs = soonest ? soonest.skipUntil - this.outside.now() : Infinity;
      if (waits < maxWaits && waitMs <= LONGEST_WAIT_MS) {
        waits++;
        tell(onWait, Math.max(Math.ceil(waitMs / 1000), 1));
        await this.outside.wait(waitMs + 300, signal);
        continue;
      }
      const doubtful = marks.filter((mark) => mark.why === 'day' && this.outside.now() - mark.at > DOUBT_MS);
      if (!doubted && doubtful.length) {
        doubted = true;
        for (const mark of doubtful) memory.forget(mark.model);
        continue;
      }
      // A slow answer is better than none.
      const slow = marks.find((mark) => mark.why === 'slow' || mark.why === 'down');
      if (slow && !test) return chosen(slow.model, true);
      throw memory.failure(chain(), use);
    }
  }

  /**
   * Tests a model. Tasks that start together share one test request. If one of them is stopped, the request goes on
   * for the others.
   */
  private async testOnce(memory: KeyMemory, key: string, model: string, signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) throw STOPPED();
    let test = memory.tests.get(model);
    if (!test) {
      test = this.sayHello(key, model)
        .then(() => memory.good(model))
        .finally(() => memory.tests.delete(model));
      test.catch(() => {});
      memory.tests.set(model, test);
    }
    if (!signal) return test;
    let stop = () => {};
    const stopped = new Promise<never>((_, reject) => {
      stop = () => reject(STOPPED());
      signal.addEventListener('abort', stop, { once: true });
    });
    try {
      await Promise.race([test, stopped]);
    } finally {
      signal.removeEventListener('abort', stop);
    }
  }

  private async sayHello(key: string, model: string): Promise<void> {
    const { url, headers } = keyed('gemini', key);
    for (let attempt = 0; ; attempt++) {
      const answer = await postOnce(this.outside, url, headers, hello(model), TEST_MS).catch(
        (error: AiError) => {
          // Retry even if Google may have received the request: this one costs almost nothing.
          if (error.kind === 'offline') return null;
          throw error;
        },
      );
      if (answer && answer.status >= 200 && answer.status < 300 && !isWebPage(answer)) return;
      if (answer) throw refusal(answer, 'gemini', headers);
      if (attempt >= TEST_RETRIES.length) throw OFFLINE();
      await this.outside.wait(TEST_RETRIES[attempt]);
    }
  }
}
