import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** Returns a path that isn't taken yet, such as "Mug (2).stl", so that no file of the owner's is overwritten. */
export function freeFile(dir: string, name: string, ext: string): string {
  for (let n = 1; n < 500; n++) {
    const path = join(dir, `${name}${n > 1 ? ` (${n})` : ''}${ext}`);
    if (!existsSync(path)) return path;
  }
  return join(dir, `${name} ${randomBytes(3).toString('hex')}${ext}`);
}
