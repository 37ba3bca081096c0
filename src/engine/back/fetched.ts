import { readdirSync, readFileSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PLAT } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { EngineState } from '../core/channels.js';
import { fetchedFolder, findEngine } from './find.js';
import { isRunning } from '../../base/back/is_running.js';
import type { EngineSetup } from './setup.js';
import { pause, stopError } from '../../base/back/stopped.js';

/** Approximate download size of Debian's packages, in bytes. */
const SIZE = 460e6;

/** True on the systems that build/fetch_engine.sh supports. Every other Linux gets the pinned engine. */
export function usesDebianPackages(
  osRelease = readOrEmpty('/etc/os-release'),
  processor: string = process.arch,
): boolean {
  return (
    PLAT === 'linux' &&
    processor === 'x64' &&
    /^ID=debian$/m.test(osRelease) &&
    /^VERSION_ID="1[23]"$/m.test(osRelease)
  );
}

/**
 * Returns the set-up for Debian. There, `npm start` downloads the engine as Debian packages while the office is
 * already open, so this only waits for that download and reports its progress.
 */
export function fetchedEngine(folder = fetchedFolder(), find = () => findEngine('')): EngineSetup {
  const listeners = new Set<(state: EngineState) => void>();

  function status(): EngineState {
    if (find()) return { state: 'ready' };
    const [pid, step] = readOrEmpty(join(folder, '.fetching')).split(' ');
    if (!pid || !isRunning(Number(pid))) return { state: 'error', error: fetchError(folder) };
    if (step !== 'downloading') return { state: 'unpacking' };
    const downloaded = bytesIn(join(folder, '.work', 'cache', 'archives'));
    const pct = Math.min(99, Math.floor((downloaded * 100) / SIZE));
    return { state: 'downloading', pct, mb: Math.round(downloaded / 1e6), total: SIZE / 1e6, eta: null };
  }

  return {
    // Debian's engine isn't the pinned one. `findEngine` finds it, like any other installed engine.
    installed: () => false,
    exePath: () => '',
    status,
    forget: () => rm(join(folder, '.ready'), { force: true }),
    tidy: async () => {},
    onProgress(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    async setup({ signal = new AbortController().signal } = {}) {
      for (;;) {
        if (signal.aborted) throw stopError();
        const state = status();
        for (const listener of listeners) listener(state);
        if (state.state === 'ready') return find()!;
        if (state.state === 'error') throw new PlainError(state.error);
        await pause(500, signal);
      }
    },
  };
}

function fetchError(folder: string): string {
  // The script writes its reason to `.failed`, unless it was killed or couldn't write there.
  const reason =
    readOrEmpty(join(folder, '.failed')) ||
    `The 3D engine isn't being fetched. Check that you may write in ${folder} and that the disk has room.`;
  return `${reason} Then close Pelmora and start it again.`;
}

function readOrEmpty(file: string): string {
  try {
    return readFileSync(file, 'utf8').trim();
  } catch {
    return '';
  }
}

function bytesIn(folder: string): number {
  try {
    return readdirSync(folder, { withFileTypes: true, recursive: true })
      .filter((entry) => entry.isFile())
      .reduce((sum, entry) => sum + statSync(join(entry.parentPath, entry.name)).size, 0);
  } catch {
    // A file was moved away while it was being measured.
    return 0;
  }
}
