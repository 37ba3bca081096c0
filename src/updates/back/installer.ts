import { spawn } from 'node:child_process';
import { isMac } from '../../base/back/platform.js';
import type { DesktopHost } from '../../desktop/back/api.js';

/** Installs a checked update when the application quits. */
export interface Installer {
  take: (file: string) => Promise<void>;
  /** Quits, installs and starts the application again. */
  restart: () => void;
}

type Host = Pick<DesktopHost, 'quit' | 'onBeforeQuit' | 'takeMacUpdate'>;

export function openInstaller(host: Host): Installer {
  return isMac() ? macInstaller(host) : windowsInstaller(host);
}

function macInstaller(host: Host): Installer {
  let restart = () => {};
  return {
    async take(file) {
      restart = await host.takeMacUpdate(file);
    },
    restart: () => restart(),
  };
}

export function windowsInstaller(
  host: Pick<Host, 'quit' | 'onBeforeQuit'>,
  { onExit = (f: () => void) => void process.once('exit', f), run = runDetached } = {},
): Installer {
  let installer = '';
  let asked = false;
  let startAgain = false;
  host.onBeforeQuit(() => {
    // The owner may have kept the application open since: a later quit is only a quit.
    startAgain = asked;
    asked = false;
  });
  // Not earlier: the installer replaces files that the last save and the sync still need.
  onExit(() => {
    if (installer) run(installer, installArgs(startAgain));
  });
  return {
    async take(file) {
      installer = file;
    },
    restart() {
      asked = true;
      host.quit();
    },
  };
}

function installArgs(startAgain: boolean): string[] {
  return ['--updated', '/S', ...(startAgain ? ['--force-run'] : [])];
}

function runDetached(program: string, args: string[]): void {
  spawn(program, args, { detached: true, stdio: 'ignore' }).unref();
}
