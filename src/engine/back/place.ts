import { mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { isFile } from '../../base/back/is_file.js';
import { isMac, PLAT } from '../../base/back/platform.js';
import { programEnv } from '../../base/back/program_env.js';
import { PlainError } from '../../base/core/plain_error.js';
import {
  BROKEN,
  bridgePath,
  compiledFolder,
  engineFilesOk,
  engineRoot,
  isEmptyFolder,
} from './engine_files.js';
import { sandboxCommand } from './mac_sandbox.js';

export interface Launch {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

/**
 * The folders that an engine may use while it works on something foreign, such as a stranger's file or an AI's code.
 * All other files of the owner are closed to it.
 */
export interface Room {
  /** The job's own folder. The engine may write here. It must exist before the engine starts. */
  dir: string;
  /** Other files and folders, which the engine may only read. */
  reads?: string[];
}

export interface EnginePlace {
  /** Returns how to start the engine with our scripts. Throws an error for the owner if the scripts were changed. */
  launch: (exe: string, room?: Room & { temp: string }) => Launch;
  /** True if the next start has to compile the scripts first, which may take a minute. */
  pycCold: () => boolean;
}

interface Options {
  /** Returns the folder for Pelmora's data, or null while there is none. */
  data?: () => string | null;
  documents?: () => string;
  /**
   * True in an installed build of Pelmora. Our scripts are then checked before each start, and modeling steps that an
   * AI wrote run only on the pinned engine.
   */
  packaged?: boolean;
  /**
   * Returns the path of the pinned engine, which is the one that Pelmora installs itself, or null if it isn't
   * installed.
   */
  pinned?: () => string | null;
  platform?: string;
  env?: NodeJS.ProcessEnv;
  check?: () => true;
}

const PYTHON = /python(?:\d(?:\.\d+)?)?(?:\.exe)?$/i;

/** Decides the command, arguments and environment that every engine is started with. */
export function enginePlace({
  data = () => null,
  documents = tmpdir,
  packaged = false,
  pinned = () => null,
  platform = PLAT,
  env: ownEnv = process.env,
  check = engineFilesOk,
}: Options = {}): EnginePlace {
  let compiled: string | null | undefined;
  const pycDir = () => {
    if (compiled === undefined) {
      const folder = data();
      compiled = folder === null ? null : compiledFolder(folder);
    }
    return compiled;
  };

  return {
    pycCold: () => isEmptyFolder(pycDir()),
    launch(exe, room) {
      if (packaged || ownEnv.PLM_TEST_MANIFEST === '1') check();
      const python = PYTHON.test(exe);
      const args = python
        ? [bridgePath()]
        : ['-b', '--factory-startup', '--python-exit-code', '1', '--python', bridgePath()];
      const env = programEnv(ownEnv);
      const pyc = pycDir();
      if (pyc) env.PLM_PYC_DIR = pyc;
      const isPinned = samePath(exe, pinned());
      if (isPinned) env.PLM_PINNED = '1';
      else if (!packaged && ownEnv.PLM_STEPS_ANY_ENGINE !== '0') env.PLM_STEPS_ANY_ENGINE = '1';
      if (room) env.TMPDIR = env.TEMP = env.TMP = room.temp;
      if (isMac(platform)) return macStart(exe, args, env, isPinned && !python, pyc, room?.dir);
      if (room || platform === 'linux') env.PLM_FILES = JSON.stringify(filesFor(pyc, room));
      return { command: exe, args, env };
    },
  };

  /**
   * Returns the folders that contain_files.py leaves open to the engine. An engine without a room may open any of the
   * owner's models, as the editor does, so all of Documents/Pelmora is open to it.
   */
  function filesFor(pyc: string | null, room?: Room & { temp: string }) {
    const cache = pyc ? [pyc] : [];
    // The engine may only read the cache of compiled scripts. Otherwise, a foreign model could change the scripts that
    // the next engine runs.
    if (room) return { write: [room.dir, room.temp], read: [engineRoot, ...cache, ...(room.reads ?? [])] };
    const work = join(documents(), 'Pelmora');
    makeFolder(work);
    // `Models` is listed as well, because it may be a link to another disk.
    return { write: [work, join(work, 'Models'), tmpdir(), ...cache], read: [engineRoot] };
  }

  /** The engine must not write caches or settings into its own app bundle: that would break the bundle's signature. */
  function macStart(
    exe: string,
    args: string[],
    env: NodeJS.ProcessEnv,
    sandboxed: boolean,
    pyc: string | null,
    work = join(documents(), 'Pelmora'),
  ): Launch {
    if (pyc) env.PYTHONPYCACHEPREFIX = pyc;
    else env.PYTHONDONTWRITEBYTECODE = '1';
    const appData = data() ?? tmpdir();
    const userRes = join(appData, 'engine-user');
    makeFolder(userRes);
    env.BLENDER_USER_RESOURCES = userRes;
    if (!sandboxed) return { command: exe, args, env };

    const profile = join(engineRoot, 'agent_engine.sb');
    if (!isFile(profile)) throw new PlainError(BROKEN);
    makeFolder(work);
    env.PLM_SANDBOXED = '1';
    const macDirs = {
      profile,
      work,
      pyc: pyc ?? undefined,
      tmp: tmpdir(),
      userRes,
      appData,
      home: homedir(),
    };
    return { ...sandboxCommand(exe, args, macDirs), env };
  }
}

function samePath(a: string, b: string | null): boolean {
  return b !== null && resolve(a).toLowerCase() === resolve(b).toLowerCase();
}

function makeFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true });
  } catch {
    // The engine will report that it can't write there.
  }
}
