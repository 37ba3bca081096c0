const PATIENCE = 30_000;
const TURN = 500;

/**
 * A printer takes one request at a time, and several parts of Pelmora ask it often: what the owner wants waits for its turn,
 * as long as it `isWanted`.
 */
export async function inTurn<T extends { ok: boolean }>(
  ask: () => Promise<T>,
  isWanted = () => true,
): Promise<T> {
  const until = Date.now() + PATIENCE;
  for (;;) {
    const answer = await ask();
    if (answer.ok || !('code' in answer) || answer.code !== 'BUSY') return answer;
    await new Promise((done) => setTimeout(done, TURN));
    // Only now: the computer may have slept meanwhile, and another print may be under way.
    if (Date.now() > until || !isWanted()) return answer;
  }
}
