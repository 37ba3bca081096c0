import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The installed Chromium, or null. PELMORA_CHROMIUM names one that is not on the PATH. */
export function findChromium(): string | null {
  if (process.env.PELMORA_CHROMIUM) return process.env.PELMORA_CHROMIUM;
  for (const name of NAMES)
    for (const dir of (process.env.PATH ?? '').split(delimiter)) {
      try {
        accessSync(join(dir, name), constants.X_OK);
        return join(dir, name);
      } catch {
        // not here
      }
    }
  return null;
}
