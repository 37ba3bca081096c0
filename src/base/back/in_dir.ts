import { existsSync, lstatSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve, sep } from 'node:path';

/** The real path when it lies inside the root, links followed; the root itself does not. */
export function inDir(root: string, path: unknown): string | null {
  if (typeof path !== 'string' || path === '') return null;
  const real = place(resolve(path));
  const base = place(resolve(root));
  if (real === null || base === null) return null;
  const inside = base.endsWith(sep) ? base : base + sep;
  return real.toLowerCase().startsWith(inside.toLowerCase()) ? real : null;
}

/**
 * Where a path really leads, also one that nobody has made yet. Null for a link that leads nowhere, because what
 * is written through it later could land anywhere, and for what is no path at all.
 */
function place(path: string): string | null {
  try {
    return realpathSync.native(path);
  } catch {
    const parent = dirname(path);
    if (parent === path) return path;
    if (isThere(path)) return followed(path);
    const above = place(parent);
    if (above === null) return null;
    const name = basename(path);
    // A folder that was copied from a Mac may spell its accents apart. Paths are written down with them joined.
    const found = [name, name.normalize('NFD')]
      .map((one) => join(above, one))
      .find((one) => one !== path && isThere(one));
    return found === undefined ? join(above, name) : place(found);
  }
}

/** Windows itself can't tell where a very long path leads, nor any on some virtual drives; Node looks at each folder. */
function followed(path: string): string | null {
  try {
    return realpathSync(path);
  } catch {
    return null;
  }
}

function isThere(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  } catch {
    return true;
  }
}

/** Where a model or its folder lies now: the system may move Documents while somebody is at work on it. */
export function whereNow(path: string, inModels: (path: string) => string | null): string {
  if (existsSync(path)) return path;
  try {
    return inModels(path) ?? path;
  } catch {
    // No Documents folder just now.
    return path;
  }
}

/** The path with links resolved; the absolute path when that isn't possible, mostly because nothing is there yet. */
export function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
