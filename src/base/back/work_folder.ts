import { mkdtempSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const LEFT_AFTER = 6 * 3_600_000;

/** A folder for one job's files in progress; `name` begins its name, such as "plm-motion-". */
export function workFolder(name: string): string {
  return mkdtempSync(join(tmpdir(), name));
}

/** An engine that was stopped may hold its files a moment longer. */
export async function dropWorkFolder(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 8, retryDelay: 500 }).catch(() => {});
}

/** Removes what was left behind when the application was closed during a job. */
export async function sweepWorkFolders(name: string): Promise<void> {
  await sweep(tmpdir(), new RegExp(`^${name}[a-z\\d]{6}$`, 'i'), LEFT_AFTER);
}

/** Removes what bears such a name and is older than this many milliseconds. Never fails. */
export async function sweep(dir: string, mine: RegExp, age: number): Promise<void> {
  const names = await readdir(dir).catch(() => []);
  for (const path of names.filter((name) => mine.test(name)).map((name) => join(dir, name))) {
    try {
      if (Date.now() - (await stat(path)).mtimeMs > age) await rm(path, { recursive: true, force: true });
    } catch {
      // Somebody holds it: the next start tries again.
    }
  }
}
