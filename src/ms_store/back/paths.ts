import { mkdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { replaceFile } from '../../base/back/whole_file.js';
import { fields } from '../../base/core/read.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { packageRoot, type PackageRoot } from './package_root.js';

/** The downloaded Pelmora uses the same folder name, so an office can be imported as it is. */
const DATA_NAME = 'Pelmora';
const REMEMBERED = 'store_package.json';

export interface StorePaths {
  /** This copy came from the Microsoft Store. */
  store: boolean;
  /** The data and temporary folders are inside the package's own folder. */
  moved: boolean;
  /** Where the downloaded Pelmora keeps its office. Null if that is unknown, or is this copy's own folder. */
  oldData: string | null;
  family: string | null;
}

type Host = Pick<DesktopHost, 'packaged' | 'path' | 'setPath'>;

/** Whether this copy came from the Microsoft Store. Electron sets `windowsStore` for every Store package. */
export function isStore(
  proc: { windowsStore?: boolean },
  packaged: boolean,
  env: NodeJS.ProcessEnv,
): boolean {
  return proc.windowsStore === true || (!packaged && env.PLM_TEST_STORE === '1');
}

/**
 * Moves the data folder of the Store build into the package's own folder. At the usual place, Windows gives the Store
 * build a private copy of the folder, which the 3D engine and the slicers can't see. Call this before anything reads
 * the data folder. Never throws.
 */
export function setupPaths(host: Host, log: Log, env = process.env): StorePaths {
  const usual = host.path('userData');
  if (!isStore(process, host.packaged, env))
    return { store: false, moved: false, oldData: usual, family: null };

  const oldData = host.packaged ? usual : env.PLM_TEST_STORE_OLD || null;
  try {
    const found = host.packaged ? rootOfPackage(usual, env) : { root: env.PLM_TEST_STORE_ROOT, family: null };
    if (found?.root) {
      const userData = join(found.root, DATA_NAME);
      const temp = join(found.root, 'Temp');
      mkdirSync(userData, { recursive: true });
      mkdirSync(temp, { recursive: true });
      host.setPath('userData', userData);
      host.setPath('temp', temp);
      // Programs that Pelmora starts get their temporary folder from these variables.
      env.TEMP = env.TMP = temp;
      const isSameFolder =
        oldData !== null && resolve(oldData).toLowerCase() === resolve(userData).toLowerCase();
      return { store: true, moved: true, oldData: isSameFolder ? null : oldData, family: found.family };
    }
  } catch (error) {
    log('store paths', error);
  }
  log("store: the package's own folder wasn't found; the data folder stays where Windows puts it");
  return { store: true, moved: false, oldData, family: null };
}

function rootOfPackage(dataFolder: string, env: NodeJS.ProcessEnv): PackageRoot | null {
  const file = join(dataFolder, REMEMBERED);
  const found = packageRoot({ execPath: process.execPath, env, remembered: rememberedIn(file) });
  if (found?.asked)
    try {
      replaceFile(file, JSON.stringify({ family: found.family }));
    } catch {
      // If this can't be saved, the next start asks Windows again.
    }
  return found;
}

function rememberedIn(file: string): unknown {
  try {
    return fields(JSON.parse(readFileSync(file, 'utf8'))).family;
  } catch {
    return undefined;
  }
}
