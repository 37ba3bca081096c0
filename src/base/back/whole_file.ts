import {
  closeSync,
  copyFileSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { isRecord } from '../core/result.js';
import { realPath } from './in_dir.js';

/** The result of opening a file. `blocked` means that it exists but can't be opened right now. */
type Opened = { state: 'read'; text: string } | { state: 'missing' } | { state: 'blocked'; error: unknown };

export type Pause = (ms: number) => void;

/** Blocks the whole back end. Use it only for the moments in which an antivirus or a sync client holds a small file. */
export const pause: Pause = (ms) => {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
};

/** Milliseconds: long enough for an antivirus to let go, too short for a person to notice. */
export const SHORT_WAITS = [20, 60, 120];

/**
 * Reads a text file without its byte order mark. If the file can't be opened, it is tried again after each of the
 * waits.
 */
export function openText(path: string, waits: readonly number[], wait: Pause = pause): Opened {
  for (let i = 0; ; i++) {
    try {
      return { state: 'read', text: readFileSync(path, 'utf8').replace(/^\ufeff/, '') };
    } catch (error) {
      if (isRecord(error) && error.code === 'ENOENT') return { state: 'missing' };
      const ms = waits[i];
      if (ms === undefined) return { state: 'blocked', error };
      wait(ms);
    }
  }
}

/** Replaces a file so that a crash leaves the old one or the new one, never a mix. */
export function replaceFile(
  path: string,
  content: string | Uint8Array | readonly Uint8Array[],
  part = partName(path),
): void {
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFlushed(part, content);
    moveOver(part, path);
  } catch (error) {
    rmSync(part, { force: true });
    throw error;
  }
}

/**
 * Writes a file and waits until it is on the disk. Large content comes in pieces, because joining them would take
 * longer than writing them.
 */
function writeFlushed(path: string, content: string | Uint8Array | readonly Uint8Array[]): void {
  const file = openSync(path, 'w');
  try {
    for (const piece of Array.isArray(content) ? (content as Uint8Array[]) : [content as string])
      writeFileSync(file, piece);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Saves to the path that the owner chose. If the disk is full, the existing file stays. */
export function saveChosen(path: string, content: string | Uint8Array): void {
  try {
    replaceFile(realPath(path), content);
  } catch (error) {
    // The owner may be allowed to change this file, but not to create new ones in its folder.
    if (!isRecord(error) || !['EACCES', 'EPERM'].includes(String(error.code))) throw error;
    writeFileSync(path, content);
  }
}

/** Moves a finished file over another one. Retries briefly while another program holds that one. */
export function moveOver(from: string, to: string, wait: Pause = pause): void {
  for (let i = 0; ; i++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      const held = isRecord(error) && ['EBUSY', 'EPERM', 'EACCES'].includes(String(error.code));
      const ms = SHORT_WAITS[i];
      if (!held || ms === undefined) throw error;
      wait(ms);
    }
  }
}

export function partName(path: string): string {
  return `${path}.${process.pid}.tmp`;
}

/**
 * Deletes the temporary files of saves that a power cut interrupted. Call it only at startup, while nothing saves into
 * the folder.
 */
export function removeCutOff(dir: string): void {
  try {
    for (const name of readdirSync(dir))
      if (/\.json\..*\.tmp$/.test(name)) rmSync(join(dir, name), { force: true });
  } catch {
    // The folder doesn't exist yet, or a file is in use: the next start tries again.
  }
}

/** Copies the owner's file before it is replaced: `prefs.json` to `prefs.damaged-<ms>.json`. */
export function setAside(path: string, why: 'damaged' | 'newer', now: number): void {
  copyFileSync(path, path.replace(/(\.\w+)?$/, `.${why}-${now}$1`));
}
