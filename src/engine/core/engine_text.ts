/** Progress text of a job that waits until the engine is installed. */
export function engineText({ state, pct = 0 }: { state: string; pct?: number }): string {
  if (state === 'downloading') return `Setting up the 3D engine (one time): ${pct}%`;
  if (state === 'checking') return 'Setting up the 3D engine: checking the download';
  if (state === 'unpacking') return 'Setting up the 3D engine: almost ready';
  return 'Setting up the 3D engine';
}
