import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { DIST, ROOT } from '../build_app.js';

/** Trays that the application shows by itself; the rest of build/ is for developers. */
const TRAYS = ['tray.png', 'trayTemplate.png', 'trayTemplate@2x.png'];
const LEFT_OUT = /^\.built$|\.map$/;

/**
 * The application's folder as it is packaged: what was built, and the packages that the back end loads. Some of them
 * are made for one processor, which isn't always this computer's.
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
