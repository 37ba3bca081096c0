import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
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
export function sweepWorkFolders(name: string): void {
  const ours = readdirSync(tmpdir()).filter(
    (one) => one.startsWith(name) && /^[a-z\d]{6}$/i.test(one.slice(name.length)),
  );
  for (const path of ours.map((one) => join(tmpdir(), one)))
    try {
      if (Date.now() - statSync(path).mtimeMs > LEFT_AFTER) rmSync(path, { recursive: true, force: true });
    } catch {
      // Another time.
    }
}
