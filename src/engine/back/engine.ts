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

/** What contain.py says of each wall that it couldn't put up. */
const NO_LIMIT = /The engine runs without a limit.*/g;

interface Engine {
  /** The program to use now: the pinned engine, else a suitable one that is installed. */
  engineExe: () => string | null;
  /** The same, set up first when there is none. A stopped wait fails with `stopped` true. */
  ensure: (onStatus?: (state: EngineState) => void, signal?: AbortSignal) => Promise<string>;
  /** The pinned engine, for steps that an AI wrote: they run on no other in an installed build. */
  ensurePinned: (onStatus?: (state: EngineState) => void, signal?: AbortSignal) => Promise<string>;
  /** The pinned engine anew, in place of one that doesn't start. */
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
  /** The program an owner may have set by hand. */
  preferred: () => unknown;
}

/** Chooses the engine and makes every Bridge start it in the right way. */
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
    const leave = onStatus && pinned.onProgress(onStatus);
    try {
      return await pinned.setup({ signal });
    } finally {
      leave?.();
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

/** The 3D builds tell how many of them are under way. */
export function countBuilds(count: () => number): void {
  runningBuilds = count;
}

function opened(): Engine {
  if (!engine) throw new PlainError(NOT_SET_UP);
  return engine;
}
/** The engine's program, set up first when there is none. */
export const ensureEngine: Engine['ensure'] = async (...args) => opened().ensure(...args);
/** There is an engine to use now. */
export const engineReady = (): boolean => Boolean(engine?.engineExe());
/** The one that steps written by an AI may run on. */
export const ensurePinned: Engine['ensurePinned'] = async (...args) => opened().ensurePinned(...args);

export function register(ctx: ModuleContext): void {
  const mine = (engine = openEngine({
    data: () => ctx.DATA(),
    documents: () => ctx.app.path('documents'),
    packaged: ctx.app.packaged,
    preferred: () => ctx.prefs().blenderPath,
  }));
  void sweepWorkFolders(ENGINE_TEMP);
  void mine.tidy();
  ctx.onPageReset(killSpare);
  ctx.app.onWillQuit(killSpare);
  mine.onProgress((state) => ctx.toWin(ENGINE.onEngine, state));
  Bridge.plate = () => ownPrinter().bed;
  Bridge.photoDir = () => ctx.file('Library photos');
  Bridge.onTrouble = (what, words) => ctx.log(`The 3D engine ${what}:`, words);
  const logged = new Set<string>();
  Bridge.onStderr = (text) => {
    if (text.includes('Traceback (most recent call last)')) reportEngine(text);
    // Every engine says it anew, and would crowd all else out of the log.
    for (const line of text.match(NO_LIMIT) ?? []) {
      if (!logged.has(line)) ctx.log(line);
      logged.add(line);
    }
  };

  answerPage(ctx, ENGINE, {
    status: () => ({
      found: mine.engineExe() !== null,
      engine: mine.state(),
      tripo: ctx.keyFor('tripo') !== '',
      running: runningBuilds(),
      dir: modelsShown(ctx),
      cold: mine.pycCold(),
    }),
    async engineSetup() {
      try {
        await (mine.state().state === 'failing' ? mine.renew() : mine.ensure());
        return { ok: true };
      } catch (error) {
        const sentence = userErr(ctx.log, 'engine setup', error, NOT_SET_UP, "the app's data folder");
        return { ok: false, stopped: wasStopped(error), error: sentence };
      }
    },
  });
}

/** Only shown: a Documents folder that is gone matters when a model is saved. */
function modelsShown(ctx: ModuleContext): string {
  try {
    return ctx.MODELS_DIR();
  } catch {
    return '';
  }
}
