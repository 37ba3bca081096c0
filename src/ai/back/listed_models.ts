import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, number } from '../../base/core/read.js';
import { ENDED } from '../core/data.js';
import { hasEnded, MODELS } from '../core/models.js';
import type { ProviderId } from '../core/providers.js';
import { AiError } from './errors.js';

/** A service may only have stumbled, and the next model may cost more: the one asked for gets another try. */
const ASK_AGAIN_MS = 7 * 24 * 3_600_000;

export interface ModelUsed<T> {
  answer: T;
  model: string;
  /** The model asked for, when another answered. */
  from?: string;
}

/** When each model was found to have ended. */
type Ended = Record<string, number>;
type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/** Services end models while owners still have them in Settings: then the next listed one does the work. */
export class ListedModels {
  private ended: Ended = {};
  private files?: Files;

  constructor(private readonly now: () => number) {}

  keepIn(files: Files): void {
    this.files = files;
    const saved = Object.entries(fields(files.readJSON(ENDED, {}))).map(([model, at]) => [model, number(at)]);
    this.ended = Object.fromEntries(saved.filter(([, at]) => Number.isFinite(at))) as Ended;
  }

  /** `anew` also asks for models that were found to have ended. */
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
    const left = anew ? chain : chain.filter((model) => !this.hasEnded(model));
    const gone: string[] = [];
    let first: unknown;
    for (const model of left.length ? left : chain) {
      try {
        const answer = await ask(model);
        this.remember(model, gone);
        return { answer, model, ...(model !== wanted && { from: wanted }) };
      } catch (error) {
        if (!(error instanceof AiError) || error.kind !== 'model') throw error;
        gone.push(model);
        first ??= error;
      }
    }
    throw first;
  }

  private hasEnded(model: string): boolean {
    return Math.abs(this.now() - (this.ended[model] ?? -Infinity)) < ASK_AGAIN_MS;
  }

  private remember(works: string, gone: string[]): void {
    if (!gone.length && !(works in this.ended)) return;
    for (const model of gone) this.ended[model] = this.now();
    delete this.ended[works];
    try {
      this.files?.writeJSON(ENDED, this.ended);
    } catch {
      // Known until Pelmora ends; the answer is what counts.
    }
  }
}
