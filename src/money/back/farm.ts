import { isRecord } from '../../base/core/result.js';
import type { PrinterStatus } from '../../printer/core/channels.js';

/** Milliseconds between two questions to a printer. */
export const POLL = { base: 20_000, max: 300_000, busy: 10_000, first: 1500 };

interface FarmDeps {
  /** The printers to ask. */
  targets: () => string[];
  /** Fails with the code BUSY while something else talks to the printer. */
  status: (printer: string) => Promise<PrinterStatus>;
  /** Neither of these may throw. */
  onStatus: (status: PrinterStatus, printer: string) => void;
  onError: (error: unknown, printer: string) => void;
}

interface Followed {
  next: number;
  fails: number;
  asking: boolean;
}

/** Asks every printer that prints an order how far it is. One timer serves them all. */
export class Farm {
  private readonly printers = new Map<string, Followed>();
  private timer: NodeJS.Timeout | undefined;
  private stopped = false;

  constructor(private readonly deps: FarmDeps) {}

  /** Something changed: printers may have come or gone. */
  wake(): void {
    if (this.stopped) return;
    this.followed();
    this.schedule();
  }

  stop(): void {
    this.stopped = true;
    clearTimeout(this.timer);
    this.printers.clear();
  }

  /** The targets, with the printers that aren't among them forgotten. */
  private followed(): string[] {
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
    for (const id of this.followed()) {
      const printer = this.printers.get(id)!;
      if (!printer.asking && printer.next <= performance.now()) void this.ask(printer, id);
    }
    this.schedule();
  }

  private async ask(printer: Followed, id: string): Promise<void> {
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
