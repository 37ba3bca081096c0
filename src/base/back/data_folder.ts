import { join } from 'node:path';
import { AS_THEY_ARE, type Paths } from '../core/data_file.js';
import { PlainError } from '../core/plain_error.js';
import { isRecord } from '../core/result.js';
import type { KeptFile } from '../../shell/core/data_files.js';
import { stampOf } from './stamp.js';
import { openText, pause, replaceFile, setAside, SHORT_WAITS, type Pause } from './whole_file.js';

export interface DataFolder {
  /** Asked every time: the Store build moves it while starting. */
  DATA: () => string;
  file: (name: string) => string;
  readJSON: ReadJSON;
  /**
   * Replaces the file. What it held is never lost: damaged bytes and those of a newer version are set aside
   * first, and after a read that could not open the file it throws until a read succeeds, because the new
   * value was made without the old one. So read again before each change.
   */
  writeJSON: (to: KeptFile, value: unknown) => void;
  /** What readJSON and writeJSON do to the paths in a file. Whoever reads or writes one in another way does the same. */
  paths: Paths;
  /** Which of these files were found damaged since Pelmora started. */
  damaged: (files: readonly KeptFile[]) => KeptFile[];
}

/**
 * The file's content. For a file that can't be opened right now there is the fallback; without one the read
 * fails with a sentence for the owner, who must not think that their printers or offers are gone. A missing or
 * damaged file gives the fallback or nothing.
 */
export interface ReadJSON {
  <T>(from: KeptFile, fallback: T): T;
  (from: KeptFile): unknown;
}

export const BLOCKED =
  "Pelmora couldn't open one of its files right now (another program may be using it). Wait a moment and try again.";

/** What a file held when it was last read or written here, so that most writes need not look again. */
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
    /** Told right before a file is written that was gone or damaged: what it held wasn't removed by the owner. */
    begunAnew?: (file: KeptFile) => void;
  } = {},
): DataFolder {
  const known = new Map<string, Known>();
  const unopened = new Set<string>();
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
    if (unopened.has(path)) throw new PlainError(BLOCKED);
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
        unopened.add(path);
        if (fallback.length === 0) throw new PlainError(BLOCKED);
      } else unopened.delete(path);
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
