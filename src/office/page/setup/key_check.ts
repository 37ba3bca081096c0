import type { ProviderId } from '../../../ai/core/providers.js';
import { GEM_LITE } from '../../../ai/core/gemini.js';
import type { Result } from '../../../base/core/result.js';
import type { KeyTest } from '../../../shell/core/channels.js';
import { MODELS, PROV } from '../../core/providers.js';

const PAUSE_MS = 500;
const SHORTEST = 20;
const WORDS = ['rejected', 'limit', 'busy', 'slow', 'offline', 'model', 'region', 'other'];

type Look = '' | 'good' | 'bad';

interface KeyCheckSeams {
  test(provider: ProviderId, key: string, model: string): Promise<Result<KeyTest>>;
  isSaved(provider: ProviderId): boolean;
  show(message: string, look: Look): void;
  /** The owner may or may not go on. */
  good(isGood: boolean): void;
  count(event: string): void;
  wait(ms: number, then: () => void): number;
  cancel(timer: number): void;
}

/** Tests a key while the owner pastes or types it. Only the latest answer counts. */
export function createKeyCheck(seams: KeyCheckSeams) {
  let provider: ProviderId | null = null;
  let tested = '';
  let turn = 0;
  let timer: number | undefined;

  /** Whatever was being tested no longer matters. */
  function stop(): void {
    turn += 1;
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
    const mine = turn;
    seams.show('Checking your key…', '');
    const answer = await seams.test(id, key, id === 'gemini' ? GEM_LITE : MODELS[id][0]!);
    if (mine !== turn) return;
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
    seams.count(`setup:key-fail:${id}${WORDS.includes(why) ? `:${why}` : ''}`);
  }

  return {
    stop,
    /** For the next opening: the next provider counts as another one. */
    reset(): void {
      stop();
      provider = null;
    },
    /** The key that passed the test; empty when the saved one is used. */
    key: () => tested,
    provider: () => provider,

    /** True when this is another provider than before. */
    use(id: ProviderId): boolean {
      if (id === provider) return false;
      provider = id;
      stop();
      startOver(id);
      return true;
    },

    /** At every keystroke: from now on the key that was tested before is not the one in the box. */
    typed(text: string): void {
      stop();
      seams.good(false);
      const id = provider;
      if (id) timer = seams.wait(PAUSE_MS, () => void test(id, text.trim()));
    },
  };
}
