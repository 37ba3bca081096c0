import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { pinnedBuild } from '../src/engine/back/builds.js';
import { usesDebianPackages } from '../src/engine/back/fetched.js';
import { fetchedFolder, findEngine } from '../src/engine/back/find.js';
import { engineSetup } from '../src/engine/back/setup.js';

const needed = () => process.platform === 'linux' && !findEngine('');

const SCRIPT = join(import.meta.dirname, 'fetch_engine.sh');

/**
 * On Debian, starts fetching the 3D engine in the background while Pelmora opens. The script leaves its progress or
 * error message in the engine's folder, where Pelmora reads it. On other systems Pelmora sets up the engine itself
 * when it is first needed. Returns a function that stops the download.
 */
export function fetchEngineBeside(): () => void {
  if (!needed() || !usesDebianPackages()) return () => {};
  console.log('The 3D engine is being fetched meanwhile (about 460 MB, once).');
  // The script gets its own process group, so that the programs it has started can be ended with it.
  const child = spawn('bash', [SCRIPT], { stdio: 'ignore', detached: true });
  child.on('error', () => {}).unref();
  return () => {
    if (child.pid !== undefined && child.exitCode === null && child.signalCode === null)
      process.kill(-child.pid);
  };
}

/** Fetches the 3D engine, which many tests need, and waits until it is there. */
export async function fetchEngine(): Promise<void> {
  if (!needed()) return;
  await (usesDebianPackages() ? fromDebian() : fromBlender());
  if (needed()) console.error('There is no 3D engine: the tests that need one will fail.');
}

async function fromDebian(): Promise<void> {
  console.log('Fetching the 3D engine (about 460 MB, once)…');
  const child = spawn('bash', [SCRIPT], { stdio: ['ignore', 'ignore', 'inherit'] });
  await new Promise((done) => child.on('exit', done).on('error', done));
}

async function fromBlender(): Promise<void> {
  const pinned = engineSetup({ root: fetchedFolder, build: pinnedBuild() });
  const { size } = pinned.status();
  if (size !== undefined) console.log(`Fetching the 3D engine (about ${size} MB, once)…`);
  await pinned.setup().catch((error: Error) => console.error(error.message));
  console.error('PrusaSlicer is fetched on Debian only: the tests that need it will fail.');
}
