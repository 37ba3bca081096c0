const MAX_RUNNING = 2;

/** A build that counts as running, even while its engine is still being set up. */
interface Running {
  stop(pageGone?: boolean): void;
  /** Forbids further spending. */
  atLimit?(): void;
  /** Returns how many dollars the build has cost so far. */
  cost(): number;
  kill?(): void;
}

let studioJobs = () => 0;

/**
 * The 3D Studio passes a function that counts its running jobs. Together with the agents' builds, there are never
 * more than two.
 */
export function countStudio(count: () => number): void {
  studioJobs = count;
}

/** The agents' running builds, and what all builds have spent since Pelmora started. */
export class RunningBuilds {
  private readonly jobs = new Map<string, Running>();
  private ledgerDone = 0;

  get count(): number {
    return this.jobs.size;
  }
  get full(): boolean {
    return this.jobs.size + studioJobs() >= MAX_RUNNING;
  }
  has(id: string): boolean {
    return this.jobs.has(id);
  }

  /** Adds a build. The finished `ModelBuild` replaces the entry that was added while its engine was being set up. */
  set(id: string, job: Running): void {
    this.jobs.set(id, job);
  }

  end(id: string): void {
    this.ledgerDone += this.jobs.get(id)?.cost() ?? 0;
    this.jobs.delete(id);
  }

  /** Returns a function that tells how many dollars all other builds have spent since this call. */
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
  /** Stops all builds, because the page that asked for them is gone. */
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

/** All running builds. The 3D Studio uses this, too, so that the limit holds for both. */
export const running = new RunningBuilds();
