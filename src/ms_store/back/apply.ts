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
import { halfMade } from './half_made.js';
import { MARK, READY, STAGE } from './import_offer.js';
import { unstage } from './stage.js';

const MOST_NOTES = 200;

export interface Applied {
  done: number;
  from: string;
  copied: string[];
  skipped: unknown[];
  /** All that was to be put in place, or nothing. */
  failed: string[];
}

/**
 * Puts a staged office in place, all of it or nothing. To be called at the start, before anything has opened a file of
 * the data folder. What it replaces is kept beside it.
 */
export function applyStaged(newDir: string, now: number, log: Log): Applied | null {
  for (const left of halfMade(newDir))
    try {
      rmSync(left, { recursive: true, force: true });
    } catch (error) {
      log('store import clean-up', left, error);
    }
  const staged = join(newDir, STAGE);
  const ready = readyIn(staged);
  // One that can't be read now may be read later; without any, these are the remains of an office that is in place.
  if (ready === undefined && existsSync(join(staged, READY))) return null;
  const applied = isRecord(ready) ? putInPlace(staged, newDir, ready, now, log) : null;
  // Whoever goes on with the office that is here mustn't find another one at a later start.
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
    // They only come on top of what is there, and the office needs them.
    for (const folder of folders) moveAll(join(staged, folder), join(newDir, folder));
    const next = new Map(files.map((file) => [file, readFileSync(join(staged, file.name), 'utf8')]));
    const more = {
      ...without(files),
      [MARK]: JSON.stringify(mark, null, 2),
      // The next start mustn't put it in place again.
      [`${STAGE}/${READY}`]: null,
    };
    replaceOffice(newDir, next, 'installation', { more, now });
    return mark;
  } catch (error) {
    log('store import', error);
    return { ...mark, copied: [], failed: copied };
  }
}

/** Undefined: there is nothing that could be read. Null: a power cut left it without its content. */
function readyIn(staged: string): unknown {
  try {
    return JSON.parse(readFileSync(join(staged, READY), 'utf8')) as unknown;
  } catch (error) {
    return error instanceof SyntaxError ? null : undefined;
  }
}

/** Of files that belong together, those that don't come along go away. */
function without(files: readonly DataFile[]): Parts {
  const groups = new Set(files.flatMap(({ group }) => group ?? []));
  const old = FILES.filter((file) => file.group && groups.has(file.group) && !files.includes(file));
  return Object.fromEntries(old.map(({ name }) => [name, null]));
}

/** What is there stays: models made here need their photos, and an unsaved model may have been changed since. */
function moveAll(from: string, to: string): void {
  mkdirSync(to, { recursive: true });
  for (const name of readdirSync(from))
    if (!existsSync(join(to, name))) moveOver(join(from, name), join(to, name));
}
