import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import type { DataFile } from '../../base/core/data_file.js';
import { replaceFile } from '../../base/back/whole_file.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { UNSAVED_MODELS } from '../../editor/core/data.js';
import { takingPlace } from '../../sync/back/api.js';
import { FILES, PHOTOS } from '../core/import_files.js';
import { halfMade } from './half_made.js';
import { MARK, READY, STAGE } from './import_offer.js';

const MOST_NOTES = 200;

export interface Applied {
  done: number;
  from: string;
  copied: string[];
  skipped: unknown[];
  failed: string[];
}

/**
 * Puts a staged office in place. To be called at the start, before anything has opened a file of the data folder.
 * What it replaces is kept beside it.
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
  if (ready === undefined) return null;
  if (!isRecord(ready)) {
    rmSync(staged, { recursive: true, force: true });
    return null;
  }

  const copied = list(ready.copied);
  const mark: Applied = {
    done: now,
    from: text(ready.from),
    copied: [],
    skipped: list(ready.skipped).slice(0, MOST_NOTES),
    failed: [],
  };
  const attempt = (names: string[], put: () => void) => {
    if (names.length === 0) return;
    try {
      put();
      mark.copied.push(...names);
    } catch (error) {
      mark.failed.push(...names);
      log('store import', names.join(', '), error);
    }
  };
  const place = placer(staged, newDir, join(newDir, `before-import-${now}`));
  for (const group of groups()) {
    const here = group.filter(({ name }) => existsSync(join(staged, name)));
    const names = here.map(({ name }) => name);
    // One that was copied and is no longer staged was put in place by a start that was cut off.
    const old = group
      .map(({ name }) => name)
      .filter((name) => !names.includes(name) && !copied.includes(name));
    attempt(names, () => {
      for (const file of here) takeIn(staged, newDir, file);
      place(names, old);
    });
  }
  for (const folder of [PHOTOS.folder, UNSAVED_MODELS].filter((name) => existsSync(join(staged, name))))
    attempt([folder], () => moveAll(join(staged, folder), join(newDir, folder)));
  try {
    writeFileSync(join(newDir, MARK), JSON.stringify(mark, null, 2));
  } catch (error) {
    log('store import mark', error);
  }
  try {
    rmSync(staged, { recursive: true, force: true });
  } catch {
    // The next start finds nothing in it to put in place.
  }
  return mark;
}

/** Undefined: there is nothing that could be read. */
function readyIn(staged: string): unknown {
  try {
    return JSON.parse(readFileSync(join(staged, READY), 'utf8')) as unknown;
  } catch {
    return undefined;
  }
}

/** The files in copy order, with those that belong together side by side. */
function groups(): DataFile[][] {
  const groupOf = ({ name, group }: DataFile) => group ?? name;
  return [...new Set(FILES.map(groupOf))].map((group) => FILES.filter((file) => groupOf(file) === group));
}

/** Gives a staged file what must stay of the one whose place it takes. */
function takeIn(staged: string, dir: string, file: DataFile): void {
  if (!file.merged && !file.sync) return;
  const path = join(staged, file.name);
  const next = fields(JSON.parse(readFileSync(path, 'utf8')));
  replaceFile(path, JSON.stringify(takingPlace(dir, file, next, 'installation')));
}

/** What is there stays: models made here need their photos, and no two of these files have the same name. */
function moveAll(from: string, to: string): void {
  mkdirSync(to, { recursive: true });
  for (const name of readdirSync(from)) renameSync(join(from, name), join(to, name));
}

/** Moves new files in and the ones they replace to `before`; when one move fails, it takes all of them back. */
function placer(staged: string, dir: string, before: string) {
  return (fresh: string[], old: string[]): void => {
    const moves: [from: string, to: string][] = [];
    const move = (from: string, to: string) => {
      renameSync(from, to);
      moves.push([from, to]);
    };
    try {
      for (const name of [...fresh, ...old]) {
        if (!existsSync(join(dir, name))) continue;
        mkdirSync(before, { recursive: true });
        move(join(dir, name), join(before, name));
      }
      for (const name of fresh) move(join(staged, name), join(dir, name));
    } catch (error) {
      for (const [from, to] of moves.reverse())
        try {
          renameSync(to, from);
        } catch {
          // It stays in `before`; the others still go back.
        }
      throw error;
    }
  };
}
