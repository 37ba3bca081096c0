import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { buildApp, BUILT_STAMP, ROOT } from './build_app.js';

/**
 * Builds the application if any source is newer than the last build. Folders count too: their modification time
 * changes when a file is removed.
 */
export async function buildIfStale(): Promise<void> {
  const built = time(BUILT_STAMP);
  const stale = ['src', 'build', 'package-lock.json'].some((p) => newer(join(ROOT, p), built));
  if (stale) await buildApp();
}

function newer(path: string, than: number): boolean {
  if (time(path) > than) return true;
  if (!statSync(path).isDirectory()) return false;
  return readdirSync(path, { recursive: true }).some((f) => time(join(path, f.toString())) > than);
}

function time(path: string): number {
  try {
    return statSync(path).mtimeMs;
  } catch {
    return 0;
  }
}
