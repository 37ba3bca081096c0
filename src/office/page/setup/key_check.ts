import type { ProviderId } from '../../../ai/core/providers.js';
import { GEM_LITE } from '../../../ai/core/gemini.js';
import type { Result } from '../../../base/core/result.js';
import type { KeyTest } from '../../../shell/core/channels.js';
import { MODELS, PROV } from '../../core/providers.js';

const PAUSE_MS = 500;
const SHORTEST = 20;
const COUNTED_REASONS = ['rejected', 'limit', 'busy', 'slow', 'offline', 'model', 'region', 'other'];

type Look = '' | 'good' | 'bad';

interface KeyCheckSeams {
  test(provider: ProviderId, key: string, model: string): Promise<Result<KeyTest>>;
  isSaved(provider: ProviderId): boolean;
  show(message: string, look: Look): void;
  /** Enables or disables "Next". */
  good(isGood: boolean): void;
  count(event: string): void;
  wait(ms: number, then: () => void): number;
  cancel(timer: number): void;
}

/** Tests an API key while the owner pastes or types it. Answers to earlier versions of the key are ignored. */
export function createKeyCheck(seams: KeyCheckSeams) {
  let provider: ProviderId | null = null;
  let tested = '';
  let testNumber = 0;
  let timer: number | undefined;

  /** Cancels the current test, or ignores its answer if it is running already. */
  function stop(): void {
    testNumber += 1;
    if (timer !== undefined) seams.cancel(timer);
    timer = undefined;
    tested = '';
  }

  function startOver(id: ProviderId): void {
    const saved = seams.isSaved(id);
    seams.good(saved);
    seams.show(
      saved
        ? `✓ A ${PROV[id].label} key is already saved. Click Next, or paste a new key to replace it.`
        : '',
      'good',
    );
  }

  async function test(id: ProviderId, key: string): Promise<void> {
    if (!key) return startOver(id);
    if (key.length < SHORTEST)
      return seams.show('That looks too short. Make sure you copied the whole key.', 'bad');
    const mine = testNumber;
    seams.show('Checking your key…', '');
    const answer = await seams.test(id, key, id === 'gemini' ? GEM_LITE : MODELS[id][0]!);
    if (mine !== testNumber) return;
    if (answer.ok) passed(id, key, answer);
    else failed(id, answer.error ?? '', answer.why ?? '');
  }

  function passed(id: ProviderId, key: string, answer: KeyTest): void {
    tested = key;
    seams.good(true);
    seams.show(
      answer.keyOnly
        ? "✓ Your key works. Google's Gemini is busy right now, so the first answers may be slow. You can go on."
        : `✓ Connected. Your agents can work with ${PROV[id].label}.`,
      'good',
    );
    const switched = answer.from && answer.from !== answer.model;
    seams.count(`setup:key-ok:${id}${answer.keyOnly ? ':keyonly' : switched ? ':switched' : ''}`);
  }

  function failed(id: ProviderId, error: string, why: string): void {
    const refused = !why || why === 'rejected' || why === 'other';
    seams.show(
      refused
        ? `${error.replace(/ Check it in Settings\.?/, '')} Check that you copied the whole key, with no extra spaces.`
        : error,
      'bad',
    );
    seams.count(`setup:key-fail:${id}${COUNTED_REASONS.includes(why) ? `:${why}` : ''}`);
  }

  return {
    stop,
    /** Forgets the provider, so that the next use() starts over. */
    reset(): void {
      stop();
      provider = null;
    },
    /** The typed key that passed the test, or '' if the saved key is used. */
    key: () => tested,
    provider: () => provider,

    /** Switches to this provider. Returns false if it was chosen already. */
    use(id: ProviderId): boolean {
      if (id === provider) return false;
      provider = id;
      stop();
      startOver(id);
      return true;
    },

    /** Call this at every change of the key field. "Next" is disabled until the new text has passed the test. */
    typed(text: string): void {
      stop();
      seams.good(false);
      const id = provider;
      if (id) timer = seams.wait(PAUSE_MS, () => void test(id, text.trim()));
    },
  };
}
