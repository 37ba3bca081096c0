import type { StudioJob } from '../core/recipe_reply.js';

const MOST_LETTERS = 200;

/** One run of a maker. */
export class Job implements StudioJob {
  readonly handle = new AbortController();
  /** What the run has cost so far, even if it fails in the end. */
  readonly usage = { cost: 0, inTok: 0, outTok: 0, credits: 0 };

  constructor(private readonly tell: (text: string) => void) {}

  get stopped(): boolean {
    return this.handle.signal.aborted;
  }
  say(text: string): void {
    if (!this.stopped) this.tell(text.slice(0, MOST_LETTERS));
  }
  stop(): void {
    this.handle.abort();
  }
}
