import { lstatSync, readdirSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PATIENT, whileHeld } from '../src/base/back/copy_out.js';

export { existsSync } from 'node:fs';

const ROOT = join(import.meta.dirname, '..');

/** Returns the files under a folder of the project, as sorted paths from the project's root with forward slashes. */
export function globSync(folder: string, keep: (file: string) => boolean): string[] {
  return filesBelow(folder).filter(keep).sort();
}

/** Calls lstat for each entry, because in a OneDrive folder readdir reports ordinary files as links. */
function filesBelow(folder: string): string[] {
  return readdirSync(join(ROOT, folder)).flatMap((name) => {
    const path = `${folder}/${name}`;
    const about = lstatSync(join(ROOT, path));
    return about.isDirectory() ? filesBelow(path) : about.isFile() ? [path] : [];
  });
}

/**
 * Replaces the folder `to` with `from`. Retries, because Windows refuses to move a folder while an antivirus or
 * OneDrive reads a file in it, as they do with all new files.
 */
export async function putInPlace(from: string, to: string): Promise<void> {
  await whileHeld(() => rm(to, { recursive: true, force: true }), PATIENT);
  await whileHeld(() => rename(from, to), PATIENT);
}
