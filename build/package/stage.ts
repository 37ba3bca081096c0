import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { DIST, ROOT } from '../build_app.js';

/** Tray icons, the only files of build/ that the installed application needs. */
const TRAYS = ['tray.png', 'trayTemplate.png', 'trayTemplate@2x.png'];
const LEFT_OUT = /^\.built$|\.map$/;

/**
 * Creates the folder to package: the built files and the npm packages that the back end loads. Some of those contain
 * machine code, so they are installed for the target's system and processor rather than this computer's.
 */
export function stageApp(app: string, system: { os: NodeJS.Platform; cpu: string }): void {
  rmSync(app, { recursive: true, force: true });
  mkdirSync(join(app, 'build'), { recursive: true });
  cpSync(DIST, join(app, 'dist'), { recursive: true, filter: (file) => !LEFT_OUT.test(basename(file)) });
  for (const tray of TRAYS) cpSync(join(ROOT, 'build', tray), join(app, 'build', tray));
  for (const file of ['package.json', 'package-lock.json']) cpSync(join(ROOT, file), join(app, file));
  const quiet = ['--ignore-scripts', '--no-audit', '--no-fund', '--prefer-offline', '--loglevel=error'];
  const { status } = spawnSync(
    'npm',
    ['ci', '--omit=dev', `--os=${system.os}`, `--cpu=${system.cpu}`, ...quiet],
    { cwd: app, stdio: 'inherit', shell: process.platform === 'win32' },
  );
  if (status !== 0) throw new Error(`The packages for ${system.os} ${system.cpu} could not be installed.`);
}
