import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { hasDisplay } from '../src/desktop/back/chromium/browser.js';
import { RESTART_CODE } from '../src/desktop/back/chromium/restart.js';
import { DIST, ROOT } from './build_app.js';
import { fetchEngineBeside } from './fetch_engine.js';
import { buildIfStale } from './fresh.js';
import { installChromium } from './install_chromium.js';

/** On Windows and Macs, developers run Pelmora in Electron, as owners do. On Linux, an installed Chromium shows it. */
const usesElectron = process.platform === 'win32' || process.platform === 'darwin';

/** Builds Pelmora if needed, opens it and returns its exit code when it has ended. */
export async function launchPelmora(env: Record<string, string> = {}, args: string[] = []): Promise<number> {
  if (!usesElectron) await installChromium();
  await buildIfStale();
  if (!usesElectron && !hasDisplay())
    console.log('There is no display here: Pelmora runs without a visible window. End it with Ctrl+C.');
  // In Node, importing "electron" gives the path of its program, and downloads it the first time.
  const program = usesElectron
    ? ((await import('electron')) as unknown as { default: string }).default
    : process.execPath;
  const app = usesElectron ? ROOT : join(DIST, 'shell', 'back', 'main.js');

  // If Pelmora is closed first, the download continues at the next start.
  const stopFetching = fetchEngineBeside();

  let currentArgs = args;
  for (;;) {
    const child = spawn(program, [app, ...currentArgs], {
      stdio: 'inherit',
      env: { ...process.env, ...env },
    });
    // Signals are passed on to Pelmora. This process then waits until Pelmora has saved its data and ended.
    const pass = (signal: NodeJS.Signals) => void child.kill(signal);
    process.on('SIGINT', pass).on('SIGTERM', pass).on('SIGHUP', pass);
    const code = await new Promise<number>((done) => {
      child.on('error', () => done(1));
      child.on('exit', (c) => done(c ?? 1));
    });
    process.off('SIGINT', pass).off('SIGTERM', pass).off('SIGHUP', pass);
    if (code === RESTART_CODE) {
      // After a restart the owner expects to see the window, even if the first start was hidden.
      currentArgs = args.filter((arg) => arg !== '--hidden');
      continue;
    }
    stopFetching();
    return code;
  }
}
