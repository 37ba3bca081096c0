import { sysText } from '../../base/core/system_words.js';
import { existsSync, mkdirSync, readdirSync, statfsSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PATIENT, whileHeld } from '../../base/back/copy_out.js';
import { length } from '../../base/back/download.js';
import { isFile } from '../../base/back/is_file.js';
import { isRunning } from '../../base/back/is_running.js';
import { isMac, PLAT } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';
import type { EngineState } from '../core/channels.js';
import { NOT_SET_UP } from './run.js';
import { download } from './download.js';
import type { EngineBuild } from './mac_engine.js';
import { stopError, wasStopped } from '../../base/back/stopped.js';
import { unpackDmg, untarTo, unzipTo, WRONG_PACKAGE } from './unpack.js';

const NEEDED_BYTES = 1_600_000_000;
const NO_SPACE =
  'Setting up the 3D engine needs about 1.5 GB of free disk space. Free up some space and try again.';
const REPORT_EVERY_MS = 400;

export interface EngineSetup {
  installed: () => boolean;
  exePath: () => string;
  /**
   * Resolves with the program's path once the engine is installed. Concurrent callers share one installation, which is
   * canceled when all of them have aborted.
   */
  setup: (options?: { signal?: AbortSignal }) => Promise<string>;
  /** Makes the next `setup` install the engine again. */
  forget: () => Promise<void>;
  /** Deletes older engine versions, and what remains of installations that ended when Pelmora was closed. */
  tidy: () => Promise<void>;
  status: () => EngineState;
  /** Returns a function that removes the listener. */
  onProgress: (listener: (state: EngineState) => void) => () => void;
}

interface Options {
  /** Folder with one subfolder per engine version. */
  root: () => string;
  build: EngineBuild;
  freeSpace?: (folder: string) => number | null;
  /** Base wait before another download attempt, in ms. It grows with each failure. */
  retryMs?: number;
}

interface Run {
  done: Promise<string>;
  controller: AbortController;
  waiters: number;
}

