import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { isFile } from '../../base/back/is_file.js';
import { isMac, PLAT } from '../../base/back/platform.js';
import { readPlist } from '../../base/back/plist.js';

interface Places {
  platform?: string;
  env?: NodeJS.ProcessEnv;
  home?: string;
}

/** Returns the engine program that the owner chose, else a suitable one that is installed, else null. */
export function findEngine(preferred: unknown, places: Places = {}): string | null {
  if (typeof preferred === 'string' && isFile(preferred)) return preferred;
  const suits = (exe: string) => {
    const version = versionOfExe(exe, places.platform);
    return version >= 4002 && version <= 5999 && isFile(exe);
  };
  return candidates(places).find(suits) ?? null;
}

function candidates({ platform = PLAT, env = process.env, home = homedir() }: Places): string[] {
  if (platform === 'win32') {
    const { ProgramFiles: programs, 'ProgramFiles(x86)': programs32, LOCALAPPDATA: own } = env;
    const roots = [programs, programs32, own && join(own, 'Programs')].filter((root) => root !== undefined);
    return [
      ...roots.flatMap((root) =>
        versions(join(root, 'Blender Foundation')).map((d) => join(d, 'blender.exe')),
      ),
      ...[programs32, programs]
        .filter((root) => root !== undefined)
        .map((root) => join(root, 'Steam', 'steamapps', 'common', 'Blender', 'blender.exe')),
    ];
  }
  const inApplications = 'Applications/Blender.app/Contents/MacOS/Blender';
  return [
    '/usr/bin/blender',
    '/usr/local/bin/blender',
    `/${inApplications}`,
    ...(isMac(platform) ? [join(home, inApplications)] : fetched(env, home)),
  ];
}

/** The folder for the engine on Linux. While a download runs, it holds an incomplete engine. */
export function fetchedFolder(env = process.env, home = homedir()): string {
  return env.PELMORA_ENGINE ?? join(env.XDG_CACHE_HOME || join(home, '.cache'), 'engine');
}

function fetched(env: NodeJS.ProcessEnv, home: string): string[] {
  const folder = fetchedFolder(env, home);
  // `.ready` marks a complete engine. Debian's packages have it in `folder`, Blender's own build in its version folder.
  return versions(folder)
    .filter((d) => existsSync(join(folder, '.ready')) || existsSync(join(d, '.ready')))
    .map((d) => join(d, 'blender'));
}

/** The subfolders of `folder`, highest version first. */
function versions(folder: string): string[] {
  try {
    return readdirSync(folder)
      .toSorted((a, b) => versionOf(b) - versionOf(a))
      .map((name) => join(folder, name));
  } catch {
    return [];
  }
}

/**
 * Returns a version as a number that can be compared: "Blender 4.2" is 4002. Returns 0 for a name without a version.
 */
function versionOf(text: string): number {
  const [, major, minor] = /(\d+)\.(\d+)/.exec(text) ?? [];
  return major ? Number(major) * 1000 + Number(minor) : 0;
}

function versionOfExe(exe: string, platform?: string): number {
  const bundle = isMac(platform) && /^(.+\.app)[/\\]Contents[/\\]MacOS[/\\][^/\\]+$/i.exec(exe)?.[1];
  if (!bundle) return versionOf(basename(dirname(exe)));
  return versionOf(readPlist(join(bundle, 'Contents', 'Info.plist')).get('CFBundleShortVersionString') ?? '');
}
