const GIVE_UP_MS = 30_000;
const RETRY_MS = 500;

/**
 * Repeats a request until the printer has time for it. A printer answers one request at a time, and several parts of
 * Pelmora ask it often. Gives up after 30 seconds, or when `isWanted` returns false.
 */
export async function inTurn<T extends { ok: boolean }>(
  ask: () => Promise<T>,
  isWanted = () => true,
): Promise<T> {
  const end = Date.now() + GIVE_UP_MS;
  for (;;) {
    const answer = await ask();
    if (answer.ok || !('code' in answer) || answer.code !== 'BUSY') return answer;
    await new Promise((done) => setTimeout(done, RETRY_MS));
    // Check this after the wait, not before: if the computer slept meanwhile, the printer may be at another print.
    if (Date.now() > end || !isWanted()) return answer;
  }
}
