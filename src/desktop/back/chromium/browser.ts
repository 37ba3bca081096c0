import { spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { PlainError } from '../../../base/core/plain_error.js';
import type { Readable, Writable } from 'node:stream';
import { Cdp } from './cdp.js';
import { findChromium } from './find.js';

/** No tabs, no services of the browser's maker, no network of its own, and timers that never slow down. */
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
  // No bar that warns of the flags above.
  '--test-type',
];

export const hasDisplay = (): boolean => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

const END_LIMIT = 3000;

interface Browser {
  cdp: Cdp;
  /** Ends it, by force when it takes long. Its pages are not asked. */
  end: () => Promise<void>;
}

/** Starts Chromium on a profile folder; `first` is the address of its window. */
export function launch(
  profile: string,
  first: string,
  o: { headless: boolean; extra?: string[]; onEnd: () => void },
): Browser {
  const program = findChromium();
  if (!program) throw new PlainError('Pelmora needs Chromium or Google Chrome here, and found neither.');
  // Left behind by one that was killed, they would keep this one from starting; the folder is ours alone.
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(profile, name), { force: true });
  const args = [...FLAGS, `--user-data-dir=${profile}`, `--app=${first}`, ...(o.extra ?? [])];
  if (o.headless) args.push('--headless');
  // Chromium's sandbox refuses to run as root.
  if (process.getuid?.() === 0) args.push('--no-sandbox');
  // In a process group of its own, so that Ctrl+C reaches only the back end, which then closes the page properly.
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
