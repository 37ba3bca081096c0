import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { findEngine } from '../src/engine/back/find.js';

const needed = () => process.platform === 'linux' && !findEngine('');

const SCRIPT = join(import.meta.dirname, 'fetch_engine.sh');

/** Fetches the 3D engine while the office is already open, which finds it there. Answers how to stop. */
export function fetchEngineBeside(): () => void {
  if (!needed()) return () => {};
  console.log('The 3D engine is being fetched meanwhile (about 460 MB, once).');
  // A group of its own, so that all the programs of the script end together.
  const child = spawn('bash', [SCRIPT], { stdio: 'ignore', detached: true });
  child.on('error', () => {}).unref();
  return () => {
    if (child.pid !== undefined && child.exitCode === null && child.signalCode === null)
      process.kill(-child.pid);
  };
}

/** For tests, which run on the real engine. */
export async function fetchEngine(): Promise<void> {
  if (!needed()) return;
  console.log('Fetching the 3D engine (about 460 MB, once)…');
  const child = spawn('bash', [SCRIPT], { stdio: ['ignore', 'ignore', 'inherit'] });
  await new Promise((done) => child.on('exit', done).on('error', done));
  if (needed()) console.error('There is no 3D engine: the tests that need one will fail.');
}
