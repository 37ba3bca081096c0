import { join } from 'node:path';
import { AS_THEY_ARE, type Paths } from '../core/data_file.js';
import { PlainError } from '../core/plain_error.js';
import { isRecord } from '../core/result.js';
import type { KeptFile } from '../../shell/core/data_files.js';
import { stampOf } from './stamp.js';
import { openText, pause, replaceFile, setAside, SHORT_WAITS, type Pause } from './whole_file.js';

export interface DataFolder {
  /** A function, because the Store build moves the folder during startup. */
  DATA: () => string;
  file: (name: string) => string;
  readJSON: ReadJSON;
  /**
   * Replaces the file, without ever losing what it held: damaged content, and content of a newer version, is copied
   * first. After a read that couldn't open the file, it throws until a read succeeds, because the new value was made
   * without the old one. So read the file again before each change.
   */
  writeJSON: (to: KeptFile, value: unknown) => void;
  /**
   * Converts the paths inside a file's content. readJSON and writeJSON do it themselves; code that reads or writes a
   * data file in another way has to call it.
   */
  paths: Paths;
  /** Returns those of the files that were found damaged since Pelmora started. */
  damaged: (files: readonly KeptFile[]) => KeptFile[];
}

/**
 * Reads a file's content. A missing or damaged file gives the fallback, or undefined if there is none. So does a file
 * that can't be opened right now, but without a fallback it throws a message for the owner, who would otherwise think
 * that their printers or offers are gone.
 */
export interface ReadJSON {
  <T>(from: KeptFile, fallback: T): T;
  (from: KeptFile): unknown;
}

export const BLOCKED =
  "Pelmora couldn't open one of its files right now (another program may be using it). Wait a moment and try again.";

/**
 * The state of a file when it was last read or written here. If the stamp is still the same, a write needn't read the
 * file first.
 */
interface Known {
  stamp: string;
  version: number;
}

export function openDataFolder(
  DATA: () => string,
  {
    wait = pause,
    now = Date.now,
    paths = AS_THEY_ARE,
    begunAnew = () => {},
  }: {
    wait?: Pause;
    now?: () => number;
    paths?: Paths;
    /**
     * Called right before a missing or damaged file is written. Sync needs to know that the owner didn't delete the
     * lost records, or it would delete them on the other computers, too.
     */
    begunAnew?: (file: KeptFile) => void;
  } = {},
): DataFolder {
  const known = new Map<string, Known>();
  const blocked = new Set<string>();
  const damaged = new Set<string>();
  const file = (name: string) => join(DATA(), name);

  function read(path: string): { value: unknown } | 'missing' | 'bad' | 'blocked' {
    const opened = openText(path, SHORT_WAITS, wait);
    if (opened.state !== 'read') return opened.state;
    try {
      const value: unknown = JSON.parse(opened.text);
      known.set(path, { stamp: stampOf(path), version: version(value) });
      return { value };
    } catch {
      if (opened.text === '') return 'missing';
      damaged.add(path);
      return 'bad';
    }
  }

  function keepOldBytes(to: KeptFile, path: string, value: unknown): void {
    if (blocked.has(path)) throw new PlainError(BLOCKED);
    if (known.get(path)?.stamp !== stampOf(path)) {
      known.delete(path);
      const found = read(path);
      if (found === 'blocked') throw new PlainError(BLOCKED);
      if (found === 'bad') setAside(path, 'damaged', now());
      if (typeof found === 'string') begunAnew(to);
    }
    if ((known.get(path)?.version ?? 0) > version(value)) setAside(path, 'newer', now());
  }

  return {
    DATA,
    file,
    paths,
    readJSON<T>({ name }: KeptFile, ...fallback: T[]): T {
      const path = file(name);
      const found = read(path);
      if (found === 'blocked') {
        blocked.add(path);
        if (fallback.length === 0) throw new PlainError(BLOCKED);
      } else blocked.delete(path);
      return typeof found === 'object' ? paths.fromFile(found.value as T) : fallback[0]!;
    },
    damaged: (files) =>
      files.filter(({ name }) => {
        read(file(name));
        return damaged.has(file(name));
      }),
    writeJSON(to, value) {
      const path = file(to.name);
      keepOldBytes(to, path, value);
      replaceFile(path, JSON.stringify(paths.toFile(value), null, 2));
      known.set(path, { stamp: stampOf(path), version: version(value) });
    },
  };
}

function version(value: unknown): number {
  return isRecord(value) && typeof value.v === 'number' ? value.v : 0;
}
