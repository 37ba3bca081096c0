import type { Stats } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

export interface FolderEntry {
  name: string;
  path: string;
  /** Null if the entry can't be examined or was deleted meanwhile. */
  about: Stats | null;
}

/**
 * Lists a folder. Each entry is examined with `lstat`, because on Windows Node's own listing reports everything in
 * OneDrive as links.
 */
export async function entriesIn(dir: string): Promise<FolderEntry[]> {
  const look = async (name: string) => {
    const path = join(dir, name);
    return { name, path, about: await lstat(path).catch(() => null) };
  };
  return Promise.all((await readdir(dir)).map(look));
}
