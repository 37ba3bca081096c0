import { join } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { userErr } from '../../base/back/plain_errors.js';
import { PLAT } from '../../base/back/platform.js';
import { sweepWorkFolders } from '../../base/back/work_folder.js';
import { PlainError } from '../../base/core/plain_error.js';
import { engine as reportEngine } from '../../errreport/back/api.js';
import { ownPrinter } from '../../printer/back/api.js';
import { ENGINE, type EngineState } from '../core/channels.js';
import { Bridge, ENGINE_TEMP } from './bridge.js';
import { pinnedBuild } from './builds.js';
import { fetchedEngine, usesDebianPackages } from './fetched.js';
import { fetchedFolder, findEngine } from './find.js';
import { enginePlace } from './place.js';
import { NOT_SET_UP } from './run.js';
import { engineSetup, type EngineSetup } from './setup.js';
import { wasStopped } from '../../base/back/stopped.js';
import { killSpare } from './spare.js';

/** The line that contain.py prints for each restriction that it couldn't apply to the engine. */
const NO_LIMIT = /The engine runs without a limit.*/g;

interface Engine {
  /**
   * Path of the engine to use now, or null if there is none. This is the pinned engine, which is the Blender version
   * that Pelmora installs itself, or else another suitable Blender on this computer.
   */
  engineExe: () => string | null;
  /**
   * Like `engineExe`, but installs the pinned engine if there is none. Throws an error with `stopped: true` if `signal`
   * aborts.
   */
  ensure: (onStatus?: (state: EngineState) => void, signal?: AbortSignal) => Promise<string>;
  /**
   * Like `ensure`, but for modeling steps that an AI wrote. An installed build of Pelmora runs those only on the
   * pinned engine.
   */
  ensurePinned: (onStatus?: (state: EngineState) => void, signal?: AbortSignal) => Promise<string>;
  /** Installs the pinned engine again. Used if the installed copy doesn't start. */
  renew: () => Promise<string>;
  state: () => EngineState;
  onProgress: EngineSetup['onProgress'];
  tidy: EngineSetup['tidy'];
  pycCold: () => boolean;
}

interface Options {
  data: () => string;
  documents: () => string;
  packaged: boolean;
  /** Path of the engine program that the owner has chosen in the settings file, if any. */
  preferred: () => unknown;
}

/** Chooses the engine and decides how every Bridge starts it. */
function openEngine({ data, documents, packaged, preferred }: Options): Engine {
  const testUrl = packaged ? undefined : process.env.PLM_TEST_ENGINE_URL;
  // On Linux the office, the demo and the tests share one engine.
  const root = () => (PLAT === 'linux' ? fetchedFolder() : join(data(), 'engine'));
  const pinned =
    usesDebianPackages() && !testUrl ? fetchedEngine() : engineSetup({ root, build: pinnedBuild(testUrl) });
  const place = enginePlace({
    data,
    documents,
    packaged,
    pinned: () => (pinned.installed() ? pinned.exePath() : null),
  });
  Bridge.place = place;

  const engineExe = () => (pinned.installed() ? pinned.exePath() : findEngine(preferred()));
  async function setUp(onStatus?: (state: EngineState) => void, signal?: AbortSignal): Promise<string> {
    const stopListening = onStatus && pinned.onProgress(onStatus);
    try {
      return await pinned.setup({ signal });
    } finally {
      stopListening?.();
    }
  }
  return {
    engineExe,
    ensure: async (onStatus, signal) => engineExe() ?? setUp(onStatus, signal),
    ensurePinned: async (onStatus, signal) => (packaged ? null : engineExe()) ?? setUp(onStatus, signal),
    async renew() {
      await pinned.forget();
      Bridge.failing = '';
      return setUp();
    },
    state() {
      const exe = engineExe();
      return exe ? { state: exe === Bridge.failing ? 'failing' : 'ready' } : pinned.status();
    },
    onProgress: pinned.onProgress,
    tidy: pinned.tidy,
    pycCold: place.pycCold,
  };
}

let engine: Engine | null = null;
let runningBuilds = () => 0;

/** Sets the callback that counts the running 3D builds. */
export function countBuilds(count: () => number): void {
  runningBuilds = count;
}

function requireEngine(): Engine {
  if (!engine) throw new PlainError(NOT_SET_UP);
  return engine;
}
/** Returns the path of the engine. Installs it first if there is none. */
export const ensureEngine: Engine['ensure'] = async (...args) => requireEngine().ensure(...args);
/** True if an engine can be used without installing one. */
export const engineReady = (): boolean => Boolean(engine?.engineExe());
/** Returns the path of the engine on which steps written by an AI may run. Installs it first if there is none. */
export const ensurePinned: Engine['ensurePinned'] = async (...args) => requireEngine().ensurePinned(...args);

export function register(ctx: ModuleContext): void {
  const opened = (engine = openEngine({
    data: () => ctx.DATA(),
    documents: () => ctx.app.path('documents'),
    packaged: ctx.app.packaged,
    preferred: () => ctx.prefs().blenderPath,
  }));
  void sweepWorkFolders(ENGINE_TEMP);
  void opened.tidy();
  ctx.onPageReset(killSpare);
  ctx.app.onWillQuit(killSpare);
  opened.onProgress((state) => ctx.toWin(ENGINE.onEngine, state));
  Bridge.plate = () => ownPrinter().bed;
  Bridge.photoDir = () => ctx.file('Library photos');
  Bridge.onTrouble = (event, details) => ctx.log(`The 3D engine ${event}:`, details);
  const logged = new Set<string>();
  Bridge.onStderr = (text) => {
    if (text.includes('Traceback (most recent call last)')) reportEngine(text);
    // Every engine prints these lines at its start. Log each line only once, or the log would hold little else.
    for (const line of text.match(NO_LIMIT) ?? []) {
      if (!logged.has(line)) ctx.log(line);
      logged.add(line);
    }
  };

  answerPage(ctx, ENGINE, {
    status: () => ({
      found: opened.engineExe() !== null,
      engine: opened.state(),
      tripo: ctx.keyFor('tripo') !== '',
      running: runningBuilds(),
      dir: modelsShown(ctx),
      cold: opened.pycCold(),
    }),
    async engineSetup() {
      try {
        await (opened.state().state === 'failing' ? opened.renew() : opened.ensure());
        return { ok: true };
      } catch (error) {
        const sentence = userErr(ctx.log, 'engine setup', error, NOT_SET_UP, "the app's data folder");
        return { ok: false, stopped: wasStopped(error), error: sentence };
      }
    },
  });
}

/**
 * Returns the path of the Models folder to show it, or '' if Documents is missing. The owner is told about that when a
 * model is saved.
 */
function modelsShown(ctx: ModuleContext): string {
  try {
    return ctx.MODELS_DIR();
  } catch {
    return '';
  }
}
