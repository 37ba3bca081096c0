import { spawn } from 'node:child_process';
import { isFile } from '../../base/back/is_file.js';
import { isMac } from '../../base/back/platform.js';
import type { DesktopHost } from '../../desktop/back/api.js';

/** Installs a checked update when the application quits. */
export interface Installer {
  take: (file: string) => Promise<void>;
  /** Quits, installs and starts the application again. */
  restart: () => void;
  /**
   * Called when Pelmora should start again after it quits. Returns true if the installer will start it, once the
   * files are replaced.
   */
  startsAgain: () => boolean;
}

/** Quits Pelmora. `then` runs once the owner can't cancel the quit anymore. Without it, Pelmora starts again. */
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
    // Only restart() makes the system start Pelmora. After any other quit, Pelmora has to start itself.
    startsAgain: () => false,
  };
}

export function windowsInstaller(
  quitFor: QuitFor,
  { onExit = (f: () => void) => void process.once('exit', f), run = runDetached } = {},
): Installer {
  let installer = '';
  let startAgain = false;
  // The installer may be gone: Pelmora can stay in the tray for weeks, and Windows clears its temporary folder.
  const isThere = () => installer !== '' && isFile(installer);
  // Start the installer only now, because it replaces files that the last save and the sync still need.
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
