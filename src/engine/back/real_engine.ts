import { findEngine } from './find.js';

/** The engine that tests run on; `npm test` fetches it. PELMORA_ENGINE names the folder of another one. */
export function realEngine(): string {
  const exe = findEngine('');
  if (!exe) throw new Error('There is no 3D engine here. Run build/fetch_engine.sh once.');
  return exe;
}
