import { spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { PlainError } from '../../../base/core/plain_error.js';
import type { Readable, Writable } from 'node:stream';
import { Cdp } from './cdp.js';
import { findChromium } from './find.js';

/**
 * Starts Chromium without tabs, online services of the browser's maker, or network access, and with timers that never
 * slow down.
 */
const FLAGS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--disable-hang-monitor',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-extensions',
  '--disable-features=Translate,MediaRouter',
  '--host-resolver-rules=MAP * ~NOTFOUND',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--enable-unsafe-swiftshader',
  // Hides the bar that warns about the flags above.
  '--test-type',
];

export const hasDisplay = (): boolean => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

const END_LIMIT = 3000;

interface Browser {
  cdp: Cdp;
  /** Ends the browser, by force if it takes too long. Its pages aren't asked. */
  end: () => Promise<void>;
}

/** Starts Chromium with a profile folder. `first` is the address that its window opens. */
export function launch(
  profile: string,
  first: string,
  o: { headless: boolean; extra?: string[]; onEnd: () => void },
): Browser {
  const program = findChromium();
  if (!program) throw new PlainError('Pelmora needs Chromium or Google Chrome here, and found neither.');
  // A Chromium that was killed leaves these files behind, and they would keep this one from starting. The profile
  // folder is Pelmora's own, so no other browser needs them.
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(profile, name), { force: true });
  const args = [...FLAGS, `--user-data-dir=${profile}`, `--app=${first}`, ...(o.extra ?? [])];
  if (o.headless) args.push('--headless');
  // Chromium's sandbox refuses to run as root.
  if (process.getuid?.() === 0) args.push('--no-sandbox');
  // In a process group of its own. So Ctrl+C reaches only the back end, which then closes the page properly.
  const child = spawn(program, args, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: true,
  });
  child.on('error', o.onEnd);
  const ended = new Promise<void>((done) => child.once('exit', () => done()).once('error', () => done()));
  const cdp = new Cdp(child.stdio[4] as Readable, child.stdio[3] as Writable, o.onEnd);
  return {
    cdp,
    async end() {
      const late = setTimeout(() => child.kill('SIGKILL'), END_LIMIT);
      cdp.tell('Browser.close');
      await ended;
      clearTimeout(late);
    },
  };
}
