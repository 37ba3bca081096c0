import { isRecord } from '../../base/core/result.js';
import type { PrinterStatus } from '../../printer/core/channels.js';

/**
 * Milliseconds until the next request to a printer. `base`: after an answer. `max`: the longest wait after errors.
 * `busy`: if something else was talking to the printer. `first`: before the first request.
 */
export const POLL = { base: 20_000, max: 300_000, busy: 10_000, first: 1500 };

interface PollerDeps {
  /** Returns the ids of the printers to ask. */
  targets: () => string[];
  /** Rejects with the code BUSY while something else talks to the printer. */
  status: (printer: string) => Promise<PrinterStatus>;
  /** Must not throw, and neither must `onError`. */
  onStatus: (status: PrinterStatus, printer: string) => void;
  onError: (error: unknown, printer: string) => void;
}

interface PolledPrinter {
  next: number;
  fails: number;
  asking: boolean;
}

/** Asks all printers that are printing orders for their progress. One timer serves them all. */
export class Farm {
  private readonly printers = new Map<string, PolledPrinter>();
  private timer: NodeJS.Timeout | undefined;
  private stopped = false;

  constructor(private readonly deps: PollerDeps) {}

  /** Must be called when there may be other printers to ask. */
  wake(): void {
    if (this.stopped) return;
    this.updateTargets();
    this.schedule();
  }

  stop(): void {
    this.stopped = true;
    clearTimeout(this.timer);
    this.printers.clear();
  }

  /** Starts polling new targets, stops polling printers that are no targets anymore, and returns the targets. */
  private updateTargets(): string[] {
    const targets = this.deps.targets();
    for (const id of this.printers.keys()) if (!targets.includes(id)) this.printers.delete(id);
    for (const printer of targets)
      if (!this.printers.has(printer))
        this.printers.set(printer, { next: performance.now() + POLL.first, fails: 0, asking: false });
    return targets;
  }

  private schedule(): void {
    clearTimeout(this.timer);
    const waiting = [...this.printers.values()].filter(({ asking }) => !asking);
    if (this.stopped || waiting.length === 0) return;
    const next = Math.min(...waiting.map((printer) => printer.next));
    this.timer = setTimeout(() => this.tick(), Math.max(0, next - performance.now())).unref();
  }

  private tick(): void {
    for (const id of this.updateTargets()) {
      const printer = this.printers.get(id)!;
      if (!printer.asking && printer.next <= performance.now()) void this.ask(printer, id);
    }
    this.schedule();
  }

  private async ask(printer: PolledPrinter, id: string): Promise<void> {
    const { status, onStatus, onError } = this.deps;
    printer.asking = true;
    const answer = await status(id).catch((error: unknown) => ({ error }));
    printer.asking = false;
    if (this.stopped) return;
    if (!('error' in answer)) {
      printer.fails = 0;
      printer.next = performance.now() + POLL.base;
      onStatus(answer, id);
    } else if (isRecord(answer.error) && answer.error.code === 'BUSY') {
      printer.next = performance.now() + POLL.busy;
    } else {
      printer.fails++;
      printer.next = performance.now() + Math.min(POLL.max, POLL.base * 2 ** printer.fails);
      onError(answer.error, id);
    }
    this.schedule();
  }
}
