import { join } from 'node:path';
import { PLAT } from '../../base/back/platform.js';
import type { EngineState } from '../core/channels.js';
import { Bridge } from './bridge.js';
import { pinnedBuild } from './builds.js';
import { fetchedEngine } from './fetched.js';
import { findEngine } from './find.js';
import { enginePlace } from './place.js';
import { engineSetup, type EngineSetup } from './setup.js';

export interface Engine {
  /** The program to use now: the pinned engine, else a suitable one that is installed. */
  exe: () => string | null;
  /** The same, set up first when there is none. A stopped wait fails with `stopped` true. */
  ensure: (onStatus?: (state: EngineState) => void, signal?: AbortSignal) => Promise<string>;
  /** The pinned engine, for steps that an AI wrote: they run on no other in an installed build. */
  ensurePinned: (onStatus?: (state: EngineState) => void, signal?: AbortSignal) => Promise<string>;
  state: () => EngineState;
  onProgress: EngineSetup['onProgress'];
  cold: () => boolean;
}

interface Options {
  data: () => string;
  documents: () => string;
  packaged: boolean;
  /** The program an owner may have set by hand. */
  preferred: () => unknown;
}

/** Chooses the engine and makes every Bridge start it in the right way. */
export function openEngine({ data, documents, packaged, preferred }: Options): Engine {
  const testUrl = packaged ? undefined : process.env.PLM_TEST_ENGINE_URL;
  const fetched = PLAT === 'linux' && !testUrl;
  const pinned = fetched
    ? fetchedEngine()
    : engineSetup({ root: () => join(data(), 'engine'), build: pinnedBuild(testUrl) });
  const place = enginePlace({
    data,
    documents,
    packaged,
    pinned: () => (pinned.installed() ? pinned.exePath() : null),
  });
  Bridge.place = place;

  const exe = () => (pinned.installed() ? pinned.exePath() : findEngine(preferred()));
  async function setUp(onStatus?: (state: EngineState) => void, signal?: AbortSignal): Promise<string> {
    const leave = onStatus && pinned.onProgress(onStatus);
    try {
      return await pinned.setup({ signal });
    } finally {
      leave?.();
    }
  }
  return {
    exe,
    ensure: async (onStatus, signal) => exe() ?? setUp(onStatus, signal),
    ensurePinned: async (onStatus, signal) => (packaged ? null : exe()) ?? setUp(onStatus, signal),
    state: () => (exe() ? { state: 'ready' } : pinned.status()),
    onProgress: pinned.onProgress,
    cold: place.cold,
  };
}

/** What a job shows while it waits for the engine. */
export function engineText({ state, pct = 0 }: EngineState): string {
  if (state === 'downloading') return `Setting up the 3D engine (one time): ${pct}%`;
  if (state === 'checking') return 'Setting up the 3D engine: checking the download';
  if (state === 'unpacking') return 'Setting up the 3D engine: almost ready';
  return 'Setting up the 3D engine';
}
