const JOB_ID = /^[\w-]{4,64}$/;

/** Returns the id that the page gave to a job, or undefined if it isn't a valid one. */
export function jobId(id: unknown): string | undefined {
  return typeof id === 'string' && JOB_ID.test(id) ? id : undefined;
}

interface Job {
  id?: string;
  handle: AbortController;
}

/**
 * Running jobs, which the owner's Stop button ends by the id that the page gave them. If two jobs have the same id,
 * Stop ends both.
 */
export class Jobs {
  private readonly running = new Set<Job>();

  /** Runs the work with an abort signal of its own. Without an id, only `stopAll` can end it. */
  async run<T>(id: string | undefined, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const job = { id, handle: new AbortController() };
    this.running.add(job);
    try {
      return await work(job.handle.signal);
    } finally {
      this.running.delete(job);
    }
  }

  /** Returns whether any job had this id. */
  stop(id: unknown): boolean {
    const found = [...this.running].filter((job) => job.id !== undefined && job.id === id);
    for (const job of found) job.handle.abort();
    return found.length > 0;
  }

  stopAll(): void {
    for (const job of this.running) job.handle.abort();
  }
}
