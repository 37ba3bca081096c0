const LANES = 4;

/**
 * Runs the jobs, a few at a time. After a failure no new job starts, and the error is thrown once the running
 * ones have ended.
 */
export async function atOnce<T>(jobs: readonly T[], run: (job: T) => Promise<void>): Promise<void> {
  const waiting = [...jobs];
  let failed = false;
  const lane = async () => {
    for (let job = waiting.shift(); job !== undefined && !failed; job = waiting.shift())
      try {
        await run(job);
      } catch (error) {
        failed = true;
        throw error;
      }
  };
  const ended = await Promise.allSettled(Array.from({ length: Math.min(LANES, jobs.length) }, lane));
  for (const result of ended) if (result.status === 'rejected') throw result.reason;
}
