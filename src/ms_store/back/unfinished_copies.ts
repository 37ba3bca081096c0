import { readdirSync } from 'node:fs';
import { join } from 'node:path';

/** Returns the folders of copies that weren't finished because Pelmora was closed. */
export function unfinishedCopies(dir: string): string[] {
  try {
    return readdirSync(dir)
      .filter((name) => /^\.import-tmp-\d{1,16}$/.test(name))
      .map((name) => join(dir, name));
  } catch {
    return [];
  }
}
