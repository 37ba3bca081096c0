import { lstatSync, readdirSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PATIENT, whileHeld } from '../src/base/back/copy_out.js';

export { existsSync } from 'node:fs';

const ROOT = join(import.meta.dirname, '..');

/** Files under a folder of the project, as paths from its root with forward slashes, in a stable order. */
export function globSync(folder: string, keep: (file: string) => boolean): string[] {
  return filesBelow(folder).filter(keep).sort();
}

/** Asks each what it is: in a folder that OneDrive keeps, a listing takes files for links. */
function filesBelow(folder: string): string[] {
  return readdirSync(join(ROOT, folder)).flatMap((name) => {
    const path = `${folder}/${name}`;
    const about = lstatSync(join(ROOT, path));
    return about.isDirectory() ? filesBelow(path) : about.isFile() ? [path] : [];
  });
}

/** Windows moves no folder while an antivirus or OneDrive reads a file in it, as they do with all new ones. */
export async function putInPlace(from: string, to: string): Promise<void> {
  await whileHeld(() => rm(to, { recursive: true, force: true }), PATIENT);
  await whileHeld(() => rename(from, to), PATIENT);
}
