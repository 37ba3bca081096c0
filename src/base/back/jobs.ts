const JOB_ID = /^[\w-]{4,64}$/;

/** The page's id for a job, when it may serve as one. */
export function jobId(id: unknown): string | undefined {
  return typeof id === 'string' && JOB_ID.test(id) ? id : undefined;
}

interface Job {
  id?: string;
  handle: AbortController;
}

/** Running work that Stop can end by the page's id. An id that is used again names both jobs. */
export class Jobs {
  private readonly running = new Set<Job>();

  /** Runs the work under a stop signal of its own; without an id only stopAll reaches it. */
  async run<T>(id: string | undefined, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const job = { id, handle: new AbortController() };
    this.running.add(job);
    try {
      return await work(job.handle.signal);
    } finally {
      this.running.delete(job);
    }
  }

  /** Whether anything ran under the id. */
  stop(id: unknown): boolean {
    const found = [...this.running].filter((job) => job.id !== undefined && job.id === id);
    for (const job of found) job.handle.abort();
    return found.length > 0;
  }

  stopAll(): void {
    for (const job of this.running) job.handle.abort();
  }
}
