import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, number } from '../../base/core/read.js';
import { ENDED } from '../core/data.js';
import { hasEnded, MODELS } from '../core/models.js';
import type { ProviderId } from '../core/providers.js';
import { AiError } from './errors.js';

/**
 * After a week, a discontinued model is tried again. The provider's error may have been temporary, and the
 * replacement may cost more.
 */
const ASK_AGAIN_MS = 7 * 24 * 3_600_000;

export interface ModelUsed<T> {
  answer: T;
  model: string;
  /** The requested model, if another one answered. */
  from?: string;
}

/** The discontinued models, each with the time when the provider last refused it. */
type Ended = Record<string, number>;
type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/**
 * Replaces discontinued models. If the model in the owner's Settings no longer exists, the provider's next listed
 * model does the work.
 */
export class ListedModels {
  private ended: Ended = {};
  private files?: Files;

  constructor(private readonly now: () => number) {}

  keepIn(files: Files): void {
    this.files = files;
    const saved = Object.entries(fields(files.readJSON(ENDED, {}))).map(([model, at]) => [model, number(at)]);
    this.ended = Object.fromEntries(saved.filter(([, at]) => Number.isFinite(at))) as Ended;
  }

  /**
   * Calls `ask` with one model after another until one exists. With `anew`, also tries models that are known to be
   * discontinued.
   */
  async use<T>(
    provider: ProviderId,
    wanted: string,
    ask: (model: string) => Promise<T>,
    { anew = false } = {},
  ): Promise<ModelUsed<T>> {
    const listed = MODELS[provider];
    const at = listed.indexOf(wanted);
    const others = hasEnded(wanted) ? listed : [];
    const chain = at < 0 ? [wanted, ...others] : [...listed.slice(at), ...listed.slice(0, at)];
    const candidates = anew ? chain : chain.filter((model) => !this.hasEnded(model));
    const discontinued: string[] = [];
    let firstError: unknown;
    for (const model of candidates.length ? candidates : chain) {
      try {
        const answer = await ask(model);
        this.remember(model, discontinued);
        return { answer, model, ...(model !== wanted && { from: wanted }) };
      } catch (error) {
        if (!(error instanceof AiError) || error.kind !== 'model') throw error;
        discontinued.push(model);
        firstError ??= error;
      }
    }
    throw firstError;
  }

  private hasEnded(model: string): boolean {
    return Math.abs(this.now() - (this.ended[model] ?? -Infinity)) < ASK_AGAIN_MS;
  }

  private remember(answering: string, discontinued: string[]): void {
    if (!discontinued.length && !(answering in this.ended)) return;
    for (const model of discontinued) this.ended[model] = this.now();
    delete this.ended[answering];
    try {
      this.files?.writeJSON(ENDED, this.ended);
    } catch {
      // The list is still in memory. A failed save must not lose the AI's answer.
    }
  }
}
