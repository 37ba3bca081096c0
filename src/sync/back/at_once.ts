const LANES = 4;

/** Does a few jobs at a time; the first failure ends it, once the jobs under way have ended. */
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
  for (const one of ended) if (one.status === 'rejected') throw one.reason;
}
