import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The installed Chromium, or null. PELMORA_CHROMIUM names one that is not on the PATH. */
export function findChromium(): string | null {
  if (process.env.PELMORA_CHROMIUM) return process.env.PELMORA_CHROMIUM;
  for (const name of NAMES)
    for (const dir of (process.env.PATH ?? '').split(delimiter)) {
      const program = join(dir, name);
      try {
        accessSync(program, constants.X_OK);
        if (!isSnap(program)) return program;
      } catch {
        // Not in this folder.
      }
    }
  return null;
}

/** Ubuntu's own Chromium is a snap, which isn't allowed to read the data folder. */
function isSnap(program: string): boolean {
  const real = realpathSync(program);
  if (real.startsWith('/snap/') || real === '/usr/bin/snap') return true;
  return statSync(real).size < 10_000 && readFileSync(real, 'utf8').includes('/snap/bin/');
}
