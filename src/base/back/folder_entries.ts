import type { Stats } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

export interface FolderEntry {
  name: string;
  path: string;
  /** Null: it can't be told, or went meanwhile. */
  about: Stats | null;
}

/**
 * What lies in a folder. Each is asked what it is: Node's own listing takes whatever OneDrive keeps on Windows for links.
 */
export async function entriesIn(dir: string): Promise<FolderEntry[]> {
  const look = async (name: string) => {
    const path = join(dir, name);
    return { name, path, about: await lstat(path).catch(() => null) };
  };
  return Promise.all((await readdir(dir)).map(look));
}
