/*
 * Keeps a small JSON file of folders whose deletion has to be tried again, so that the list
 * outlives the process. Every change reads the file, builds a new array and replaces the file as a
 * whole. A file that can't be read or parsed counts as an empty list.
 */
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import type { Log } from '../../../base/back/context.js';
import { openText } from '../../../base/back/whole_file.js';
import { AS_THEY_ARE } from '../../../base/core/data_file.js';
import { fields, list, text } from '../../../base/core/read.js';

interface Remembered {
  dir: string;
  /** When the folder was added to the list. */
  at: number;
}

interface DraftList {
  read: () => Remembered[];
  remember: (dir: string, at: number) => void;
  forget: (dir: string) => void;
}

const MOST = 200;

/** The list of folders that couldn't be deleted, because another program had something in them open. */
export function draftList(file: () => string, log: Log, paths = AS_THEY_ARE): DraftList {
  function read(): Remembered[] {
    const opened = openText(file(), []);
    if (opened.state !== 'read') return [];
    try {
      return list(fields(paths.fromFile(JSON.parse(opened.text))).dirs)
        .map(fields)
        .map((entry) => ({ dir: text(entry.dir), at: Number(entry.at) }))
        .filter((entry) => entry.dir !== '' && Number.isFinite(entry.at));
    } catch {
      return [];
    }
  }

  function write(entries: Remembered[]): void {
    try {
      // An empty list is stored as no file at all.
      if (entries.length === 0) return rmSync(file(), { force: true });
      // New entries go at the end, so with 201 entries the oldest is dropped. The rename keeps a
      // half-written list from replacing a good one.
      writeFileSync(`${file()}.tmp`, JSON.stringify(paths.toFile({ dirs: entries.slice(-MOST) })));
      renameSync(`${file()}.tmp`, file());
    } catch (error) {
      log('drafts list', error);
    }
  }

  const without = (dir: string) => read().filter((entry) => entry.dir !== dir);
  return {
    read,
    // Removing the old entry first avoids duplicates and renews the time.
    remember: (dir, at) => write([...without(dir), { dir, at }]),
    forget(dir) {
      const known = read();
      // Nothing is written for a folder that isn't listed, as after most ordinary deletions.
      if (known.some((entry) => entry.dir === dir)) write(known.filter((entry) => entry.dir !== dir));
    },
  };
}
