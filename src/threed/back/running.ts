const MOST = 2;

/** A build that takes one of the places, also while its engine is still being set up. */
interface Running {
  stop(pageGone?: boolean): void;
  /** Nothing more may be spent. */
  atLimit?(): void;
  /** Dollars so far. */
  cost(): number;
  /** Ends its engine at once. */
  kill?(): void;
}

let others = () => 0;

/** The 3D Studio tells how many jobs it runs: together with the agents' builds there are never more than two. */
export function countStudio(count: () => number): void {
  others = count;
}

/** Agents' builds under way, and what they have spent since Pelmora started. */
export class RunningBuilds {
  private readonly jobs = new Map<string, Running>();
  private ledgerDone = 0;

  get count(): number {
    return this.jobs.size;
  }
  get full(): boolean {
    return this.jobs.size + others() >= MOST;
  }
  has(id: string): boolean {
    return this.jobs.has(id);
  }

  /** Takes the place, or hands it on to what the build has become. */
  set(id: string, job: Running): void {
    this.jobs.set(id, job);
  }

  end(id: string): void {
    this.ledgerDone += this.jobs.get(id)?.cost() ?? 0;
    this.jobs.delete(id);
  }

  /** What all others spend from now on. */
  othersSpent(job: Running): () => number {
    const before = this.ledger();
    const own = job.cost();
    return () => Math.max(0, this.ledger() - before - (job.cost() - own));
  }

  stop(id: unknown): void {
    if (typeof id === 'string') this.jobs.get(id)?.stop();
  }
  atLimit(id: unknown): void {
    if (typeof id === 'string') this.jobs.get(id)?.atLimit?.();
  }
  /** The page that asked for them is gone. */
  stopAll(): void {
    for (const job of this.jobs.values()) job.stop(true);
  }
  killAll(): void {
    for (const job of this.jobs.values()) (job.kill ?? job.stop).call(job);
  }

  private ledger(): number {
    return [...this.jobs.values()].reduce((sum, job) => sum + job.cost(), this.ledgerDone);
  }
}

/** The one table: the Studio asks it too. */
export const running = new RunningBuilds();
