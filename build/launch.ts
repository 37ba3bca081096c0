import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { hasDisplay } from '../src/desktop/back/chromium/browser.js';
import { RESTART_CODE } from '../src/desktop/back/chromium/restart.js';
import { DIST, ROOT } from './build_app.js';
import { fetchEngineBeside } from './fetch_engine.js';
import { buildIfStale } from './fresh.js';
import { installChromium } from './install_chromium.js';

/** Windows and Macs run what owners run; elsewhere an installed Chromium does the same. */
const usesElectron = process.platform === 'win32' || process.platform === 'darwin';

/** Brings everything up to date, opens Pelmora and gives its exit code once it has ended. */
export async function launchPelmora(env: Record<string, string> = {}, args: string[] = []): Promise<number> {
  if (!usesElectron) await installChromium();
  await buildIfStale();
  if (!usesElectron && !hasDisplay())
    console.log('There is no display here: Pelmora runs without a visible window. End it with Ctrl+C.');
  // Under Node this import gives the path of the program, and fetches it the first time.
  const program = usesElectron
    ? ((await import('electron')) as unknown as { default: string }).default
    : process.execPath;
  const what = usesElectron ? ROOT : join(DIST, 'shell', 'back', 'main.js');

  // It goes on from what it has at the next start.
  const stopFetching = fetchEngineBeside();

  let given = args;
  for (;;) {
    const child = spawn(program, [what, ...given], { stdio: 'inherit', env: { ...process.env, ...env } });
    // This process stays until Pelmora has saved and ended.
    const pass = (signal: NodeJS.Signals) => void child.kill(signal);
    process.on('SIGINT', pass).on('SIGTERM', pass).on('SIGHUP', pass);
    const code = await new Promise<number>((done) => {
      child.on('error', () => done(1));
      child.on('exit', (c) => done(c ?? 1));
    });
    process.off('SIGINT', pass).off('SIGTERM', pass).off('SIGHUP', pass);
    if (code === RESTART_CODE) {
      // Who restarts waits for the window.
      given = args.filter((arg) => arg !== '--hidden');
      continue;
    }
    stopFetching();
    return code;
  }
}
