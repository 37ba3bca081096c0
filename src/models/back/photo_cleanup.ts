import { existsSync, lstatSync, realpathSync, rmSync } from 'node:fs';
import { dirname, isAbsolute, join, parse, resolve, sep } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { AS_THEY_ARE, type Paths } from '../../base/core/data_file.js';
import { isRecord } from '../../base/core/result.js';
import { forCompare, readIndex, writeIndex } from './photo_index.js';

const DAY = 24 * 60 * 60_000;
const AFTER_START = 3 * 60_000;

interface CleanUp {
  /** The Library photos folder. */
  dir: string;
  models: string;
  paths?: Paths;
  now?: number;
  minAge?: number;
  /** Throws if it can't tell. */
  exists?: (path: string) => boolean;
}

/**
 * Deletes the copies of photos that no saved model uses anymore. In doubt, a photo is kept: a drive may be offline,
 * the Models folder may have been moved, or more models may use the photo than the index can list. There is no
 * `await` in here, so that no photo can be picked and no model saved in the meantime.
 */
export function cleanUnused({
  dir,
  models,
  paths = AS_THEY_ARE,
  now = Date.now(),
  minAge = DAY,
  exists = existsSync,
}: CleanUp): {
  deleted: number;
  kept: number;
  skipped?: string;
} {
  const skip = (skipped: string) => ({ deleted: 0, kept: 0, skipped });
  /** Whether the path is known to exist or, if `toExist` is false, known not to exist. False in doubt. */
  const isKnown = (path: string, toExist: boolean) => {
    try {
      return exists(path) === toExist;
    } catch {
      return false;
    }
  };
  const index = paths.fromFile(readIndex(dir));
  if (index === 'damaged') return skip('index damaged');
  if (index === 'none') return skip('no index');
  if (!isAbsolute(models) || !isKnown(models, true)) return skip('models folder missing');
  const listed = Object.values(index.refs).flat().filter(isAbsolute);
  if (![...new Set(listed.map((path) => parse(path).root))].every((root) => isKnown(root, true)))
    return skip('drive offline');

  const inside = basesOf(models);
  const gone = (path: string) =>
    isAbsolute(path) &&
    inside.some((base) => forCompare(path).startsWith(base)) &&
    isKnown(dirname(path), true) &&
    isKnown(path, false);
  let changed = false;
  for (const [name, users] of Object.entries(index.refs)) {
    const remaining = users.filter((path) => !gone(path));
    changed ||= remaining.length < users.length;
    if (remaining.length > 0) index.refs[name] = remaining;
    else delete index.refs[name];
  }

  const count = { deleted: 0, kept: 0 };
  for (const [name, { created, picked }] of Object.entries(index.copies)) {
    const used = name in index.refs || index.full?.includes(name);
    const what =
      used || now - Math.max(created, picked) <= minAge ? 'kept' : remove(join(dir, name), now - minAge);
    if (what !== 'missing') count[what]++;
    if (what === 'kept') continue;
    delete index.copies[name];
    changed = true;
  }
  if (changed) writeIndex(dir, paths.toFile(index));
  return count;
}

function basesOf(models: string): string[] {
  let real = models;
  try {
    real = realpathSync.native(models);
  } catch {
    // Use the path as it is.
  }
  const ended = (path: string) => forCompare(resolve(path).replace(/[\\/]$/, '') + sep);
  return [...new Set([ended(models), ended(real)])];
}

function remove(path: string, oldest: number): 'deleted' | 'kept' | 'missing' {
  try {
    const about = lstatSync(path);
    if (!about.isFile() || about.mtimeMs >= oldest) return 'kept';
    rmSync(path);
    return 'deleted';
  } catch (error) {
    return isRecord(error) && error.code === 'ENOENT' ? 'missing' : 'kept';
  }
}

/** Cleans up once, a few minutes after Pelmora has started, when it is less busy. */
export function scheduleClean(parts: {
  dir: () => string;
  models: () => string;
  paths: Paths;
  log: Log;
  /** Returns why no photo may be deleted now, or false. */
  hold?: () => string | false;
  delayMs?: number;
}): NodeJS.Timeout {
  const { dir, models, paths, log, hold = () => false, delayMs = AFTER_START } = parts;
  return setTimeout(() => {
    try {
      const why = hold();
      if (why) return log('library photos', `clean skipped (${why})`);
      const { deleted, kept, skipped } = cleanUnused({ dir: dir(), models: models(), paths });
      const reason = skipped ? ` (${skipped})` : '';
      if (deleted > 0 || (skipped && skipped !== 'no index'))
        log('library photos', `removed ${deleted} unused, kept ${kept}${reason}`);
    } catch {
      log('library photos', 'clean failed');
    }
  }, delayMs).unref();
}
