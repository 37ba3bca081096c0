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
/** A daily limit noted longer ago than this is doubted once before a pick gives up. */
const DOUBT_MS = 120_000;
const LONGEST_WAIT_MS = 95_000;

export interface GeminiPick {
  model: string;
  /** The model asked for, when another one is used. */
  from?: string;
  why: SwitchReason | '';
  /** Slow or failing, but nothing better answers. */
  last?: boolean;
}

export interface PickOptions {
  use?: Use;
  signal?: AbortSignal;
  /** Forget what the models did lately. */
  fresh?: boolean;
  /** Told the seconds before each wait for a per-minute limit. */
  onWait?: (seconds: number) => void;
  maxWaits?: number;
  /** The key test's rules: nothing is used on trust. */
  test?: boolean;
}

export class GeminiPicker {
  constructor(
    private readonly outside: Outside,
    readonly memory: GeminiMemory,
  ) {}

  /** Chooses a model that answers now; asks Google only when nothing recent is known. */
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
      // A limit answer that names the free tier changes the order on the way.
      for (let model; (model = chain().find((m) => !tried.has(m))); tried.add(model)) {
        const skipped = memory.passedOver(model);
        if (!skipped) {
          if (memory.isHealthy(model)) return chosen(model);
          try {
            await this.testOnce(memory, key, model, signal);
            return chosen(model);
          } catch (error) {
            // The real request has patience of its own for a poor connection.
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
      const left = soonest ? soonest.skipUntil - this.outside.now() : Infinity;
      if (waits < maxWaits && left <= LONGEST_WAIT_MS) {
        waits++;
        tell(onWait, Math.max(Math.ceil(left / 1000), 1));
        await this.outside.wait(left + 300, signal);
        continue;
      }
      const old = marks.filter((mark) => mark.why === 'day' && this.outside.now() - mark.at > DOUBT_MS);
      if (!doubted && old.length) {
        doubted = true;
        for (const mark of old) memory.forget(mark.model);
        continue;
      }
      // A slow answer beats none.
      const slow = marks.find((mark) => mark.why === 'slow' || mark.why === 'down');
      if (slow && !test) return chosen(slow.model, true);
      throw memory.none(chain(), use);
    }
  }

  /** Tasks that start together share one test request. A stop ends only one's waiting for it. */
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
          // Two words may well be asked for twice.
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
