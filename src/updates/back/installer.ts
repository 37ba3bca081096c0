import { spawn } from 'node:child_process';
import { isFile } from '../../base/back/is_file.js';
import { isMac } from '../../base/back/platform.js';
import type { DesktopHost } from '../../desktop/back/api.js';

/** Installs a checked update when the application quits. */
export interface Installer {
  take: (file: string) => Promise<void>;
  /** Quits, installs and starts the application again. */
  restart: () => void;
  /** Pelmora is to start again after this quit. True: the installer sees to it, once it has replaced the files. */
  startsAgain: () => boolean;
}

/** Quits, and does something once nothing can keep Pelmora open any more: as a rule it starts again. */
type QuitFor = (then?: () => void) => void;
type Host = Pick<DesktopHost, 'takeMacUpdate'>;

export function openInstaller(host: Host, quitFor: QuitFor): Installer {
  return isMac() ? macInstaller(host) : windowsInstaller(quitFor);
}

function macInstaller(host: Host): Installer {
  let restart = () => {};
  return {
    async take(file) {
      restart = await host.takeMacUpdate(file);
    },
    restart: () => restart(),
    // The system installs when it opens Pelmora.
    startsAgain: () => false,
  };
}

export function windowsInstaller(
  quitFor: QuitFor,
  { onExit = (f: () => void) => void process.once('exit', f), run = runDetached } = {},
): Installer {
  let installer = '';
  let startAgain = false;
  // Windows clears its temporary folder, and Pelmora may stay in the tray for weeks.
  const isThere = () => installer !== '' && isFile(installer);
  // Not earlier: the installer replaces files that the last save and the sync still need.
  onExit(() => {
    if (isThere()) run(installer, installArgs(startAgain));
  });
  return {
    async take(file) {
      installer = file;
    },
    restart: () => quitFor(isThere() ? () => (startAgain = true) : undefined),
    startsAgain: () => (startAgain = isThere()),
  };
}

function installArgs(startAgain: boolean): string[] {
  return ['--updated', '/S', ...(startAgain ? ['--force-run'] : [])];
}

function runDetached(program: string, args: string[]): void {
  spawn(program, args, { detached: true, stdio: 'ignore' }).unref();
}
