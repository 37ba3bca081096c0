import { basename, dirname } from 'node:path';
import { realPath } from '../../base/back/in_dir.js';
import { PlainError } from '../../base/core/plain_error.js';

export const SANDBOX_EXEC = '/usr/bin/sandbox-exec';

interface SandboxFolders {
  profile: string;
  work: string;
  /** The folder for the engine's compiled scripts. */
  pyc?: string;
  tmp: string;
  userRes: string;
  appData: string;
  home: string;
}

export function sandboxCommand(
  engine: string,
  args: readonly string[],
  folders: SandboxFolders,
): { command: string; args: string[] } {
  const bundle = realPath(dirname(dirname(dirname(engine))));
  if (!/\.app$/i.test(bundle))
    throw new PlainError(
      "The 3D engine isn't where Pelmora put it. Open Settings → 3D Workshop to set it up again.",
    );
  const tmp = realPath(folders.tmp);
  const variables = {
    ENGINE: bundle,
    WORK: realPath(folders.work),
    PYC: realPath(folders.pyc || folders.tmp),
    TMP: tmp,
    // macOS keeps compiled shaders next to the user's temporary folder "T", so the sandbox has to open its parent.
    VARF: basename(tmp) === 'T' ? dirname(tmp) : tmp,
    BRES: realPath(folders.userRes),
    APPDATA: realPath(folders.appData),
    HOME: realPath(folders.home),
  };
  const settings = Object.entries(variables).flatMap(([name, path]) => ['-D', `${name}=${path}`]);
  return { command: SANDBOX_EXEC, args: ['-f', folders.profile, ...settings, engine, ...args] };
}
