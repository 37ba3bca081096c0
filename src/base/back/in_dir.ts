import { existsSync, lstatSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve, sep } from 'node:path';

/**
 * Returns the path with its links resolved if it lies inside `root`, else null. `root` itself doesn't count as inside.
 */
export function inDir(root: string, path: unknown): string | null {
  if (typeof path !== 'string' || path === '') return null;
  const real = resolveLinks(resolve(path));
  const base = resolveLinks(resolve(root));
  if (real === null || base === null) return null;
  const inside = base.endsWith(sep) ? base : base + sep;
  return real.toLowerCase().startsWith(inside.toLowerCase()) ? real : null;
}

/**
 * Resolves the links in a path, also if nothing exists there yet. Returns null for an invalid path and for a link
 * without a target: a file written through such a link later could land anywhere.
 */
function resolveLinks(path: string): string | null {
  try {
    return realpathSync.native(path);
  } catch {
    const parent = dirname(path);
    if (parent === path) return path;
    if (isThere(path)) return resolveInNode(path);
    const above = resolveLinks(parent);
    if (above === null) return null;
    const name = basename(path);
    // A folder copied from a Mac may spell its accents as separate characters (NFD), while saved paths have them
    // combined.
    const found = [name, name.normalize('NFD')]
      .map((spelling) => join(above, spelling))
      .find((candidate) => candidate !== path && isThere(candidate));
    return found === undefined ? join(above, name) : resolveLinks(found);
  }
}

/**
 * The fallback for paths that Windows can't resolve: very long ones, and any path on some virtual drives. Node's own
 * `realpath` looks at each folder instead.
 */
function resolveInNode(path: string): string | null {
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

/** The current path of a model or its folder: the system may move Documents while the owner works on the model. */
export function whereNow(path: string, inModels: (path: string) => string | null): string {
  if (existsSync(path)) return path;
  try {
    return inModels(path) ?? path;
  } catch {
    // The Documents folder can't be found right now.
    return path;
  }
}

/**
 * Returns the path with its links resolved, or just the absolute path if that fails, mostly because nothing exists
 * there yet.
 */
export function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
