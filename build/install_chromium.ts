import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findChromium } from '../src/desktop/back/chromium/find.js';
import { apt, hasApt } from './apt.js';

const HELP =
  'Pelmora needs Chromium or Google Chrome here (not as a snap). Install one, or name it in PELMORA_CHROMIUM, and start again.';
const CHROME = 'https://dl.google.com/linux/direct/google-chrome-stable_current_amd64.deb';

/** Installs Chromium on Debian and Ubuntu if there is none. Ends the process if there is still none after that. */
export async function installChromium(): Promise<void> {
  if (findChromium()) return;
  if (hasApt()) {
    console.log('Installing Chromium…');
    apt('update', '-qq');
    if (runsOn('ubuntu')) await installChrome();
    // Debian has the browser's sandbox in a package of its own. It is needed where ordinary users may not create
    // sandboxes.
    else install('chromium', ...(runsOn('debian') ? ['chromium-sandbox'] : []));
  }
  if (findChromium()) return;
  console.error(HELP);
  process.exit(1);
}

function install(...packages: string[]): void {
  apt('install', '-y', '-qq', '--no-install-recommends', 'fonts-dejavu-core', ...packages);
}

function runsOn(system: 'debian' | 'ubuntu'): boolean {
  const about = existsSync('/etc/os-release') ? readFileSync('/etc/os-release', 'utf8') : '';
  return about.split('\n').includes(`ID=${system}`);
}

/** Installs Chrome's own package, because Ubuntu offers Chromium only as a snap. */
async function installChrome(): Promise<void> {
  if (process.arch !== 'x64') return;
  const folder = mkdtempSync(join(tmpdir(), 'pelmora-'));
  try {
    const answer = await fetch(CHROME);
    if (!answer.ok) return;
    const file = join(folder, 'chrome.deb');
    writeFileSync(file, Buffer.from(await answer.arrayBuffer()));
    install(file);
  } catch {
    // There is no connection. The caller finds no browser and prints what to do.
  } finally {
    rmSync(folder, { recursive: true });
  }
}
