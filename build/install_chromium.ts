import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium } from '../src/desktop/back/chromium/find.js';

/** Makes sure there is a Chromium, installing Debian's or Ubuntu's where that is possible. */
export function installChromium(): string {
  const found = findChromium();
  if (found) return found;
  const help =
    'Pelmora needs Chromium or Google Chrome here. Install one, or name it in PELMORA_CHROMIUM, and start again.';
  if (!existsSync('/usr/bin/apt-get')) throw new Error(help);
  console.log('Installing Chromium…');
  const sudo = process.getuid?.() === 0 ? [] : ['sudo'];
  const env = ['env', 'DEBIAN_FRONTEND=noninteractive'];
  for (const args of [
    ['update', '-qq'],
    ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-dejavu-core'],
  ]) {
    const [cmd, ...rest] = [...sudo, ...env, 'apt-get', ...args];
    spawnSync(cmd, rest, { stdio: ['inherit', 'ignore', 'inherit'] });
  }
  const now = findChromium();
  if (!now) throw new Error(help);
  return now;
}
