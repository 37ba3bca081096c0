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

const NEEDED = 1_600_000_000;
const NO_SPACE =
  'Setting up the 3D engine needs about 1.5 GB of free disk space. Free up some space and try again.';
const REPORT_EVERY = 400;

export interface EngineSetup {
  installed: () => boolean;
  exePath: () => string;
  /** The program's path once it is installed. One set-up serves all who wait; it ends when all have stopped. */
  setup: (options?: { signal?: AbortSignal }) => Promise<string>;
  /** The next set-up brings it anew. */
  forget: () => Promise<void>;
  /** Throws away what a set-up left that ended with Pelmora. */
  tidy: () => Promise<void>;
  status: () => EngineState;
  /** Answers how to stop listening. */
  onProgress: (listener: (state: EngineState) => void) => () => void;
}

interface Options {
  /** The folder that holds one folder per version. */
  root: () => string;
  build: EngineBuild;
  freeSpace?: (folder: string) => number | null;
  /** The base wait before another attempt. */
  retryMs?: number;
}

interface Run {
  done: Promise<string>;
  handle: AbortController;
  waiters: number;
}

export function engineSetup({ root, build, freeSpace = free, retryMs }: Options): EngineSetup {
  const { version, kind, size } = build;
  const home = () => join(root(), version);
  const exePath = () => join(home(), build.exe);
  const installed = () => isFile(exePath()) && existsSync(join(home(), '.ready'));
  const missing: EngineState = { state: 'missing', size: Math.round(size / 1e6) };
  const listeners = new Set<(state: EngineState) => void>();
  let last: EngineState = { state: 'idle' };
  let running: Run | null = null;

  function report(state: EngineState): void {
    last = state;
    for (const listener of listeners) {
      try {
        listener(state);
      } catch {
        // Who listens must not stop the set-up.
      }
    }
  }

  async function setup({ signal }: { signal?: AbortSignal } = {}): Promise<string> {
    if (installed()) return exePath();
    if (signal?.aborted) throw stopError();
    if (running?.handle.signal.aborted) {
      // Everybody left that one; it is still tidying up.
      await running.done.catch(() => {});
      return setup({ signal });
    }
    const run = (running ??= start());
    run.waiters++;
    return new Promise((resolve, reject) => {
      const leave = () => {
        reject(stopError());
        if (--run.waiters === 0) run.handle.abort();
      };
      signal?.addEventListener('abort', leave, { once: true });
      void run.done.then(resolve, reject).finally(() => signal?.removeEventListener('abort', leave));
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
        const failure = inWords(error, root());
        report({ state: 'error', error: failure.message });
        throw failure;
      })
      .finally(() => (running = null));
    done.catch(() => {});
    return { done, handle, waiters: 0 };
  }

  async function install(signal: AbortSignal): Promise<string> {
    // Whoever reads the first report must already see this run.
    await Promise.resolve();
    if (build.unsupported) throw new PlainError(build.unsupported);
    mkdirSync(root(), { recursive: true });
    await sweepUnpacked(root());
    const image = join(root(), `engine-${version}.${kind}`);
    const part = `${image}.part`;
    // What an earlier try has brought needs no more room.
    if ((freeSpace(root()) ?? Infinity) + length(part) < NEEDED) throw new PlainError(NO_SPACE);

    report({ state: 'downloading', pct: 0 });
    const onCheck = () => report({ state: 'checking' });
    await download(build, part, { signal, onBytes: progress(), onCheck, retryMs });
    if (signal.aborted) throw stopError();

    report({ state: 'unpacking' });
    const unpack = join(root(), `unpack-${process.pid}`);
    mkdirSync(unpack);
    if (kind === 'dmg') {
      await whileHeld(() => rename(part, image), PATIENT);
      await unpackDmg(image, unpack, build.folder, build.app!).finally(() => rm(image, { force: true }));
    } else await (kind === 'zip' ? unzipTo : untarTo)(part, unpack);
    if (!existsSync(join(unpack, build.folder, build.exe))) throw new PlainError(WRONG_PACKAGE);

    await whileHeld(() => rm(home(), { recursive: true, force: true }), PATIENT);
    await whileHeld(() => rename(join(unpack, build.folder), home()), PATIENT);
    await writeFile(join(home(), '.ready'), version);
    await tidy();
    report({ state: 'ready' });
    return exePath();
  }

  /** Once the engine is there, nothing else in its folder is of use. What can't be thrown away now goes another time. */
  async function tidy(): Promise<void> {
    if (!installed()) return;
    await sweepUnpacked(root()).catch(() => {});
    const old = readdirSync(root()).filter(
      (name) => /^(?:\d+\.\d+\.\d+|engine-\d.*)$/.test(name) && name !== version,
    );
    for (const name of old) await rm(join(root(), name), { recursive: true, force: true }).catch(() => {});
  }

  function progress(): (present: number) => void {
    const began = Date.now();
    let reported = 0;
    return (present) => {
      if (Date.now() - reported < REPORT_EVERY) return;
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
    forget: () => rm(join(home(), '.ready'), { force: true }),
    tidy,
    status() {
      if (installed()) return { state: 'ready' };
      if (running) return last;
      return build.unsupported ? { state: 'error', error: build.unsupported } : missing;
    },
    onProgress(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** A set-up that was cut off leaves over a gigabyte behind. */
async function sweepUnpacked(root: string): Promise<void> {
  for (const name of readdirSync(root)) {
    const pid = /^unpack-(\d+)$/.exec(name)?.[1];
    if (pid && (Number(pid) === process.pid || !isRunning(Number(pid))))
      await rm(join(root, name), { recursive: true, force: true });
  }
}

function inWords(error: unknown, root: string): Error {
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

function free(folder: string): number | null {
  try {
    const { bavail, bsize } = statfsSync(folder);
    return bavail * bsize;
  } catch {
    return null;
  }
}
