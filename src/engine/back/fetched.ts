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

/** About what the packages weigh. */
const SIZE = 460e6;

/** The systems that build/fetch_engine.sh serves. Every other Linux gets the pinned build. */
export function usesDebianPackages(
  about = read('/etc/os-release'),
  processor: string = process.arch,
): boolean {
  return (
    PLAT === 'linux' &&
    processor === 'x64' &&
    /^ID=debian$/m.test(about) &&
    /^VERSION_ID="1[23]"$/m.test(about)
  );
}

/**
 * On Debian `npm start` fetches an engine from its packages beside the open office. This waits for it as the
 * set-up elsewhere does, and shows how far it is.
 */
export function fetchedEngine(folder = fetchedFolder(), find = () => findEngine('')): EngineSetup {
  const listeners = new Set<(state: EngineState) => void>();

  function status(): EngineState {
    if (find()) return { state: 'ready' };
    const [pid, step] = read(join(folder, '.fetching')).split(' ');
    if (!pid || !isRunning(Number(pid))) return { state: 'error', error: whyNot(folder) };
    if (step !== 'downloading') return { state: 'unpacking' };
    const present = weight(join(folder, '.work', 'cache', 'archives'));
    const pct = Math.min(99, Math.floor((present * 100) / SIZE));
    return { state: 'downloading', pct, mb: Math.round(present / 1e6), total: SIZE / 1e6, eta: null };
  }

  return {
    // What it finds is no pinned engine, but found like any other.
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

function whyNot(folder: string): string {
  // The script leaves its reason, unless it was ended or couldn't write at all.
  const reason =
    read(join(folder, '.failed')) ||
    `The 3D engine isn't being fetched. Check that you may write in ${folder} and that the disk has room.`;
  return `${reason} Then close Pelmora and start it again.`;
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8').trim();
  } catch {
    return '';
  }
}

function weight(folder: string): number {
  try {
    return readdirSync(folder, { withFileTypes: true, recursive: true })
      .filter((entry) => entry.isFile())
      .reduce((sum, entry) => sum + statSync(join(entry.parentPath, entry.name)).size, 0);
  } catch {
    // A package was put in its place at that moment.
    return 0;
  }
}