export function engineSetup({ root, build, freeSpace = freeBytes, retryMs }: Options): EngineSetup {
  const { version, kind, size } = build;
  const versionFolder = () => join(root(), version);
  const exePath = () => join(versionFolder(), build.exe);
  const installed = () => isFile(exePath()) && existsSync(join(versionFolder(), '.ready'));
  const missing: EngineState = { state: 'missing', size: Math.round(size / 1e6) };
  const listeners = new Set<(state: EngineState) => void>();
  let lastState: EngineState = { state: 'idle' };
  let running: Run | null = null;

  function report(state: EngineState): void {
    lastState = state;
    for (const listener of listeners) {
      try {
        listener(state);
      } catch {
        // A failing listener must not stop the installation.
      }
    }
  }

  async function setup({ signal }: { signal?: AbortSignal } = {}): Promise<string> {
    if (installed()) return exePath();
    if (signal?.aborted) throw stopError();
    if (running?.controller.signal.aborted) {
      // The last run was canceled and is still cleaning up.
      await running.done.catch(() => {});
      return setup({ signal });
    }
    const run = (running ??= start());
    run.waiters++;
    return new Promise((resolve, reject) => {
      const onAbort = () => {
        reject(stopError());
        if (--run.waiters === 0) run.controller.abort();
      };
      signal?.addEventListener('abort', onAbort, { once: true });
      void run.done.then(resolve, reject).finally(() => signal?.removeEventListener('abort', onAbort));
    });
  }

  function start(): Run {
    const handle = new AbortController();
    const done = install(handle.signal)
      .catch((error: unknown) => {
        if (wasStopped(error)) {
          report(missing);
          throw error;
        }
        const failure = toPlainError(error, root());
        report({ state: 'error', error: failure.message });
        throw failure;
      })
      .finally(() => (running = null));
    done.catch(() => {});
    return { done, controller: handle, waiters: 0 };
  }

  async function install(signal: AbortSignal): Promise<string> {
    // Let `setup` continue first, because it sets `running`. Listeners of the first report may call `status`, which
    // needs that.
    await Promise.resolve();
    if (build.unsupported) throw new PlainError(build.unsupported);
    mkdirSync(root(), { recursive: true });
    await sweepUnpacked(root());
    const archive = join(root(), `engine-${version}.${kind}`);
    const part = `${archive}.part`;
    // NEEDED_BYTES includes the download, so count the part that is already here as free space.
    if ((freeSpace(root()) ?? Infinity) + length(part) < NEEDED_BYTES) throw new PlainError(NO_SPACE);

    report({ state: 'downloading', pct: 0 });
    const onCheck = () => report({ state: 'checking' });
    await download(build, part, { signal, onBytes: progressReporter(), onCheck, retryMs });
    if (signal.aborted) throw stopError();

    report({ state: 'unpacking' });
    const unpack = join(root(), `unpack-${process.pid}`);
    mkdirSync(unpack);
    if (kind === 'dmg') {
      await whileHeld(() => rename(part, archive), PATIENT);
      await unpackDmg(archive, unpack, build.folder, build.app!).finally(() => rm(archive, { force: true }));
    } else await (kind === 'zip' ? unzipTo : untarTo)(part, unpack);
    if (!existsSync(join(unpack, build.folder, build.exe))) throw new PlainError(WRONG_PACKAGE);

    await whileHeld(() => rm(versionFolder(), { recursive: true, force: true }), PATIENT);
    await whileHeld(() => rename(join(unpack, build.folder), versionFolder()), PATIENT);
    await writeFile(join(versionFolder(), '.ready'), version);
    await tidy();
    report({ state: 'ready' });
    return exePath();
  }

  /**
   * Deletes older versions and leftovers, but only once the engine is installed. Files that are locked now are deleted
   * at a later start.
   */
  async function tidy(): Promise<void> {
    if (!installed()) return;
    await sweepUnpacked(root()).catch(() => {});
    const old = readdirSync(root()).filter(
      (name) => /^(?:\d+\.\d+\.\d+|engine-\d.*)$/.test(name) && name !== version,
    );
    for (const name of old) await rm(join(root(), name), { recursive: true, force: true }).catch(() => {});
  }

  function progressReporter(): (present: number) => void {
    const began = Date.now();
    let reported = 0;
    return (present) => {
      if (Date.now() - reported < REPORT_EVERY_MS) return;
      reported = Date.now();
      const rate = present / Math.max(1, (reported - began) / 1000);
      report({
        state: 'downloading',
        pct: Math.min(99, Math.floor((present * 100) / size)),
        mb: Math.round(present / 1e6),
        total: Math.round(size / 1e6),
        eta: rate > 0 ? Math.round((size - present) / rate) : null,
      });
    };
  }

  return {
    installed,
    exePath,
    setup,
    forget: () => rm(join(versionFolder(), '.ready'), { force: true }),
    tidy,
    status() {
      if (installed()) return { state: 'ready' };
      if (running) return lastState;
      return build.unsupported ? { state: 'error', error: build.unsupported } : missing;
    },
    onProgress(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** Deletes folders of interrupted installations. Each holds more than a gigabyte. */
async function sweepUnpacked(root: string): Promise<void> {
  for (const name of readdirSync(root)) {
    const pid = /^unpack-(\d+)$/.exec(name)?.[1];
    if (pid && (Number(pid) === process.pid || !isRunning(Number(pid))))
      await rm(join(root, name), { recursive: true, force: true });
  }
}

function toPlainError(error: unknown, root: string): Error {
  const code = isRecord(error) ? error.code : undefined;
  if (typeof code !== 'string' || !/^E[A-Z]+$/.test(code))
    return error instanceof PlainError ? error : new PlainError(NOT_SET_UP, { cause: error });
  if (code === 'ENOSPC') return new PlainError(NO_SPACE, { cause: error });
  if (PLAT === 'linux')
    return new PlainError(
      `The system didn't let Pelmora set up the 3D engine in ${root}. Check that you may write there, then try again.`,
      { cause: error },
    );
  const blocked = isMac()
    ? "macOS didn't let Pelmora set up the 3D engine in its data folder. Restart your Mac, then try again."
    : sysText`Windows didn't let Pelmora set up the 3D engine in its data folder. Check your antivirus, then try again.`;
  return new PlainError(blocked, { cause: error });
}

function freeBytes(folder: string): number | null {
  try {
    const { bavail, bsize } = statfsSync(folder);
    return bavail * bsize;
  } catch {
    return null;
  }
}
