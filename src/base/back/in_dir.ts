import { realpathSync } from 'node:fs';
import { resolve, sep } from 'node:path';

/** The real path when it lies inside the root, links followed; the root itself does not. */
export function inDir(root: string, path: unknown): string | null {
  if (typeof path !== 'string' || path === '') return null;
  const real = realPath(path);
  const base = realPath(root);
  const inside = base.endsWith(sep) ? base : base + sep;
  return real.toLowerCase().startsWith(inside.toLowerCase()) ? real : null;
}

/** The path with links resolved; the absolute path when that isn't possible, mostly because nothing is there yet. */
export function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
