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

/** Where an engine that works on something foreign may write and read; all else of the owner's is closed to it. */
export interface Room {
  /** The job's own folder, which is there already. */
  dir: string;
  /** Files and folders beside it that it only reads. */
  reads?: string[];
}

export interface EnginePlace {
  /** Checks our own scripts and says how the engine is started with them; throws a sentence for the owner. */
  launch: (exe: string, room?: Room & { temp: string }) => Launch;
  /** The next start first compiles the scripts, which may take a minute. */
  pycCold: () => boolean;
}

interface Options {
  /** The data folder, or null while there is none. */
  data?: () => string | null;
  documents?: () => string;
  /** An installed build: our scripts are checked, and steps written by an AI run on the pinned engine only. */
  packaged?: boolean;
  /** The pinned engine's program when it is installed. */
  pinned?: () => string | null;
  platform?: string;
  env?: NodeJS.ProcessEnv;
  check?: () => true;
}

const PYTHON = /python(?:\d(?:\.\d+)?)?(?:\.exe)?$/i;

/** What every engine process is started with, wherever the program comes from. */
export function enginePlace({
  data = () => null,
  documents = tmpdir,
  packaged = false,
  pinned = () => null,
  platform = PLAT,
  env: outer = process.env,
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
      if (packaged || outer.PLM_TEST_MANIFEST === '1') check();
      const python = PYTHON.test(exe);
      const args = python
        ? [bridgePath()]
        : ['-b', '--factory-startup', '--python-exit-code', '1', '--python', bridgePath()];
      const env = programEnv(outer);
      const pyc = pycDir();
      if (pyc) env.PLM_PYC_DIR = pyc;
      const isPinned = samePath(exe, pinned());
      if (isPinned) env.PLM_PINNED = '1';
      else if (!packaged && outer.PLM_STEPS_ANY_ENGINE !== '0') env.PLM_STEPS_ANY_ENGINE = '1';
      if (room) env.TMPDIR = env.TEMP = env.TMP = room.temp;
      if (isMac(platform)) return macStart(exe, args, env, isPinned && !python, pyc, room?.dir);
      if (room || platform === 'linux') env.PLM_FILES = JSON.stringify(filesFor(pyc, room));
      return { command: exe, args, env };
    },
  };

  /** What contain_files.py leaves open. Without a room an engine goes from model to model, as an editor's does. */
  function filesFor(pyc: string | null, room?: Room & { temp: string }) {
    const cache = pyc ? [pyc] : [];
    // The scripts that the next engine runs are no place for an engine with something foreign in it.
    if (room) return { write: [room.dir, room.temp], read: [engineRoot, ...cache, ...(room.reads ?? [])] };
    const work = join(documents(), 'Pelmora');
    make(work);
    // Either folder may be a link to another disk.
    return { write: [work, join(work, 'Models'), tmpdir(), ...cache], read: [engineRoot] };
  }

  /** Nothing may be written inside the engine's bundle, whose signature must stay whole. */
  function macStart(
    exe: string,
    args: string[],
    env: NodeJS.ProcessEnv,
    shutIn: boolean,
    pyc: string | null,
    work = join(documents(), 'Pelmora'),
  ): Launch {
    if (pyc) env.PYTHONPYCACHEPREFIX = pyc;
    else env.PYTHONDONTWRITEBYTECODE = '1';
    const appData = data() ?? tmpdir();
    const userRes = join(appData, 'engine-user');
    make(userRes);
    env.BLENDER_USER_RESOURCES = userRes;
    if (!shutIn) return { command: exe, args, env };

    const profile = join(engineRoot, 'agent_engine.sb');
    if (!isFile(profile)) throw new PlainError(BROKEN);
    make(work);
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

function make(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true });
  } catch {
    // The engine itself says what it can't write.
  }
}
