import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import type { Parts } from '../../base/back/replace_together.js';
import { moveOver } from '../../base/back/whole_file.js';
import type { DataFile } from '../../base/core/data_file.js';
import { list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { UNSAVED_MODELS } from '../../editor/core/data.js';
import { replaceOffice } from '../../sync/back/api.js';
import { FILES, PHOTOS } from '../core/import_files.js';
import { unfinishedCopies } from './unfinished_copies.js';
import { MARK, READY, STAGE } from './import_offer.js';
import { unstage } from './stage.js';

const MOST_NOTES = 200;

export interface Applied {
  done: number;
  from: string;
  copied: string[];
  skipped: unknown[];
  /** All files that should have been replaced, if that failed. Otherwise empty. */
  failed: string[];
}

/**
 * Replaces this office with the staged one: all of its files, or none if one fails. The old files are kept in a
 * backup folder. Call this at the start, before anything has opened a file in the data folder.
 */
export function applyStaged(newDir: string, now: number, log: Log): Applied | null {
  for (const left of unfinishedCopies(newDir))
    try {
      rmSync(left, { recursive: true, force: true });
    } catch (error) {
      log('store import clean-up', left, error);
    }
  const staged = join(newDir, STAGE);
  const ready = readReady(staged);
  // If ready.json exists but can't be read, the next start tries again. If it doesn't exist, the staged folder is
  // what was left of an import that is done.
  if (ready === undefined && existsSync(join(staged, READY))) return null;
  const applied = isRecord(ready) ? putInPlace(staged, newDir, ready, now, log) : null;
  // Remove the staged office even if the import failed. Otherwise a later start would replace an office that the
  // owner has used since.
  try {
    unstage(newDir);
  } catch (error) {
    log('store import clean-up', error);
  }
  return applied;
}

function putInPlace(staged: string, newDir: string, ready: Fields, now: number, log: Log): Applied {
  const isStaged = (name: string) => existsSync(join(staged, name));
  const files = FILES.filter(({ name }) => isStaged(name));
  const folders = [PHOTOS.folder, UNSAVED_MODELS].filter(isStaged);
  const copied = [...files.map(({ name }) => name), ...folders];
  const skipped = list(ready.skipped).slice(0, MOST_NOTES);
  const mark: Applied = { done: now, from: text(ready.from), copied, skipped, failed: [] };
  try {
    // Folders come first, because the office needs them. They only add files, so nothing has to be undone if a later
    // step fails.
    for (const folder of folders) moveMissing(join(staged, folder), join(newDir, folder));
    const next = new Map(files.map((file) => [file, readFileSync(join(staged, file.name), 'utf8')]));
    const more = {
      ...partsToDelete(files),
      [MARK]: JSON.stringify(mark, null, 2),
      // Null deletes the file, so that the next start doesn't import the office again.
      [`${STAGE}/${READY}`]: null,
    };
    replaceOffice(newDir, next, 'installation', { more, now });
    return mark;
  } catch (error) {
    log('store import', error);
    return { ...mark, copied: [], failed: copied };
  }
}

/** Returns undefined if the file can't be read, and null if its content is damaged, as after a power cut. */
function readReady(staged: string): unknown {
  try {
    return JSON.parse(readFileSync(join(staged, READY), 'utf8')) as unknown;
  } catch (error) {
    return error instanceof SyntaxError ? null : undefined;
  }
}

/**
 * Some files only work together with the others of their group. If such a group is imported, this deletes its old
 * files that the import doesn't replace.
 */
function partsToDelete(files: readonly DataFile[]): Parts {
  const groups = new Set(files.flatMap(({ group }) => group ?? []));
  const old = FILES.filter((file) => file.group && groups.has(file.group) && !files.includes(file));
  return Object.fromEntries(old.map(({ name }) => [name, null]));
}

/**
 * Moves only what doesn't exist yet. Models made here need their photos, and an unsaved model may have been changed
 * since.
 */
function moveMissing(from: string, to: string): void {
  mkdirSync(to, { recursive: true });
  for (const name of readdirSync(from))
    if (!existsSync(join(to, name))) moveOver(join(from, name), join(to, name));
}
