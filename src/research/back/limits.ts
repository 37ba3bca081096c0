import type { OfficeMoney } from '../../office/back/api.js';
import { ResearchError } from '../core/failure.js';
import type { ResearchConfig } from './config.js';

/** Lookups that are reserved for one task, until it has made or released them. */
interface Granted {
  readonly count: number;
  /**
   * Call this after each lookup, even a failed one. From then on, its actual cost counts instead of the reserved
   * amount.
   */
  useOne(): void;
  /** Releases the lookups that weren't made. */
  release(): void;
}

/**
 * Keeps tasks that run at the same time within the daily and the monthly limit. Each task reserves all its lookups
 * before the first one is sent.
 */
export class Limits {
  private held = 0;
  private heldDollars = 0;

  constructor(private readonly office: () => OfficeMoney) {}

  /**
   * Reserves up to `wanted` lookups that cost `price` dollars each. Throws if the limits allow none. `left` is the
   * rest of the budget as the page knows it, if given.
   */
  grant(config: ResearchConfig, wanted: number, price: number, left: unknown): Granted {
    const today = config.perDay - config.used - this.held;
    if (today <= 0)
      throw new ResearchError(
        'day',
        `Today's limit of ${config.perDay} lookups is used up. It resets tomorrow, or raise it in Settings > Live Research.`,
      );
    const { budget, spent } = this.office();
    // `spent` comes from the saved office, which may lack the latest lookups.
    const month = budget - Math.max(spent, config.spent);
    const dollars = Math.min(month, Number.isFinite(left) ? Number(left) : Infinity) - this.heldDollars;
    // The tiny addition makes up for rounding errors: otherwise, 20 - 19.98 would pay for one lookup less.
    const payable = Math.floor(dollars / price + 1e-6);
    const count = Math.min(wanted, today, payable);
    if (count <= 0)
      throw new ResearchError(
        'budget',
        'Live Research was skipped because it would go over your monthly limit.',
      );
    return this.hold(count, price);
  }

  private hold(count: number, price: number): Granted {
    let open = count;
    const free = (lookups: number) => {
      open -= lookups;
      this.held -= lookups;
      this.heldDollars = this.held ? Math.max(0, this.heldDollars - lookups * price) : 0;
    };
    this.held += count;
    this.heldDollars += count * price;
    return {
      count,
      useOne: () => free(Math.min(open, 1)),
      release: () => free(open),
    };
  }
}
