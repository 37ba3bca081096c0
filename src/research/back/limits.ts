import type { OfficeMoney } from '../../office/back/api.js';
import { ResearchError } from '../core/failure.js';
import type { ResearchConfig } from './config.js';

/** Lookups that a run may make, counted for it until it has made them or given them back. */
interface Granted {
  readonly count: number;
  /** One lookup is over, however it ended: from now on only what it was charged counts. */
  useOne(): void;
  /** Gives back what is left. */
  release(): void;
}

/**
 * Keeps runs at the same time within the day's and the month's limit: each gets its lookups before it waits for
 * anything, and they stay held until it ends.
 */
export class Limits {
  private held = 0;
  private heldDollars = 0;

  constructor(private readonly office: () => OfficeMoney) {}

  /** Grants at most `wanted` lookups of `price` dollars. `left` is what the page still allows, if it says so. */
  grant(config: ResearchConfig, wanted: number, price: number, left: unknown): Granted {
    const today = config.perDay - config.used - this.held;
    if (today <= 0)
      throw new ResearchError(
        'day',
        `Today's limit of ${config.perDay} lookups is used up. It resets tomorrow, or raise it in Settings > Live Research.`,
      );
    const { budget, spent } = this.office();
    // The page may not have saved the latest lookups yet.
    const month = budget - Math.max(spent, config.spent);
    const dollars = Math.min(month, Number.isFinite(left) ? Number(left) : Infinity) - this.heldDollars;
    // A little more, or sums like 20 - 19.98 come out one lookup short.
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
    const give = (lookups: number) => {
      open -= lookups;
      this.held -= lookups;
      this.heldDollars = this.held ? Math.max(0, this.heldDollars - lookups * price) : 0;
    };
    this.held += count;
    this.heldDollars += count * price;
    return {
      count,
      useOne: () => give(Math.min(open, 1)),
      release: () => give(open),
    };
  }
}
